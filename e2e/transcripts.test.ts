/** The app's functions for transcripts, on the built page: its menu, and the sound that it plays itself. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

/**
 * Builds a note with two transcripts, tx-1 and tx-2, and sends it commands as the app would. One
 * page serves all the tests, and the note is put back before each of them. Most go through run,
 * which sets the caret, sends a command and returns the events it caused; what became of the note
 * is then read from its text.
 */
const turn = (text: string, start = 0, speaker = '0') =>
  `<div class="qv-turn" data-speaker="${speaker}" data-name="Ana" data-start="${start}" data-me="true">\n\n${text}\n\n</div>`;
/**
 * The attributes are joined on as they are, so they have to begin with a space.
 */
const section = (id: string, turns: readonly string[], attributes = '') =>
  `<section class="qv-transcription-block" data-block-id="${id}"${attributes}>\n\n${turns.join('\n\n')}\n\n</section>`;

const AUDIO = 'https://example.org/a.mp3';
/**
 * The JSON stands inside an attribute in double quotes, so its own quotes are written as entities.
 */
const MEETING = ` data-meeting-audio="{&quot;sessions&quot;:[],&quot;audioUrl&quot;:&quot;${AUDIO}&quot;}"`;
/**
 * Speaker 0 occurs in both sections, which shows whether a change stays within one. The recording
 * is named in the data of tx-1 and again in the paragraph between the sections.
 */
const NOTE = `Above

${section('tx-1', [turn('first'), turn('second', 12.45), turn('third', 25)], ` data-baseline="first second third"${MEETING}`)}

[Audio](${AUDIO})

${section('tx-2', [turn('other'), turn('someone', 0, '@@pending')])}

Below
`;

let hand: PhoneInHand;
let page: Page;
beforeAll(async () => {
  hand = await phoneWithNote(NOTE);
  page = await hand.open();
});
afterAll(() => hand.close());
// Puts the whole note back, so that nothing renamed or removed in one test is missing in the next.
beforeEach(async () => {
  await command(page, 'flush');
  await command(page, 'content', { value: NOTE });
});

/** Runs the function with the caret in these words, and answers what the page tells the app. */
async function run(words: string, id: string, fields: object = {}): Promise<object[]> {
  await page.evaluate((text) => {
    const handle = window.__quenvarEditor?.handle();
    let from = -1;
    handle?.view.state.doc.descendants((node, position) => {
      // Takes the first text block with these words; the later ones are passed over once from is
      // set. One more than the block's position is just before its first letter, so a block at 7
      // gives 8.
      if (node.isTextblock && from < 0 && node.textContent.includes(text)) from = position + 1;
    });
    // Emptied before the command, so that the answer holds no events from earlier runs.
    messagesToApp.length = 0;
    return window.__quenvarEditor?.command({ id: 'restoreView', from, to: from });
  }, words);
  await command(page, id, fields);
  return (await messagesOf(page)).filter(({ kind }) => kind === 'event').map(({ payload }) => payload);
}

const names = () => page.locator('.qv-turn-name').allTextContents();

test('a speaker is renamed in one section, and who isn’t known yet in one turn', async () => {
  await run('second', 'AND-834', { value: 'Eva' });
  await run('someone', 'AND-834', { value: 'Max' });
  // The three turns of tx-1 change together, “other” in tx-2 keeps Ana although its speaker is 0
  // too, and the pending turn changes alone.
  expect(await names()).toEqual(['Eva', 'Eva', 'Eva', 'Ana', 'Max']);
  expect(await noteText(page)).toMatch(/data-name="Eva" [^>]*data-me="false"/);
});

test('a note that is only read opens for the turn that is to be edited', async () => {
  await command(page, 'editable', { value: false });
  await run('second', 'AND-836');
  // Nothing is clicked in between: the command itself has to open the note and put the caret
  // before “second”.
  await page.keyboard.type('My ');
  expect(await noteText(page)).toContain('\n\nMy second\n\n');
});

test('a transcript goes as a whole, and undo and redo take it back and forth', async () => {
  const sections = async () => (await noteText(page))?.match(/tx-\d/g);
  await run('second', 'AND-838');
  expect(await sections()).toEqual(['tx-2']);
  // This one takes the removal back, and AND-054 below carries it out again.
  await command(page, 'AND-053');
  expect(await sections()).toEqual(['tx-1', 'tx-2']);
  await command(page, 'AND-054');
  expect(await sections()).toEqual(['tx-2']);
});

test('a transcript inside another block goes alone', async () => {
  // Every line of the section gets the mark of a quote, the empty ones too, so that all of it lies
  // in the quote.
  await command(page, 'content', {
    value: `> Quoted\n>\n${section('tx-1', [turn('first')]).replace(/^/gm, '> ')}\n\nBelow\n`,
  });
  await run('first', 'AND-838');
  // Between the two paragraphs only empty quote lines and line breaks may be left, and no word of
  // the transcript.
  expect(await noteText(page)).toMatch(/^> Quoted\n[> <br/\n]*\nBelow\n$/);
});

test('the link to the recording is given up, and with it the paragraph that plays it', async () => {
  await run('second', 'AND-839');
  // The next section has to follow the end of tx-1 directly, which shows that the paragraph with
  // the link is gone.
  expect(await noteText(page)).toMatch(/data-unlinked-manual="true"[^]*third\n\n<\/div>\n\n<\/section>\n\n<section/);
});

test('the source of a transcript is a link that can be changed and taken away', async () => {
  // Typed without a scheme, the address gets https in front and keeps its query.
  await run('second', 'AND-840', { value: 'example.org/talk?access_token=x' });
  expect(await noteText(page)).toContain('https://example.org/talk?access_token=x');
  await run('second', 'AND-844');
  expect(await noteText(page)).not.toContain('example.org/talk');
  const refused = await run('second', 'AND-840', { value: 'javascript:alert(1)' });
  expect(refused).toContainEqual(expect.objectContaining({ type: 'error', message: 'transcription-url-scheme' }));
});

test('another version takes the place of a transcript, and what is none changes nothing', async () => {
  const version = section('tx-1', [turn('as it was')]);
  await run('second', 'AND-846', { value: `\n${version}\n` });
  const before = (await noteText(page)) ?? '';
  // Cuts out the first section, stopping at the first closing tag. What remains must equal the
  // rest of the note to the letter.
  const withoutFirst = (text: string) => text.replace(/<section[^]*?<\/section>/, '');
  expect(withoutFirst(before)).toBe(withoutFirst(NOTE));
  expect(before).toMatch(/^Above\n\n<section [^]*as it was/);
  // Plain words, a section without its attributes, words in front of a good section, and nothing
  // at all: each is refused.
  for (const value of ['words', '<section>\n\nx\n\n</section>', `words\n\n${version}`, '']) {
    const told = await run('as it was', 'AND-846', { value });
    expect(told).toContainEqual(expect.objectContaining({ type: 'error', message: 'transcript_version_invalid' }));
  }
  expect(await noteText(page)).toBe(before);
});

// The same commands that work on “second” need a transcript around the caret, and “Above” lies
// outside of both.
test.each<[id: string, words: string, message: string]>([
  ['AND-835', 'second', 'not_bilingual'],
  ['AND-837', 'other', 'transcript_link_unavailable'],
  ['AND-838', 'Above', 'select_block_first'],
  ['AND-839', 'Above', 'select_block_first'],
])('%s on %j fails with %s', async (id, words, message) => {
  expect(await run(words, id)).toContainEqual(expect.objectContaining({ type: 'error', message }));
  expect(await noteText(page)).toBe(NOTE);
});

test('the app learns which recording to download or delete, and the note follows when it is deleted', async () => {
  const sound = { type: 'transcriptAudio', blockId: 'tx-1', audioUrl: AUDIO, linkUrl: AUDIO };
  // These two only tell the app what to do; the note changes when the app reports the deletion.
  expect(await run('second', 'AND-1253')).toContainEqual(expect.objectContaining({ ...sound, download: true }));
  expect(await run('second', 'AND-1271')).toContainEqual(expect.objectContaining({ ...sound, deleteAudio: true }));
  // Position 0 is where “Above” begins, so the section has to be found by its id.
  await command(page, 'transcriptAudioDeleted', { value: { blockId: 'tx-1', pos: 0 } });
  expect(await noteText(page)).toContain('data-audio-deleted="true"');
  expect(await noteText(page)).not.toContain(AUDIO);
  // The note has no tx-3, as when a block is gone before the app answers.
  const late = await run('Above', 'transcriptAudioDeleted', { value: { blockId: 'tx-3', pos: 0 } });
  expect(late).toContainEqual(expect.objectContaining({ type: 'error', message: 'transcription_block_gone' }));
});
