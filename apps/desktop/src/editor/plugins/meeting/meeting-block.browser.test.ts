/*
 * Drives the block of a running meeting inside a real editor: its place in the document, what it
 * redraws, its warnings, its keyboard focus and its menus. Each test begins with a note of three
 * paragraphs and the block behind the first. From there it changes the live, meeting and health
 * stores as a recording would, and reads the result from the page or the document. Those stores,
 * the notices and the delivery mocks are shared by all tests, so `afterEach` puts them back.
 */
import { seriousFaults } from '@dev/testing/accessibility';
import { type OpenNote, openNote, pasteData, settled } from '@dev/testing/editor';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { clearMeetingNotices, showMeetingNotice } from '@/recordings/audio/meeting-notices';
import { registerLiveDelivery } from '@/recordings/inline-processing/live-deliveries';
import { insertMeetingRecordingBlock } from '@/recordings/inline-processing/meeting-block';
import { QUIET_MEETING, useMeetingInputHealthStore } from '@/recordings/inputs/meeting-input-store';
import { chosenTranslation } from '@/recordings/live/meeting-translation';
import { NO_RECORDING } from '@/recordings/live/live-state';
import { useLiveStore } from '@/recordings/live/live-store';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';
import type { LiveSegment } from '@/text/transcript/turns';
import '@/ui/kit.css';

const ID = 'rec-1';
const TEXT = 'One\n\nTwo\n\nThree\n';

let note: OpenNote;
const delivery = { stop: vi.fn(), background: vi.fn(), cancel: vi.fn() };
let endDelivery: () => void;

beforeEach(async () => {
  await page.viewport(800, 900);
  // Stands in for the running recording under the same id, so that the buttons of the block end in
  // these mocks and a test can count the calls.
  endDelivery = registerLiveDelivery(ID, delivery);
  // The meeting already runs for 65 seconds.
  useMeetingStore.setState({ active: true, recordingId: ID, startedAt: Date.now() - 65_000 });
  useLiveStore.setState({ status: 'recording', source: 'system', captureMode: 'system+mic' });
  note = await openNote(TEXT);
  note.select('One', 'after');
  insertMeetingRecordingBlock(note.view, note.view.state.selection.head, ID);
  // The view of the block loads its content by a dynamic import, so a test may only begin once the
  // group is on the page.
  await expect.element(page.getByRole('group', { name: 'Live meeting' })).toBeVisible();
});
afterEach(() => {
  note.close();
  endDelivery();
  // `delivery` is one object for the whole run. Without this, `toHaveBeenCalledOnce` would also
  // count the calls of earlier tests.
  vi.clearAllMocks();
  clearMeetingNotices();
  useMeetingStore.setState(useMeetingStore.getInitialState());
  useLiveStore.setState(NO_RECORDING);
  useMeetingInputHealthStore.setState(QUIET_MEETING);
  useSettingsStore.setState(useSettingsStore.getInitialState());
});

const button = (name: string) => page.getByRole('button', { name, exact: true });

/** The words of the note in their order; "*" stands for the block. */
const blocks = () =>
  note.view.state.doc.children.map((node) => (node.type.name === 'meeting_recording_block' ? '*' : node.textContent));

/** Two people take turns. */
function said(count: number): LiveSegment[] {
  // Turn 1, for example, is "words 1" of `sys1` from 1000 to 1900 ms. Ids depend on the index
  // alone, so a longer list repeats the shorter one and adds to its end.
  return Array.from({ length: count }, (_, at) => ({
    id: `s${at}`,
    text: `words ${at}`,
    speaker: at % 2 ? 'sys1' : 'mic0',
    start_ms: at * 1000,
    end_ms: at * 1000 + 900,
  }));
}

test('it stays whatever is done to the note, is no part of its text, and goes with its meeting for good', async () => {
  expect(note.text()).toBe(TEXT);
  await note.press('Control+a');
  pasteData(note, { 'text/plain': 'Another page\n\nof text' });
  await settled();
  // The paste replaced everything that was selected, yet the block is still there, and not twice.
  expect(blocks().filter((words) => words === '*')).toHaveLength(1);
  expect(note.text()).toBe('Another page\n\nof text\n');
  await note.press('Control+a');
  await note.press('Delete');
  expect(blocks()).toContain('*');
  expect(note.text().trim()).toBe('');
  // One undo for the deletion and one for the paste. The block is then back between its old
  // neighbours, not merely somewhere in the note.
  await note.press('Control+z');
  await note.press('Control+z');
  expect(blocks()).toEqual(['One', '*', 'Two', 'Three']);
  note.selectThrough('One', 'Two');
  await note.press('Delete');

  // The end of the meeting takes the block out. The undo after it brings back the deleted
  // paragraphs but not the block, so its removal must stay out of the history.
  useMeetingStore.getState().endMeeting();
  await expect.poll(blocks).not.toContain('*');
  await note.press('Control+z');
  expect(blocks()).toEqual(['One', 'Two', 'Three']);
});

test('it stays between its neighbours when the host gives another text', async () => {
  // The caret stands once before the block and once behind it, since the place of the block must
  // not depend on that. The old text is given again at the end, so that both rounds start alike.
  for (const caret of ['One', 'Three']) {
    note.select(caret);
    await note.give({ content: `New\n\n${TEXT}` });
    expect(blocks()).toEqual(['New', 'One', '*', 'Two', 'Three']);
    await note.give({ content: TEXT });
  }
});

test('in an empty note one can write above and below it, and no empty line of that is ever saved', async () => {
  note.close();
  note = await openNote('');
  insertMeetingRecordingBlock(note.view, 1, ID);
  // The block gets an empty paragraph on either side to write in, while the saved text stays
  // empty.
  expect([blocks(), note.text()]).toEqual([['', '*', ''], '']);
  note.view.focus();
  await note.type('below');
  expect(note.text()).toBe('below\n');
  useMeetingStore.getState().endMeeting();
  // With the block, the unused empty paragraph above it goes too.
  await expect.poll(blocks).toEqual(['below']);
  expect(note.text()).toBe('below\n');
});

test.each(['* One\n* Two\n', '> One\n>\n> Two\n'])(
  'it stands below a box or a list that holds the caret: %s',
  async (text) => {
    note.close();
    note = await openNote(text);
    note.select('One', 'after');
    insertMeetingRecordingBlock(note.view, note.view.state.selection.head, ID);
    // "OneTwo" is the whole list or quote as one child of the document: the block went behind it,
    // not between its items, and has an empty paragraph below.
    expect(blocks()).toEqual(['OneTwo', '*', '']);
  },
);

test('a new turn draws one row, a word that is open one line, and a key in the note nothing', async () => {
  useLiveStore.setState({ segments: said(1990) });
  const turns = page.getByTestId('meeting-turns').element();
  await expect.poll(() => turns.textContent).toContain('words 1989');
  // In a reversed column the offset is 0 at the end and negative further up. The tolerance allows
  // for fractions of a pixel.
  const isAtEnd = () => Math.abs(turns.scrollTop) < 2;
  await expect.poll(isAtEnd).toBe(true);

  // `changes` empties this list when it reads it, so each check sees only what was drawn since the
  // previous one.
  const drawn: MutationRecord[] = [];
  const watch = new MutationObserver((changes) => drawn.push(...changes));
  const block = note.view.dom.querySelector('.qv-live-block') ?? note.view.dom;
  watch.observe(block, { subtree: true, childList: true, characterData: true, attributes: true });
  /** The clock goes on by itself. */
  const changes = () => drawn.splice(0).filter(({ target }) => !target.parentElement?.closest('time'));

  useLiveStore.setState({ segments: said(1991), interims: [{ text: 'and', createdAt: '' }] });
  await expect.poll(() => turns.textContent).toContain('words 1990');
  const elements = changes().flatMap(({ addedNodes }) => [...addedNodes].filter((node) => node instanceof Element));
  // One element for the turn 1990 and one for the open word. More would mean that rows already
  // there were drawn again.
  expect(elements).toHaveLength(2);
  // The two spaces are intended: the page has to show one. A longer open word may change its text
  // only, which is a single mutation.
  useLiveStore.setState({ interims: [{ text: 'and  then', createdAt: '' }] });
  await expect.poll(() => turns.textContent).toContain('and then');
  expect(changes()).toHaveLength(1);
  await expect.poll(isAtEnd).toBe(true);
  note.select('Three', 'after');
  await note.type('!');
  expect(changes()).toEqual([]);
  watch.disconnect();

  // Further from the end than the 24 pixels that `useFollowTail` still counts as the end, so the
  // button appears.
  turns.scrollTop = -300;
  const seen = () =>
    [...turns.querySelectorAll('.qv-meeting-turn')]
      .find(({ textContent }) => textContent?.endsWith('words 1985'))
      ?.getBoundingClientRect().top ?? 0;
  await expect.element(button('Back to the end')).toBeVisible();
  // Eight turns are added below (1991 to 1999) while the person reads further up. The turn 1985
  // must keep its place on the screen, to within half a pixel.
  const before = seen();
  useLiveStore.setState({ segments: said(1999) });
  await expect.poll(() => turns.textContent).toContain('words 1998');
  await settled();
  expect(seen()).toBeCloseTo(before, 0);
  await button('Back to the end').click();
  await expect.poll(isAtEnd).toBe(true);
  await expect.element(button('Back to the end')).not.toBeInTheDocument();
});

test('everything in it can be reached and read, also with many warnings at once', async () => {
  // An open word on each of the two channels, so that both lines are present together with the
  // warnings.
  const interims = [0, 1].map((channel) => ({ text: 'and', channel, createdAt: '' }));
  useLiveStore.setState({ segments: said(9), captureMode: 'mic-only', interims });
  useLiveStore.setState({ translation: chosenTranslation({ enabled: true, targetLanguage: 'es', sessionId: ID }) });
  useMeetingInputHealthStore.setState({
    micAlert: true,
    longSilenceMinutes: 15,
    micLabel: 'Microphone of a very long name (Professional Audio Interface, 4th generation)',
    othersUnheard: true,
    systemLostMinutes: 4,
  });
  showMeetingNotice({ kind: 'noVoice', tone: 'warning', icon: 'voice_over_off', message: 'Nobody speaks.' });
  showMeetingNotice({ kind: 'headset', tone: 'info', icon: 'headset_mic', message: 'Another headset is used.' });
  const silent = page.getByTestId('meeting-mic-silent');
  await expect.element(silent).toHaveTextContent(/no sound for 15 minutes \(Microphone of .*\)\. What you say/);
  await expect.element(page.getByTestId('meeting-others-unheard')).toHaveTextContent('for 4 minutes');
  expect(await seriousFaults(page.getByRole('group', { name: 'Live meeting' }).element())).toEqual([]);

  await button('Change microphone').last().click();
  await expect.element(page.getByRole('menuitemradio').first()).toBeVisible();
});

test('who has ended a meeting without a line reads that it has ended, and what is still being written down', async () => {
  useLiveStore.setState({ status: 'reconnecting' });
  const status = page.getByTestId('meeting-status-label');
  await expect.element(status).toHaveTextContent(/^Recording offline/);
  // The live status stays "reconnecting". The claim alone turns the label from offline to ended,
  // and the other line then tells what is still being written.
  useMeetingStore.getState().claimFinalization();
  await expect.element(status).toHaveTextContent(/^Recording ended/);
  await expect.element(page.getByTestId('meeting-reconnecting')).toHaveTextContent('Writing down what is missing…');
  useMeetingStore.getState().releaseFinalization();
});

test('the keyboard leads to its buttons and back, and an undo reaches the note from there', async () => {
  note.select('Two', 'after');
  await note.type(' more');
  await note.press('Alt+Enter');
  await expect.element(button('End meeting')).toHaveFocus();
  // The key is pressed while the button has the focus, and still takes back what was typed in the
  // note. The Enter that follows shows that the focus didn't move: it presses "End meeting".
  await note.press('Control+z');
  expect(note.text()).toBe(TEXT);
  await note.press('Enter');
  expect(delivery.stop).toHaveBeenCalledOnce();
  await note.press('Escape');
  expect(note.view.hasFocus()).toBe(true);
});

test.each([
  ['can’t be pressed any more', () => useLiveStore.setState({ stopping: true })],
  ['goes away', () => useMeetingStore.getState().setMinimized(true)],
])('a button with the focus that %s leaves that to the note', async (_, change) => {
  await note.press('Alt+Enter');
  await expect.element(button('End meeting')).toHaveFocus();
  // Either change takes the focused button out of use: one disables it, the other removes it. The
  // editor has to take the focus, or the next keys would reach nothing.
  change();
  await expect.poll(() => note.view.hasFocus()).toBe(true);
});

test('who closes a notice by keyboard goes on in the note', async () => {
  showMeetingNotice({ kind: 'noVoice', tone: 'warning', icon: 'voice_over_off', message: 'Nobody speaks.' });
  const close = page.getByTestId('meeting-notice-close-noVoice');
  await expect.element(close).toBeVisible();
  (close.element() as HTMLElement).focus();
  await note.press('Enter');
  await expect.element(close).not.toBeInTheDocument();
  expect(note.view.hasFocus()).toBe(true);
});

test('a meeting is cancelled only after a question', async () => {
  await button('More options').click();
  await page.getByRole('menuitem', { name: 'Cancel meeting' }).click();
  await button('Keep recording').click();
  // The question must be gone before the menu is opened a second time. The first round proves that
  // declining cancels nothing, the second that confirming cancels once.
  await expect.element(button('Keep recording')).not.toBeInTheDocument();
  expect(delivery.cancel).not.toHaveBeenCalled();
  await button('More options').click();
  await page.getByRole('menuitem', { name: 'Cancel meeting' }).click();
  await page.getByTestId('confirm-dialog-confirm').click();
  expect(delivery.cancel).toHaveBeenCalledOnce();
  await expect.poll(() => note.view.hasFocus()).toBe(true);
});

test('the language changes while the meeting runs, and is found by its code', async () => {
  // The translation starts switched off with a target already chosen. Spanish is the language
  // spoken, so it can't be picked as the target.
  const choice = { enabled: false, targetLanguage: 'en', sourceLanguage: 'es', sessionId: ID };
  useLiveStore.setState({ translation: chosenTranslation(choice) });
  await page.getByRole('switch', { name: 'Translate the meeting' }).click();
  await page.getByRole('button', { name: 'Into English' }).click();
  await expect.element(page.getByRole('menuitemradio', { name: 'Español' })).toBeDisabled();
  await page.getByRole('textbox', { name: 'Search for a language' }).fill('ja');
  await note.press('Enter');
  // The choice acts on the running meeting and is also written to the settings.
  expect(useLiveStore.getState().translation).toMatchObject({ enabled: true, targetLanguage: 'ja' });
  expect(useSettingsStore.getState().translateTo).toBe('ja');
});
