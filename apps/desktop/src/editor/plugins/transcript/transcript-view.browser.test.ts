/*
 * Works transcripts in a real browser: the tests open notes from markup, use keys and clicks on
 * them, and check the document, the note's text or what can be seen. `turn` and `section` write
 * the markup, and `open` turns it into a note that is closed when the test ends. The page is
 * shared, so what a test adds to the document, the window or the audio providers is taken away
 * through `onTestFinished`. Selectors search the whole page, and their indexes run on from one
 * section into the next.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { seriousFaults } from '@dev/testing/accessibility';
import { connectToCloud } from '@dev/testing/cloud-page';
import type { OpenNote } from '@dev/testing/editor';
import tones from '@dev/workbench/recordings/tones.ogg';
import { isNode } from '@/text/note-schema/note-types';
import '@/ui/kit.css';

/**
 * The imports below are dynamic because static ones would be evaluated before this line, and so
 * before the connection stands.
 */
const cloud = await connectToCloud();
const { openNote } = await import('@dev/testing/editor');
const { api } = await import('@/foundation/cloud/api/api');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { useTranscriptionQualityStore } = await import('@/workspace/processes/quality-notices');
const { registerTranscriptAudioProvider } = await import('./section/audio-providers');
const { speakerSeparationTarget } = await import('./turns/speaker-operations');

/**
 * What a test may say about a turn. What it leaves out gets the default in `turn`, and
 * `attributes` goes into the tag as it is written.
 */
interface Turn {
  readonly text: string;
  readonly speaker?: string;
  readonly name?: string;
  readonly start?: number;
  readonly attributes?: string;
}
/**
 * The blank lines end the HTML block in Markdown, so the text between the tags is read as
 * paragraphs: `t1\n\no1` gives two. Seconds are not carried into minutes: a start of 65 is written
 * as `0:65` in `data-time` and as 65 in `data-start`.
 */
const turn = ({ text, speaker = '0', name = 'Ana', start = 0, attributes = '' }: Turn) =>
  `<div class="qv-turn" data-speaker="${speaker}" data-name="${name}" data-time="0:${start}" data-start="${start}" ${attributes}>\n\n${text}\n\n</div>`;
/**
 * The newline at the end and the one that `open` joins with make a blank line. Without it,
 * Markdown would count a following `down` as part of the HTML block.
 */
const section = (turns: readonly Turn[], attributes = '') =>
  `<section class="qv-transcription-block" ${attributes}>\n\n${turns.map(turn).join('\n\n')}\n\n</section>\n`;
/**
 * Makes JSON fit into an attribute with double quotes: `{"sessions":[]}` becomes
 * `{&quot;sessions&quot;:[]}`.
 */
const record = (value: object) => JSON.stringify(value).replaceAll('"', '&quot;');

const translated = 'data-bilingual="true"';
const [ONE, TWO] = [{ text: 'one' }, { text: 'two' }];
/**
 * A bilingual turn holds two paragraphs, the translation `t1` above its original `o1`.
 */
const [T1, T2] = [
  { text: 't1\n\no1', attributes: translated },
  { text: 't2\n\no2', attributes: translated },
];

/**
 * The closing is registered before the test goes on, so the note is also closed when a later check
 * fails.
 */
async function open(...blocks: readonly string[]): Promise<OpenNote> {
  const note = await openNote(blocks.join('\n'));
  onTestFinished(() => note.close());
  return note;
}
const names = () => [...document.querySelectorAll('.qv-turn-name')].map((name) => name.textContent);
/**
 * The `!` only quiets the compiler: an index beyond the last match still gives undefined, and the
 * test fails where that is used.
 */
const control = (selector: string, index = 0) => document.querySelectorAll(selector)[index]!;
/**
 * Looks at the first match alone, and an element that does not exist counts as not shown.
 */
const isShown = (selector: string) => document.querySelector(selector)?.checkVisibility() === true;
const audios = () => [...document.querySelectorAll('audio')];
const messages = () => useNotificationsStore.getState().items.map(({ message }) => message);

// Runs once and not before each test, so checks on messages look for their own words instead of
// comparing the whole list.
beforeAll(() => useNotificationsStore.getState().clear());

// Speakers

test('a speaker gets another name in the whole section and nowhere else, and undo takes that back at once', async () => {
  // Speaker 0 also speaks in the second section and in the turn outside, so the same id must not
  // be enough to carry the new name there.
  const two = [{ text: 'a' }, { text: 'b', speaker: '1', name: 'speaker 12' }, { text: 'c' }];
  const note = await open(section(two), section([{ text: 'd' }]), turn({ text: 'outside' }));
  expect(names()).toEqual(['Ana', 'Speaker 12', 'Ana', 'Ana', 'Ana']);
  note.select('c', 'after');
  await note.type('!');
  // Taken after the `!` was typed: the undo below has to take back the rename in both turns, but
  // leave the typing before it.
  const { doc } = note.view.state;
  // The focus starts outside the note. After Enter it has to be in the editor all the same, or
  // Control+z would not reach the history.
  const elsewhere = document.body.appendChild(document.createElement('button'));
  onTestFinished(() => elsewhere.remove());
  elsewhere.focus();

  await userEvent.click(control('.qv-turn-rename', 2));
  // The field opens with its text selected, so the typing replaces `Ana`, and the spaces around
  // `Eva` are dropped.
  await userEvent.keyboard('  Eva {Enter}');
  expect(names()).toEqual(['Eva', 'Speaker 12', 'Eva', 'Ana', 'Ana']);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(note.view.state.doc.eq(doc)).toBe(true);

  // Neither way may change the document: Escape discards what was typed, and ` Ana ` without its
  // spaces is the name already shown.
  await userEvent.click(control('.qv-turn-rename'));
  await userEvent.keyboard('Eva{Escape}');
  await userEvent.click(control('.qv-turn-rename'));
  await userEvent.keyboard(' Ana {Enter}');
  expect(note.view.state.doc.eq(doc)).toBe(true);
  // Index 4 is the turn outside of any section, which is renamed by itself.
  await userEvent.click(control('.qv-turn-rename', 4));
  await userEvent.keyboard('Max{Enter}');
  expect(names()).toEqual(['Ana', 'Speaker 12', 'Ana', 'Ana', 'Max']);
});

// Separation needs a block id and a recording, be it a session or an `audioUrl`, that is neither
// separated already nor unlinked by hand. Each row that ends in false breaks one of these
// conditions.
test.each([
  [{ sessions: ['s-1'] }, 'data-block-id="tx-1"', true],
  [{ sessions: [], audioUrl: 'https://example.org/a.mp3' }, 'data-block-id="tx-1"', true],
  [{ sessions: [] }, 'data-block-id="tx-1"', false],
  [{ sessions: ['s-1'] }, '', false],
  [{ sessions: ['s-1'], separated: true }, 'data-block-id="tx-1"', false],
  [{ sessions: ['s-1'] }, 'data-block-id="tx-1" data-unlinked-manual="true"', false],
])('the speakers of a meeting with %j and %s can be told apart: %s', async (audio, attributes, isPossible) => {
  const note = await open(section([ONE], `data-meeting-audio="${record(audio)}" ${attributes}`));
  const { view } = note;
  const block = view.state.doc.firstChild;
  if (!isNode(block, 'transcription_block')) throw new Error('There is no transcript.');
  const target = speakerSeparationTarget(view, block, 0);
  expect(target?.audio).toEqual(isPossible ? audio : undefined);
  // Being read-only outweighs the rest: the rows that had a target lose it, too.
  await note.give({ readOnly: true });
  expect(speakerSeparationTarget(view, block, 0)).toBeNull();
});

test('a turn says who speaks, through which channel, and how sure that is', async () => {
  const turns: Turn[] = [
    { text: 'a', speaker: 'mic0' },
    { text: 'b', speaker: 'sys1', attributes: 'data-ord="5"' },
    { text: 'c', speaker: '@@pending:system', name: '', attributes: 'data-speaker-confidence="0.4"' },
    { text: 'd', speaker: '2', attributes: 'data-audio-source="mic" data-speaker-confidence="1" data-me="true"' },
  ];
  // The second section repeats the first turn alone and without `data-source`; there, the turn
  // names no channel.
  await open(section(turns, 'data-source="system"'), section(turns.slice(0, 1)));
  // One row per turn: whose colour or label it bears, its channel, whether the mark of doubt can
  // be seen, and whether it offers a rename.
  const shown = [...document.querySelectorAll('.qv-turn')].map((element) => [
    element.querySelector<HTMLElement>('.qv-turn-name')?.dataset['spk'],
    element.querySelector<HTMLElement>('.qv-turn-source')?.dataset['source'],
    element.querySelector('.qv-turn-confidence')?.checkVisibility(),
    element.querySelector('.qv-turn-rename') !== null,
  ]);
  // A confidence of 0.4 shows the mark, while 1 does not. A pending speaker cannot be renamed, and
  // `data-me` wins over the speaker id `2`.
  expect(shown).toEqual([
    ['1', 'mic', false, true],
    ['2', 'system', false, true],
    ['pending', 'system', true, false],
    ['me', 'mic', false, true],
    ['1', undefined, false, true],
  ]);
});

// Where turns and sections end

test.each<[what: string, turns: readonly Turn[], caret: [string, 'before' | 'after'], keys: string, after: string]>([
  ['Enter ends a line, not the turn', [ONE, TWO], ['one', 'after'], 'Enter', 'up | one / x : two | down'],
  ['Backspace joins two turns', [ONE, TWO], ['two', 'before'], 'Backspace', 'up | onextwo | down'],
  ['Delete joins two turns', [ONE, TWO], ['one', 'after'], 'Delete', 'up | onextwo | down'],
  ['Backspace stays in the section', [ONE, TWO], ['one', 'before'], 'Backspace', 'up | xone : two | down'],
  ['Delete stays in the section', [ONE, TWO], ['two', 'after'], 'Delete', 'up | one : twox | down'],
  ['Backspace stays below the section', [ONE, TWO], ['down', 'before'], 'Backspace', 'up | one : two | xdown'],
  ['Delete stays above the section', [ONE, TWO], ['up', 'after'], 'Delete', 'upx | one : two | down'],
  ['a translation has no third text', [T1, T2], ['t1', 'after'], 'Enter', 'up | t1\nx / o1 : t2 / o2 | down'],
  ['translations join in pairs', [T1, T2], ['t2', 'before'], 'Backspace', 'up | t1xt2 / o1o2 | down'],
  ['translations join from above', [T1, T2], ['o1', 'after'], 'Delete', 'up | t1t2 / o1xo2 | down'],
  ['a translation keeps its original', [T1, T2], ['o2', 'before'], 'Backspace', 'up | t1 / o1 : t2 / xo2 | down'],
])('%s', async (_what, turns, [words, place], key, after) => {
  const note = await open('up\n', section(turns), 'down');
  note.select(words, place);
  await note.press(key);
  // The letter shows where the key left the caret: `onextwo` puts it at the seam of the joined
  // turns, and `xone` means that nothing moved.
  await note.type('x');
  // Writes the document as one line: ` | ` parts blocks, ` : ` turns and ` / ` paragraphs, while a
  // break within a paragraph becomes `\n`. So Enter gives `one / x` in a plain turn, but `t1\nx`
  // in a translation, whose two paragraphs must stay two.
  const shown = note.view.state.doc.children.map((block) =>
    block.isTextblock
      ? block.textContent
      : block.children
          .map((child) => child.children.map((line) => line.textBetween(0, line.content.size, '', '\n')).join(' / '))
          .join(' : '),
  );
  expect(shown.join(' | ')).toBe(after);
});

test('a long section draws what is near the screen, and reserves the height of its other turns', async () => {
  // The filler is repeated 0 to 39 times and then starts over, so turn 39 has 351 characters of it
  // and turn 40 has none. The turns therefore wrap to different numbers of lines.
  const texts = Array.from({ length: 200 }, (_, index) => `${index} ${'and more '.repeat(index % 40)}`);
  await open(section(texts.map((text) => ({ text }))));
  const drawn = control('.qv-transcription-block') as HTMLElement;
  // While the property is not set it reads as an empty string, which `Number` turns into 0, so the
  // wait goes on.
  await vi.waitFor(() => expect(Number(drawn.style.getPropertyValue('--qv-turn-cpl'))).toBeGreaterThan(20));
  // With `contentVisibilityAuto`, an element whose drawing the browser skips under
  // `content-visibility: auto` counts as not visible; without it, turn 100 would pass for painted.
  const isPainted = (index: number) => control('.qv-turn p', index).checkVisibility({ contentVisibilityAuto: true });
  expect([0, 100, 199].map(isPainted)).toEqual([true, false, true]);
  // Measured while skipped turns still have their reserved height. The switch below turns the
  // skipping off, so that the second measurement has the real heights.
  const guessed = drawn.scrollHeight;
  document.documentElement.dataset['lazy'] = 'false';
  // The root element outlives the test, and with it the switch would reach the tests that follow.
  onTestFinished(() => {
    delete document.documentElement.dataset['lazy'];
  });
  // A guess of 9000 against a real height of 10000 is off by 0.1 and passes; 7500 is off by 0.25
  // and fails.
  expect(Math.abs(guessed / drawn.scrollHeight - 1)).toBeLessThan(0.2);
});

test('a section with 59 turns is no long one any more', async () => {
  const note = await open(section(Array.from({ length: 60 }, (_, index) => ({ text: `turn ${index}.` }))));
  const isLong = () => control('.qv-transcription-block').hasAttribute('data-qv-long');
  expect(isLong()).toBe(true);
  // Backspace at the start of the last turn joins it to the one before. That leaves 59 turns, the
  // last of them at index 58.
  note.select('turn 59.', 'before');
  await note.press('Backspace');
  expect(isLong()).toBe(false);
  expect(control('.qv-turn', 58).checkVisibility()).toBe(true);
});

// Where a section comes from

test('a link to the source is edited by the host, and shows what is private about it', async () => {
  const source = { schema_version: 1, source_type: 'url', captured_at: '2027-01-01', sensitivity_level: 'sensitive' };
  const link = { ...source, original_url: 'https://example.org/a?access_token=x', availability_status: 'expired' };
  const unsafe = { ...source, original_url: 'javascript:alert(1)' };
  await open(
    section([ONE], `data-block-id="tx-1" data-label="a.mp3" data-provenance="${record(link)}"`),
    section([TWO], `data-block-id="tx-2" data-provenance="${record(unsafe)}"`),
  );
  // The host learns of the click through this window event, so the spy listens where the host
  // would.
  const asked = vi.fn<(event: Event) => void>();
  window.addEventListener('quenvarlis:editor-open-link', asked);
  onTestFinished(() => window.removeEventListener('quenvarlis:editor-open-link', asked));

  const header = page.getByTestId('transcript-block-header');
  expect(header.nth(0).element().textContent).toContain('Transcript · a.mp3');
  expect(isShown('.qv-transcript-lock')).toBe(true);
  // Both records are `sensitive`, yet this header has no lock, so that level alone does not bring
  // it up.
  expect(header.nth(1).element().querySelector('.qv-transcript-lock')?.checkVisibility()).toBe(false);
  // An address with `javascript:` is not offered as a source: two sections have a record, but one
  // link is drawn, and a click on the other label asks the host for nothing.
  expect(document.querySelectorAll('.qv-transcript-source')).toHaveLength(1);
  await userEvent.click(control('.qv-transcript-label', 1));
  expect(asked).not.toHaveBeenCalled();
  await userEvent.click(control('.qv-transcript-source'));
  // The record has been through the attribute and back, and must arrive whole, with the query of
  // its address.
  const detail = expect.objectContaining({ kind: 'transcription-source', blockId: 'tx-1', provenance: link });
  expect(asked).toHaveBeenCalledWith(expect.objectContaining({ detail }));
});

// The recording

function provideTones(options = {}): void {
  // Owns whatever block it is asked about, so sections need no recording of their own; `options`
  // replaces single answers.
  const provider = {
    owns: () => true,
    get: () => ({ audioUrl: tones }),
    deleteAudio: () => Promise.resolve(),
    deleteBlocked: () => null,
    ...options,
  };
  // The registration returns a function that is run at the end of the test, so that this provider
  // does not answer for sections in later tests.
  onTestFinished(registerTranscriptAudioProvider(provider));
}

test('the time of a turn plays from there, the turn that is heard is marked, and one section is heard at a time', async () => {
  provideTones();
  // The starts are not in order: 0, 65, 8, 66.
  const turns = [ONE, { text: 'late', start: 65 }, { text: 'early', start: 8 }, { text: 'end', start: 66 }];
  await open(section(turns, 'data-block-id="tx-1"'), section([TWO], 'data-block-id="tx-2"'));
  const heard = () => document.querySelector('[data-playing] .qv-turn-content')?.textContent;

  (control('.qv-turn-time', 1) as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(audios()[0]?.paused).toBe(false), 5000);
  // Leaves room for a seek that lands slightly before 65.
  expect(audios()[0]?.currentTime).toBeGreaterThan(64.9);
  // `late` was pressed, but at 65 seconds the starts 0, 65 and 8 have all passed, and `early` is
  // the lowest of these turns in the section. From 66 on it is `end`.
  expect(heard()).toBe('early');
  await vi.waitFor(() => expect(heard()).toBe('end'), 5000);

  await userEvent.click(control('.qv-transcript-player-toggle', 1));
  await vi.waitFor(() => expect(heard()).toBe('two'), 5000);
  // The second section takes over the playing instead of adding a sound of its own, and begins
  // near its start, not at the 66 seconds reached above.
  expect(audios()).toHaveLength(1);
  expect(audios()[0]?.currentTime).toBeLessThan(5);
  page.getByRole('button', { name: 'Close' }).element().focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(audios()).toEqual([]));
  // The button that had the focus goes away with the player, so the focus must move to the toggle
  // of the section last heard, or keyboard users would lose their place.
  expect(document.activeElement).toBe(control('.qv-transcript-player-toggle', 1));
  expect(heard()).toBeUndefined();
});

test('a section without any recording says so when it is to be played', async () => {
  await open(section([ONE]));
  const toggle = control('.qv-transcript-player-toggle');
  await userEvent.click(toggle);
  // The answer takes the place of the button's whole text, and may come a moment after the click.
  await vi.waitFor(() => expect(toggle.textContent).toBe('There is no recording of this transcript here.'));
});

/**
 * Puts a real recording on the server and returns attributes that point to it. `sessions` stays
 * empty, so `audioUrl` is the one link to it, and the job's id lets a test delete it behind the
 * note's back.
 */
async function keptRecording() {
  await cloud.signIn('ana@example.org');
  const { id } = (await api.transcribe.createJob({})) as { id: string };
  const audio = await (await fetch(tones)).blob();
  const answer = (await api.transcribe.uploadOriginalAudio(id, { audio })) as { audio_url: string };
  const meetingAudio = record({ sessions: [], audioUrl: answer.audio_url });
  return { id, attributes: `data-block-id="tx-1" data-meeting-audio="${meetingAudio}"` };
}

test('a recording that the server no longer has is taken out of the note, which says so until it is noted', async () => {
  const { id, attributes } = await keptRecording();
  // Deleted before the note is opened, so the note still names the recording and finds out when it
  // is to be played.
  await api.transcribe.deleteJob(id);
  const note = await open(section([ONE], attributes));
  await userEvent.click(control('.qv-transcript-player-toggle'));
  await expect.element(page.getByTestId('transcript-audio-deleted')).toBeVisible();
  expect(isShown('.qv-transcript-player-toggle')).toBe(false);
  expect(note.text()).toContain('data-audio-deleted="true"');
  expect(note.text()).not.toContain('audioUrl');

  await page.getByTestId('transcript-audio-deleted-close').click();
  // The closed notice has to stay closed in a note opened anew, so it is not enough for the view
  // to hide it.
  const reopened = await note.reopen();
  // `open` closes the first note only; this one needs a closing of its own.
  onTestFinished(() => reopened.close());
  expect(isShown('[data-testid="transcript-audio-deleted"]')).toBe(false);
});

test('what ends the link to a recording asks first, and a deletion shows in the note only when it is done', async () => {
  const { attributes } = await keptRecording();
  // The provider refuses with a code, which people must see as a sentence.
  const deleteAudio = vi.fn(() => Promise.reject(new Error('AUDIO_DELETE_RUNNING')));
  provideTones({ deleteAudio });
  const note = await open(section([ONE], attributes), '[Audio](https://example.org/a.mp3)\n\nbelow');
  const { doc } = note.view.state;
  note.select('below');
  // Goes through the menu and answers the question that follows. Without `exact`, a name also
  // matches buttons that merely contain it.
  const choose = async (item: string, answer: string) => {
    await page.getByTestId('transcript-block-more').click();
    await page.getByTestId(item).click();
    await page.getByRole('button', { name: answer, exact: true }).click();
  };
  await choose('transcript-delete-audio', 'Cancel');
  expect(deleteAudio).not.toHaveBeenCalled();
  await choose('transcript-delete-audio', 'Delete');
  await vi.waitFor(() => expect(messages()).toContain('The recording is already being deleted.'));
  // Compares identity, not content: a failed deletion must not even have put an equal document in
  // its place.
  expect(note.view.state.doc).toBe(doc);

  await choose('transcript-unlink-audio', 'Unlink');
  // `[^]*` also runs across line breaks. The paragraph with the audio link is gone as well, since
  // `below` now follows the section directly.
  expect(note.text()).toMatch(/data-unlinked-manual="true" data-meeting-audio="[^]*<\/section>\n\nbelow/);
  // The cast is there because the mock was typed from a function that only rejects.
  deleteAudio.mockImplementation(() => Promise.resolve() as Promise<never>);
  await choose('transcript-delete-audio', 'Delete');
  await expect.element(page.getByTestId('transcript-audio-deleted')).toBeVisible();
  expect(note.text()).not.toContain('data-meeting-audio');
  expect(isShown('[data-testid="transcript-block-more"]')).toBe(false);
  // Unlinking and deleting are two steps in the history, so two undos lead back to the start. The
  // result is compared by content, as it need not be the same object.
  await note.press('Control+z');
  await note.press('Control+z');
  expect(note.view.state.doc.eq(doc)).toBe(true);
});

test('a note that can only be read keeps its transcripts as they are', async () => {
  const note = await open(section([ONE]));
  // Taken before the note becomes read-only, so that change may not touch the text either.
  const before = note.text();
  await note.give({ readOnly: true });
  for (const button of document.querySelectorAll('.qv-transcript-header button, .qv-turn-rename')) {
    // Buttons that are hidden are passed over; those a reader can still see must neither open the
    // name field nor change the text.
    if (button.checkVisibility()) button.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  }
  expect(document.querySelector('.qv-turn-name-field')).toBeNull();
  expect(note.text()).toBe(before);
});

test('a lost link says so once, and the changes that lost it can be taken back', async () => {
  const words = 'one two three four five';
  // The text starts out equal to `data-baseline`. Deleting three of its five words leaves `four
  // five`, and with that the link counts as lost.
  const note = await open(section([{ text: words }], `data-block-id="tx-1" data-baseline="${words}"`), 'below');
  note.select('one two three');
  await note.press('Delete');
  expect(isShown('.qv-transcript-unlink-banner')).toBe(true);
  expect(messages().filter((message) => message.includes('no longer belongs'))).toHaveLength(1);
  await page.getByTestId('transcript-unlink-undo').click();
  expect(isShown('.qv-transcript-unlink-banner')).toBe(false);
  // The undo must bring back all five words, not just hide the banner.
  expect(note.text()).toContain(`${words}\n`);
});

test('everybody can see and use a transcript, in every skin', async () => {
  provideTones();
  // Brings together what can look different: a plain turn, further speakers, one in doubt, and a
  // pending one with a translation. The section adds the banner of a lost link and the open
  // player.
  const turns = [
    ONE,
    { ...TWO, speaker: '1', attributes: 'data-ord="2"' },
    { text: 'three', speaker: '2', attributes: 'data-ord="3" data-speaker-confidence="0.4"' },
    { ...T1, speaker: '@@pending:mic' },
  ];
  await open(section(turns, 'data-block-id="tx-1" data-bilingual="true" data-linked="false"'));
  await userEvent.click(control('.qv-transcript-player-toggle'));
  await vi.waitFor(() => expect(audios()[0]?.paused).toBe(false), 5000);
  expect(isShown('.qv-transcript-unlink-banner')).toBe(true);
  // The text is judged against the colour behind it, so the page gets the one from the theme.
  document.body.style.background = 'var(--bg)';
  expect(await seriousFaults()).toEqual([]);
});

test('a transcription in doubt says so at its text, until somebody has seen it', async () => {
  await open(section([ONE], 'data-block-id="tx-1"'), section([TWO], 'data-block-id="tx-2"'));
  // Both helpers look again at each call, as the same elements change between shown and hidden.
  const warnings = () => page.getByTestId('transcript-quality-warning').elements();
  const shown = () => warnings().map((warning) => warning.checkVisibility());
  expect(shown()).toEqual([false, false]);
  // The store changes after the sections are drawn, so the warning has to follow it. The map goes
  // by block id, which is why `tx-1` stays quiet.
  useTranscriptionQualityStore.setState({ byBlock: new Map([['tx-2', 'speech_window_unrecovered']]) });
  expect(shown()).toEqual([false, true]);
  expect(warnings()[1]?.textContent).toContain('could not be transcribed');
  // A hidden warning still has its close button in the page, so index 1 is the one in `tx-2`.
  await userEvent.click(control('[data-testid="transcript-quality-warning-close"]', 1));
  expect(shown()).toEqual([false, false]);
});
