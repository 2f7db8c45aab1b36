/** How the phone's page answers the app: what it says when, and what each command does to the page and the note. */
import {
  command,
  eventsOf,
  lastEvent,
  messagesOf,
  noteText,
  type PageMessage,
  type PhoneInHand,
  phoneWithNote,
} from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test, vi } from 'vitest';

/** A block that only the desktop can edit. */
const CARD = '<div class="qv-processing-block" data-job="7">Two   minutes left</div>';

let hand: PhoneInHand;
afterEach(() => hand.close());

/** Generous, because a busy machine says nothing about the page. */
const eventually = (check: () => unknown) => vi.waitFor(check, 30_000);

/**
 * Tests that watch the first messages, or whose note never becomes editable, call hand.show
 * instead and wait by themselves.
 */
async function openNote(text: string): Promise<Page> {
  hand = await phoneWithNote(text);
  return hand.open();
}

/** "append 3", "compact", "saved"; without those about the selection, which come when the browser likes. */
const namesOf = (messages: readonly PageMessage[]) =>
  messages
    .map(({ kind, payload }) => (kind === 'append' ? `append ${Number(payload['txSeq'])}` : (payload['type'] ?? kind)))
    .filter((name) => name !== 'range' && name !== 'selection');

/**
 * Positions count from 0 before the first block, so the first letter of a first paragraph starts
 * at 1. With one number the selection is just a caret.
 */
const selectWords = (page: Page, from: number, to = from) => command(page, 'restoreView', { from, to });

test('a note opens once and closed; each key is stored before the whole note is', async () => {
  hand = await phoneWithNote('Start\n');
  const page = await hand.show('?editable=false');
  await eventually(async () => expect(await eventsOf(page, 'ready')).toHaveLength(1));
  await page.locator('.ProseMirror').focus();
  await page.keyboard.type('x');
  // The page stores the whole note once before it says that it is ready. The typed letter leaves
  // no append, because the note is still closed.
  expect(namesOf(await messagesOf(page))).toEqual(['compact', 'saved', 'ready']);
  expect((await messagesOf(page))[0]).toMatchObject({ requestId: 1, payload: { arm: true, title: 'Note' } });

  await command(page, 'editable', { value: true });
  // The messages so far are counted, so that the comparison below sees only what the typing
  // brings.
  const before = (await messagesOf(page)).length;
  // 'Start' takes the positions 1 to 6, so this is the place behind its last letter.
  await selectWords(page, 6);
  await page.keyboard.type('abc');
  await eventually(() => expect(hand.file()).toBe('Startabc\n'));
  await eventually(async () => {
    // Each letter is a change of its own with the next number, and is saved before the next one is
    // sent. The whole note follows once, after the third.
    const expected = ['append 1', 'saved', 'append 2', 'saved', 'append 3', 'saved', 'changed', 'compact', 'saved'];
    expect(namesOf((await messagesOf(page)).slice(before))).toEqual(expected);
  });
});

// The region needn't match: British English gets the texts of en-US and Mexican Spanish those of
// es-ES.
test.each([
  ['en-GB', 'en-US', 'Desktop block'],
  ['es-MX', 'es-ES', 'Bloque del escritorio'],
])('in a phone that speaks %s the page says that its texts are in %s', async (locale, lang, title) => {
  hand = await phoneWithNote(`${CARD}\n`);
  // The language belongs to a browser context and can't be changed on an open page, so the same
  // note is opened in a new one.
  const page = await (await hand.show()).context().browser()?.newPage({ locale });
  await page?.goto(hand.phone.noteUrl('Note.md'));
  await page?.getByText(title).waitFor();
  expect(await page?.locator('html').getAttribute('lang')).toBe(lang);
});

test('without its note the page says what is missing', async () => {
  hand = await phoneWithNote('Start\n');
  // Set before the page is shown, because the page asks for its note while it loads.
  hand.phone.setFaults({ recoveryMissing: true });
  const page = await hand.show();
  await page.getByText('Error: local_recovery_failed').waitFor();
  await page.getByRole('alert').getByText('Recovery is switched off.').waitFor();
  const [message] = await messagesOf(page);
  // No note has been loaded, so the message can't name one: the revision is 0 and there is no
  // documentId.
  expect(message).toMatchObject({ revision: 0, payload: { type: 'error', durability: false } });
  expect(message).not.toHaveProperty('documentId');
});

test('a broken journal leaves the last whole note, to be read', async () => {
  const page = await openNote(`Start\n\n${CARD}\n`);
  // The real answer is fetched and just its transactions are exchanged. Everything else fits the
  // note, so the failure comes from that single entry.
  const recovery = await page.evaluate(async () => (await fetch('/journal/recovery')).json());
  recovery.replay.transactions = [{ generation: recovery.replay.generation, txSeq: 7, steps: [] }];
  await page.route('**/journal/recovery', (route) => route.fulfill({ json: recovery }));
  await page.reload();
  await eventually(async () => expect(await eventsOf(page, 'replayFailed')).toHaveLength(1));
  await page.getByText('Start').click();
  await page.keyboard.type('x');
  // Nothing should happen, which can't be waited for; a wrongly accepted letter gets half a second
  // to show.
  await page.waitForTimeout(500);
  expect(await page.locator('.ProseMirror > p').allInnerTexts()).toEqual(['Start']);
  await page.getByRole('note').getByText('minutes left').waitFor();
  const names = namesOf(await messagesOf(page));
  // Neither 'ready' nor 'compact' may be among them: a whole note sent now would take the place of
  // the one that is still good.
  expect(names.filter((name) => name !== 'error')).toEqual(['replayFailed']);
});

test('the app dresses the page, and the text stays in sight', async () => {
  const page = await openNote(`# Top\n\n${'Line\n\n'.repeat(80)}`);
  const root = page.locator('html');
  await command(page, 'theme', { value: true });
  expect(await root.getAttribute('class')).toBe('dark');
  await command(page, 'theme', { value: false });
  expect(await root.getAttribute('class')).toBe('');
  await command(page, 'skin', { colors: { bg: 'rgb(1, 2, 3)' } });
  expect(await page.evaluate(() => getComputedStyle(document.body).backgroundColor)).toBe('rgb(1, 2, 3)');
  await page.setViewportSize({ width: 1200, height: 700 });
  await command(page, 'pageWidth', { value: 'narrow' });
  // The narrow page is 740 wide and stands in the middle of the window: (1200 - 740) / 2 = 230.
  expect(await page.locator('.ProseMirror').boundingBox()).toMatchObject({ x: 230, width: 740 });

  const line = page.getByText('Line').nth(30);
  const top = async () => (await line.boundingBox())?.y;
  // The app may send these numbers as text, and even a negative one must not upset those that
  // follow.
  await command(page, 'insets', { top: '-8' });
  await command(page, 'insets', { top: 10, bottom: 20 });
  await line.scrollIntoViewIfNeeded();
  const before = await top();
  await command(page, 'insets', { top: '30', bottom: 20 });
  // The upper inset has grown from 10 to 30. The line stays where it was, so the page must have
  // scrolled by the same 20.
  expect(await top()).toBe(before);

  // The phone's keyboard comes up under the line that was tapped.
  await page.mouse.click(400, 650);
  await page.keyboard.type('Typed');
  await page.setViewportSize({ width: 1200, height: 400 });
  const bottom = () => page.getByText('Typed').evaluate((typed) => typed.getBoundingClientRect().bottom);
  // The window has shrunk from 700 to 400, so the place tapped at 650 is out of sight. The line
  // has to come up, above the 20 pixels that the app keeps for itself at the bottom.
  await eventually(async () => expect(await bottom()).toBeLessThan(400 - 20));
});

test('the app asks where things are, and leads there', async () => {
  const lines = 'Line\n\n'.repeat(80);
  const note = `# First\n\n${lines}## Second\n\n${'Several words in a long line. '.repeat(20)}\n\n${lines}`;
  const page = await openNote(note);
  await command(page, 'outline');
  const { items } = (await lastEvent(page, 'outline')) as { items: { pos: number }[] };
  expect(items).toMatchObject([
    { title: 'First', level: 1, pos: 0 },
    { title: 'Second', level: 2 },
  ]);
  const heading = async () => (await page.getByText('Second').boundingBox())?.y ?? 0;
  await command(page, 'insets', { top: 50 });
  await command(page, 'jump', { value: items[1]?.pos });
  // The heading stops 8 pixels below the inset of 50, give or take 2.
  await eventually(async () => expect(Math.abs((await heading()) - 58)).toBeLessThan(2));

  // The wheel moves the page but not the caret, which the jump has put into the heading. So the
  // place on screen and the selection now differ, and both have to be restored.
  await page.mouse.wheel(0, -99_999);
  await eventually(async () => expect(await heading()).toBeGreaterThan(1_000));
  await page.mouse.wheel(0, 1_500);
  await page.waitForTimeout(300);
  const seen = await heading();
  await command(page, 'viewState');
  const place = await lastEvent(page, 'viewState');
  // One position behind the start of the heading is the place before its first letter.
  expect(place).toMatchObject({ from: (items[1]?.pos ?? 0) + 1 });
  await page.reload();
  await page.locator('.ProseMirror[contenteditable=true]').waitFor();
  // The inset is gone with the reload and has to be set again before the place is restored, or the
  // heading would end up somewhere else.
  await command(page, 'insets', { top: 50 });
  // The end lies far beyond the note, as it might after the note has become shorter. It must be
  // cut down to the note rather than stop the restoring.
  await command(page, 'restoreView', { ...place, to: 1e9 });
  await eventually(async () => expect(await heading()).toBe(seen));
  // Looked at twice, so that a later shift of the page is noticed, too.
  await page.waitForTimeout(300);
  expect(await heading()).toBe(seen);

  await command(page, 'source');
  expect(await lastEvent(page, 'error')).toMatchObject({ message: 'select_block_first' });
  // A number is no name of a command. It gets an answer like an unknown name and doesn't break the
  // page.
  await command(page, 55);
  expect(await lastEvent(page, 'error')).toMatchObject({ message: 'unsupported_editor_command' });
});

test('a link to a note is looked for, picked and taken out', async () => {
  const page = await openNote('See the Plan today\n');
  // From 9 to 13 is 'Plan': 'See the ' fills the positions 1 to 8. The selected word becomes the
  // start of the search, and typing goes on behind it.
  await selectWords(page, 9, 13);
  await command(page, 'wikiStart');
  await page.keyboard.type('s');
  expect(await page.locator('.ProseMirror').innerText()).toBe('See the [[Plans today');

  // From 3 to 9 is not where the search stands, so nothing is put in; the app is just told that
  // the search is over.
  await command(page, 'wikiPick', { value: 'a', from: 3, to: 9 });
  expect(await lastEvent(page, 'wiki')).toEqual({ type: 'wiki', open: false });
  // The search '[[Plans' runs from 9 to 16, while this end is that of the text before the s was
  // typed. The link still takes the place of all of it, and no s is left over.
  await command(page, 'wikiPick', { value: 'a b', from: 9, to: 15, title: 'Plans [new]' });
  await page.keyboard.type('!');
  // The space in the id is encoded and the brackets in the title are escaped, since both would
  // otherwise end the link too early.
  expect(await noteText(page)).toBe('See the [[quenvarlis:note:a%20b|Plans \\[new\\]]]! today\n');
  await command(page, 'removeWiki', { value: 'a b' });
  expect(await noteText(page)).toBe('See the ! today\n');
});

test('what is cut goes once the app has it, and what the app pastes comes in', async () => {
  const page = await openNote('One two\n');
  await selectWords(page, 1, 5);
  // The selection reaches to 5, not 4. The app's cut no longer fits it, so nothing is deleted; the
  // next try has the right range.
  await command(page, 'cutCommitted', { from: 1, to: 4 });
  expect(await lastEvent(page, 'error')).toMatchObject({ message: 'selection_changed' });
  expect(await noteText(page)).toBe('One two\n');
  await command(page, 'cutCommitted', { from: 1, to: 5 });
  expect(await noteText(page)).toBe('two\n');

  await selectWords(page, 4);
  const drawn = 'style="color: gray; font-size: 20px; font-variant-ligatures: normal"';
  // The first paragraph goes on in the line with the caret, the second becomes one of its own. The
  // italics are kept; the script and the drawn styles leave no trace in the note.
  await command(page, 'paste', { html: `<p onclick="x()" ${drawn}>, <i>three</i></p><p ${drawn}>four</p>` });
  // A paste with value is read as Markdown, so the stars become bold text, as the copy below
  // shows.
  await command(page, 'paste', { value: ' and **five**' });
  expect(await noteText(page)).toBe('two, *three*\n\nfour and **five**\n');
  await command(page, 'copyAll');
  expect(await lastEvent(page, 'clipboard')).toMatchObject({
    text: 'two, three\n\nfour and five',
    html: expect.stringContaining('four and <strong>five</strong></p>'),
    cut: false,
    from: 0,
  });
});

test('blocks that the app cuts and pastes come back whole', async () => {
  const section =
    '<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-source="audio" data-block-id="tx-1">\n\nSaid\n\n</section>';
  const text = `> [!warning] Careful\n> with this\n\n${section}\n\n${CARD}\n`;
  const page = await openNote(text);
  // The first command selects everything, the second hands it to the app. The note keeps its text
  // until cutCommitted comes back with the same range.
  await command(page, 'AND-119');
  await command(page, 'AND-114');
  const { html, from, to } = (await lastEvent(page, 'clipboard')) ?? {};
  // Classes don't travel along, so pasting has to know the blocks by something else in the HTML,
  // and must write their classes anew.
  expect(html).not.toMatch(/class=|<aside/);
  await command(page, 'cutCommitted', { from, to });
  expect(await noteText(page)).toBe('');
  await command(page, 'paste', { html });
  expect(await noteText(page)).toBe(text);
});

test('the same text again changes nothing and is stored', async () => {
  // The plus signs would show if the list were written anew, as another sign might take their
  // place.
  const text = '---\ntags: [a]\n---\n\n+ one\n+ two\n';
  const page = await openNote(text);
  const before = (await messagesOf(page)).length;
  await command(page, 'content', { value: text, title: 'Older', metadata: { version: 3 } });
  const names = namesOf((await messagesOf(page)).slice(before));
  // No 'changed' and no append, since the text is the same; the whole note is stored nonetheless.
  expect(names).toEqual(['restoreTitle', 'compact', 'saved']);
  expect(await lastEvent(page, 'restoreTitle')).toMatchObject({ title: 'Older', metadata: { version: 3 } });
  expect(hand.file()).toBe(text);
});

test('a command that brings no text replaces no note', async () => {
  const page = await openNote('Kept\n');
  // The value is missing, null or not a text. The title is there each time, but it must not be
  // restored without its text.
  for (const fields of [{}, { value: null }, { value: { text: 'x' } }]) {
    await command(page, 'content', { ...fields, title: 'Older' });
    expect(await lastEvent(page, 'error')).toMatchObject({ message: 'note_text_missing' });
  }
  expect(await eventsOf(page, 'restoreTitle')).toEqual([]);
  expect(await noteText(page)).toBe('Kept\n');
  // An empty text is still a text, so it does replace the note.
  await command(page, 'content', { value: '' });
  expect(await noteText(page)).toBe('');
});

/**
 * The $& is there on purpose: given to replace as the new text, JavaScript would turn it into the
 * words that were found.
 */
const WITH_BLOCKS = `Before

${CARD}

<div class="qv-callout" data-type="tip"><p>Drink $& water</p></div>

After
`;

test('a replaced note comes back whole when that is undone', async () => {
  const page = await openNote(WITH_BLOCKS);
  await command(page, 'content', { value: 'New\n' });
  // The file has the new text as soon as the command is done, without a flush.
  expect(hand.file()).toBe('New\n');
  await page.keyboard.press('Control+z');
  await page.getByRole('note').getByText('minutes left').waitFor();
  await command(page, 'flush');
  expect(await lastEvent(page, 'flushed')).toEqual({ type: 'flushed' });
  expect(hand.file()).toBe(WITH_BLOCKS);
});

test('the first letter takes no block away', async () => {
  const page = await openNote(`${CARD}\n`);
  await page.keyboard.type('x');
  // The note has no line to write in, so the letter gets a paragraph of its own below the card.
  expect(await noteText(page)).toBe(`${CARD}\n\nx\n`);
  // What the app hasn't heard of would stay in its new text.
  await command(page, 'flush');
  await command(page, 'content', { value: '***\n' });
  await page.keyboard.type('x');
  expect(await noteText(page)).toBe('***\n\nx\n');
});

test('a replaced note shows at once, and a crash leaves the old one or the new one with its blocks', async () => {
  let page = await openNote('Old\n');
  const replace = async () => {
    // With void the call returns at once. Waiting for the command would never end here, because
    // its request gets no answer.
    await page.evaluate((value) => void window.__quenvarEditor?.command({ id: 'content', value }), WITH_BLOCKS);
    await page.getByText('After').waitFor();
  };
  // No whole note arrives.
  await page.route('**/phone/compact', () => undefined);
  await replace();
  await hand.kill();
  page = await hand.open();
  expect(await noteText(page)).toBe('Old\n');

  await replace();
  // The kill has to come after the new text is in the file; before that, the old note would be the
  // right one.
  await eventually(() => expect(hand.file()).toBe(WITH_BLOCKS));
  await hand.kill();
  expect(await noteText(await hand.open())).toBe(WITH_BLOCKS);
});

test('a note that can only be read says why, refuses what would change it, and takes another text', async () => {
  // The block of fields at the top is opened but never closed, and that makes the note one that
  // can only be read.
  const note = '---\ntitle: open\n\n* [ ] task\n';
  hand = await phoneWithNote(note);
  const page = await hand.show();
  await eventually(async () => expect(await eventsOf(page, 'ready')).toHaveLength(1));
  const notice = page.getByText('This note can only be read');
  await notice.waitFor();
  // Each change has a name, so that a failure tells which one got through.
  const changes: [what: string, change: () => Promise<void>][] = [
    ['paste', () => command(page, 'paste', { value: 'pasted' })],
    ['bold', () => command(page, 'AND-055')],
    ['spacing', () => command(page, 'AND-085', { value: 'compact' })],
    ['tick', () => page.getByRole('checkbox').click()],
  ];
  // Copying changes nothing, so it is allowed and brings no error. That also makes the count of
  // errors start at zero.
  await command(page, 'copyAll');
  expect(await lastEvent(page, 'clipboard')).toMatchObject({ text: expect.stringContaining('task') });
  expect(await eventsOf(page, 'error')).toEqual([]);
  const shown = await page.locator('.ProseMirror').innerHTML();
  for (const [index, [what, change]] of changes.entries()) {
    await change();
    const errors = await eventsOf(page, 'error');
    // Exactly one more error each time: a change that is dropped silently fails here, as does one
    // that complains twice.
    expect([what, errors.length, errors.at(-1)?.['message']]).toEqual([what, index + 1, 'note_locked']);
  }
  expect(await page.locator('.ProseMirror').innerHTML()).toBe(shown);

  // Just the first blank line is replaced, which puts the missing three dashes under the title.
  // The page has to become editable without being loaded again.
  await command(page, 'content', { value: note.replace('\n\n', '\n---\n\n') });
  await notice.waitFor({ state: 'detached' });
  await page.getByRole('checkbox').click();
  await eventually(() => expect(hand.file()).toBe('---\ntitle: open\n---\n\n* [x] task\n'));
});

test('a long note is sent whole only now and then, or when the app asks', async () => {
  // 101 paragraphs of 2,000 letters and spaces make about 202,000 characters.
  const page = await openNote(`${'Word '.repeat(400)}\n\n`.repeat(101));
  const sent = async () => (await messagesOf(page)).filter(({ kind }) => kind === 'compact').length;
  await command(page, 'flush');
  for (const letter of ['a', 'b']) {
    const before = await sent();
    const changes = (await eventsOf(page, 'changed')).length;
    await page.keyboard.type(letter);
    // Waiting for 'changed' matters: counted earlier, the whole note might simply not have been
    // sent yet.
    await eventually(async () => expect(await eventsOf(page, 'changed')).toHaveLength(changes + 1));
    expect(await sent()).toBe(before);
    if (letter === 'a') await command(page, 'flush');
  }
  expect(hand.file()).toMatch(/^aWord/);
  // After the b nobody asks, so the page has to send the whole note by itself some time later.
  await eventually(() => expect(hand.file()).toMatch(/^abWord/));
});
