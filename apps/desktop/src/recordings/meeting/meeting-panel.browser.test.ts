/*
 * Plays whole meetings in a real browser page, from the request or start in an open note, through
 * the recording, to the text that ends in that note, in a recovered one or in the journal. The
 * host bridge and the cloud are connected first, then the modules under test are loaded, and each
 * test signs in to a new account with a pretended microphone. The stores belong to the page and
 * are shared by all tests, so what a test leaves running is ended afterwards. Most tests open a
 * place, start a meeting in it, put words into the live store and end it, then compare the editor,
 * the cloud and the notices.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { commands, userEvent } from 'vitest/browser';
import { answerForCaptures } from '@dev/host/captures';
import { answerFromProcess, hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import { answerForScreenSound } from '@dev/host/system-audio-scope';
import { connectToCloud } from '@dev/testing/cloud-page';
import type { OpenNote } from '@dev/testing/editor';
import { type PretendedMicrophones, pretendMicrophones } from '@dev/testing/recording/microphones';
import { pretendScreen } from '@dev/testing/recording/screen-sound';
import { listOf } from '@/domain/unknown-value';
import type { MeetingPlace } from './meeting-panel';

const disk = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(disk.url));
const host = recordingHost();
answerFromProcess(host, hostProcess(disk.url));
answerForCaptures(host, 'this-computer');
Object.assign(window, { quenvarlis: host.bridge });
const cloud = await connectToCloud();
/**
 * Loaded with `import()` because static imports run before any line of this module. The meeting
 * modules subscribe to stores and register their hooks as they load, and by then the bridge has to
 * stand on `window`.
 */
const { openNote } = await import('@dev/testing/editor');
const { startMeetingIn, takeMeetings } = await import('./meeting-panel');
const { finishMeetingAway } = await import('./meeting-finish');
const { useMeetingStore } = await import('./meeting-store');
const { useLiveStore } = await import('@/recordings/live/live-store');
const { liveDeliveryEntry } = await import('@/recordings/inline-processing/live-deliveries');
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { useDocumentsStore } = await import('@/workspace/notes/documents-store');
const { useProcessesStore } = await import('@/workspace/processes/processes-store');
const { useNotesActionsStore } = await import('@/workspace/notes/notes-actions');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { flushAtOnce } = await import('@/foundation/storage/documents-flush');
const { insertCancelledMeeting, recoverOrphanedMeetings } = await import('./recovery/meeting-rescue');
const { registerOpenNoteEditor } = await import('@/workspace/open-editors/note-editors');
const { withEntityLock } = await import('@/workspace/open-editors/entity-locks');
const { noteTarget } = await import('@/workspace/open-editors/open-editors');
const { takeTranscripts } = await import('../../window/note/into-editor');
const { meetingJournalSettled } = await import('./recovery/meeting-journal');
const { listCancelledMeetingRecoveries } = await import('./recovery/meeting-recovery');

const meeting = useMeetingStore.getState;
const live = useLiveStore.getState;
let microphones: PretendedMicrophones;
/**
 * The account that `beforeEach` signs in. The journal is read by it, and it stays the first
 * account even when a test signs in another one.
 */
let owner = '';

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
beforeEach(async () => {
  // A new account for each test starts without notes, so tests may look through the whole list of
  // documents or expect it to be empty.
  owner = await cloud.signIn(`${crypto.randomUUID()}@example.org`);
  microphones = pretendMicrophones();
  microphones.add('Desk', { speech: true });
  useNotificationsStore.getState().clear();
});
const opened: (() => void)[] = [];
afterEach(async () => {
  // The recording goes first, then a meeting that is still active, and the editors last, while the
  // microphone is still there. `splice(0)` also empties the list, so no editor is closed again
  // after the next test.
  await useLiveStore.getState().reset();
  if (meeting().active) meeting().endMeeting();
  opened.splice(0).forEach((close) => close());
  microphones.remove();
});

interface OpenPlace extends MeetingPlace {
  readonly note: OpenNote;
  readonly close: () => void;
}

/** A note of the cloud in its editor. `save` can be made to fail. */
async function open(title: string): Promise<OpenPlace & { failSaves: boolean }> {
  const { id } = await documentsBackend.create({ title, content: `${title} begins` });
  const note = await openNote(`${title} begins`, { documentId: id });
  const place = {
    targetType: 'document',
    id,
    title: () => title,
    view: note.view,
    note,
    failSaves: false,
    // Reads `failSaves` at each call, so a test can switch it in the middle of a meeting. A
    // failing save leaves the cloud's copy as it was, though the editor may show more.
    async saveNow() {
      if (place.failSaves) throw new Error('The note could not be saved.');
      await documentsBackend.update(id, { content: note.text() });
    },
    close: () => undefined as void,
  } as const as OpenPlace & { failSaves: boolean };
  const end = takeMeetings(place);
  const close = () => {
    // Before the editor closes, because ending the place still looks for the meeting's block in
    // its view.
    end();
    note.close();
  };
  opened.push(close);
  // Gives the same object that `takeMeetings` holds. What a test changes on it later, such as
  // `saveNow`, therefore reaches the running meeting.
  return Object.assign(place, { close });
}

/**
 * `startedAt` is set only once the live store records; `active` is true earlier, while the start
 * is still under way.
 */
const whenRecording = () => vi.waitFor(() => expect(meeting().startedAt).not.toBeNull(), 20_000);
const whenHeard = () => vi.waitFor(() => expect(useLiveStore.getState().segments).not.toEqual([]), 20_000);
/** Without the time that it takes. */
const say = (text: string) => useLiveStore.setState({ segments: [{ id: text, text, start_ms: 0, end_ms: 900 }] });
const sectionsIn = (text: string) => text.match(/<section/g)?.length ?? 0;
const told = () =>
  useNotificationsStore
    .getState()
    .items.flatMap(({ context, message }) => (context?.startsWith('meeting.') ? message : []));

test('who asks for a meeting gets it in the open note, and its call opens; the passcode stands nowhere', async () => {
  const link = 'https://zoom.us/j/12345678901?pwd=s3cret';
  const { note, id } = await open('Plan');
  useNotesActionsStore.getState().requestMeeting('presencial', link);
  await whenRecording();
  // The request is cleared before the start begins, so that the next change of that store doesn't
  // start it a second time.
  expect(useNotesActionsStore.getState().pendingMeetingType).toBeNull();
  // The call is opened after `startedAt` is set, and nobody awaits it.
  await vi.waitFor(() => {
    expect(host.calls.filter(({ member }) => member === 'openExternal').map(({ input }) => input)).toEqual([[link]]);
  });
  // The block of the running meeting adds nothing to the text that is saved.
  expect(note.text()).toBe('Plan begins');
  await whenHeard();
  await finishMeetingAway();
  expect([meeting().active, sectionsIn(note.text())]).toEqual([false, 1]);
  expect(await documentsBackend.listTranscriptions(id)).toHaveLength(1);
  // `openExternal` has to get the whole link. Every other call, the notices and the local storage
  // must not hold its passcode.
  const logged = host.calls.filter(({ member }) => member !== 'openExternal');
  expect(JSON.stringify([logged, told(), Object.entries(localStorage)])).not.toContain('s3cret');
});

test('of two starts one meeting comes, and a third waits for its end', async () => {
  const [one, other] = [await open('One'), await open('Other')];
  void startMeetingIn(one, 'presencial');
  // The first call has noted its start before it first waits, so this one finds a start under way.
  // That is younger than 400 ms, so it returns without a notice, and the only one told below comes
  // from the third call.
  void startMeetingIn(other, 'presencial');
  await whenRecording();
  await startMeetingIn(other, 'presencial');
  expect([meeting().ownerDocumentId, told()]).toEqual([one.id, [expect.stringContaining('Another meeting')]]);
  say('We meet on Friday.');
  const ending = finishMeetingAway();
  // The ending isn't awaited, so this start finds a meeting that is closing. It waits for that end
  // instead of being turned away as the one before.
  await startMeetingIn(other, 'presencial');
  await ending;
  expect([meeting().active, meeting().ownerDocumentId]).toEqual([true, other.id]);
  expect([sectionsIn(one.note.text()), sectionsIn(other.note.text())]).toEqual([1, 0]);
});

test('what was recorded before without a note stands in one of its own, and not in that of the meeting', async () => {
  const place = await open('Plan');
  await useLiveStore.getState().start();
  say('Peas and beans.');
  await useLiveStore.getState().pause();
  // Starting a meeting stops a recording that isn't over and waits for its close before its own
  // begins. Otherwise the earlier words would count as the meeting's.
  await startMeetingIn(place, 'presencial');
  await whenHeard();
  await finishMeetingAway();
  expect([sectionsIn(place.note.text()), place.note.text()]).toEqual([1, expect.not.stringContaining('Peas')]);
  const contents = (await documentsBackend.list()).map(({ content }) => content);
  expect(contents.join('\n')).toContain('Peas and beans.');
});

test('a meeting isn’t over until its note is saved, and then it is there once', async () => {
  const place = await open('Plan');
  await startMeetingIn(place, 'presencial');
  say('We meet on Friday.');
  // Only after the start, because a start saves the note, too, and would fail with it.
  place.failSaves = true;
  // The recording ends by itself, and the meeting with it.
  await useLiveStore.getState().stop('The microphone is gone.', 'failed', 'microphone');
  await vi.waitFor(() => expect(told()).toHaveLength(1));
  // `finalizing` has to be false again: the second try must claim the end anew, and does nothing
  // when it can't.
  expect(meeting()).toMatchObject({ active: true, finalizing: false, insertionProgress: { stage: 'error' } });
  expect(told()[0]).toContain('Try to end it again');
  place.failSaves = false;
  await finishMeetingAway();
  const { content } = await documentsBackend.get(place.id);
  expect([meeting().active, sectionsIn(content)]).toEqual([false, 1]);
  // The recording lasts far less than a minute: 2,000 ms, for example, are 0.03 minutes, which
  // round to 0 and are raised to 1. The pattern also needs `audioSaved` directly behind
  // `stopReason`, the order in which `interruption` sets them.
  expect(content).toMatch(
    /interruptedAtMin&quot;:1,.*stopReason&quot;:&quot;microphone&quot;,&quot;audioSaved&quot;:true/,
  );
  expect(await documentsBackend.listTranscriptions(place.id)).toHaveLength(1);
  expect(listOf(await host.bridge.meetingJournal?.read?.(owner))).toEqual([]);
});

test('the text stands in its note though another device writes there at that moment', async () => {
  const place = await open('Plan');
  await startMeetingIn(place, 'presencial');
  say('We meet on Friday.');
  const { saveNow } = place;
  const otherText = 'Plan begins with peas';
  // Stands in for one save during which the text of another device arrives. It puts the real
  // `saveNow` back first, so only the first save is disturbed, and it ends without failing
  // although the meeting's text wasn't saved. The text then has to be put in again, behind the
  // other device's words, and still only once.
  const takeOther = async () => {
    Object.assign(place, { saveNow });
    place.note.handle.flushPendingChange();
    await place.note.give({ content: otherText });
  };
  Object.assign(place, { saveNow: takeOther });
  await finishMeetingAway();
  const { content } = await documentsBackend.get(place.id);
  expect([meeting().active, sectionsIn(content), told()]).toEqual([false, 1, []]);
  expect(content).toContain(otherText);
});

test('in a call both sides are heard, also after a recording of the room, which is the choice again afterwards', async () => {
  const screen = pretendScreen({ speech: true });
  const platform = host.answers.get('platform');
  host.answers.set('platform', 'win32');
  answerForScreenSound(host, screen);
  // The host serves all tests of this page, so its platform must be set back even when this one
  // fails.
  onTestFinished(() => {
    screen.remove();
    host.answers.set('platform', platform);
  });
  expect(live().source).toBe('mic');
  await startMeetingIn(await open('Call'), 'virtual');
  await whenRecording();
  expect(live()).toMatchObject({ source: 'system', captureMode: 'system+mic' });
  await whenHeard();
  await finishMeetingAway();
  // The source comes back only when the meeting is no longer active and its recording is over,
  // which may be after the end was awaited.
  await vi.waitFor(() => expect(live().source).toBe('mic'));
});

test('who ends a meeting while it starts is told of no failure', async () => {
  const place = await open('Plan');
  const starting = startMeetingIn(place, 'presencial');
  // By then the meeting has begun but isn't confirmed. `confirmStart` must take the early end for
  // a wish of the person and not for a failed capture.
  await vi.waitFor(() => expect(useLiveStore.getState().status).toBe('starting'));
  await Promise.all([starting, finishMeetingAway()]);
  expect([meeting().active, useLiveStore.getState().status, told()]).toEqual([false, 'idle', []]);
});

test('the text comes into a note once the assistant has changed it', async () => {
  const place = await open('Plan');
  await startMeetingIn(place, 'presencial');
  say('We meet on Friday.');
  let isChanged = () => {};
  // Holds the lock of the note until `isChanged` is called, as a change by the assistant would.
  const changing = withEntityLock([noteTarget(place.id)], () => new Promise<void>((done) => (isChanged = done)));
  const ending = finishMeetingAway();
  // This stage is noted before the wait for the lock, so it is reached while the lock is held.
  await vi.waitFor(() => expect(meeting().insertionProgress?.stage).toBe('inserting'));
  // That something doesn't happen can't be waited for. This gives a text that ignores the lock the
  // time to show itself.
  await new Promise((waited) => setTimeout(waited, 100));
  expect(place.note.text()).not.toContain('Friday');
  isChanged();
  await Promise.all([changing, ending]);
  expect(sectionsIn((await documentsBackend.get(place.id)).content)).toBe(1);
});

test('the text comes into a new note when another window has moved the open one into a vault', async () => {
  const place = await open('Plan');
  await startMeetingIn(place, 'presencial');
  say('We meet on Friday.');
  // The meeting follows the title of the current note, so its process and the recovered note are
  // called "Garden", not "Plan".
  useDocumentsStore.setState({ currentDocument: await documentsBackend.update(place.id, { title: 'Garden' }) });
  expect(useProcessesStore.getState().localProcesses[0]?.title).toBe('Garden');
  // The editor stays open and knows nothing of the move. The end of the meeting learns of it by
  // asking the cloud, and leaves the text to the rescue.
  await documentsBackend.archiveWithVaultTransfer(place.id, { relPath: 'Plan.md' });
  await finishMeetingAway();
  await vi.waitFor(async () => {
    const made = (await documentsBackend.list()).find(({ title }) => title === 'Garden — recovered');
    expect(sectionsIn((await documentsBackend.get(made?.id ?? '')).content)).toBe(1);
  });
  // `afterEach` doesn't reset this store, and the next test would find the note in it.
  useDocumentsStore.setState({ currentDocument: null });
});

test('a meeting goes on without its note, and its text comes there', async () => {
  const place = await open('Plan');
  await startMeetingIn(place, 'presencial');
  say('We meet on Friday.');
  place.close();
  // It is closed already, so `afterEach` must not do it again.
  opened.splice(0);
  expect([meeting().active, useLiveStore.getState().status]).toEqual([true, 'recording']);
  // As the list of all that is at work does it.
  await useLiveStore.getState().stop();
  await vi.waitFor(async () => expect(sectionsIn((await documentsBackend.get(place.id)).content)).toBe(1));
  expect(meeting().active).toBe(false);
});

test('what was said last outlives a window that closes at that moment', async () => {
  await startMeetingIn(await open('Plan'), 'presencial');
  say('We meet on Friday.');
  // The meeting isn't ended here, so its words must reach the journal while it still runs.
  flushAtOnce();
  await meetingJournalSettled();
  expect(JSON.stringify(await host.bridge.meetingJournal?.read?.(owner))).toContain('We meet on Friday.');
});

test('who ends a meeting in which nobody was heard is told where its sound is', async () => {
  const { note } = await open('Plan');
  // Before the recording starts, the microphone's speech gives way to a tone, so no words come and
  // the meeting ends without text.
  microphones.all()[0]?.give({ frequency: 300 });
  useNotesActionsStore.getState().requestMeeting('presencial');
  await whenRecording();
  await finishMeetingAway();
  expect([meeting().active, note.text()]).toEqual([false, 'Plan begins']);
  expect(told()).toEqual([expect.stringContaining('Its sound is kept')]);
});

test('a cancelled meeting leaves nothing in its note, and can be brought back', async () => {
  const place = await open('Plan');
  await startMeetingIn(place, 'presencial');
  say('We meet on Friday.');
  // Read before the cancel, which ends the meeting and with it the id in the store.
  const { recordingId } = meeting();
  await liveDeliveryEntry(recordingId ?? '')?.cancel();
  // A cancelled meeting isn't an orphan. It comes back only when asked for by its id.
  expect(await recoverOrphanedMeetings()).toBe(0);
  expect([meeting().active, place.note.text()]).toEqual([false, 'Plan begins']);
  expect(listCancelledMeetingRecoveries()).toMatchObject([{ recordingId, segments: [{}] }]);
  opened.push(takeTranscripts({ kind: 'note', id: place.id }, place.view, place.saveNow));
  opened.push(registerOpenNoteEditor(place.id, { view: () => place.view, persist: place.saveNow }));
  await insertCancelledMeeting(recordingId ?? '');
  expect((await documentsBackend.get(place.id)).content).toMatch(/^Plan begins\n\n<section[^]*We meet on Friday/);
  // `toMatchObject` compares the lengths of arrays, so this also shows that no second note was
  // made and that the recovery is used up.
  expect([await documentsBackend.listMeta(), listCancelledMeetingRecoveries()]).toMatchObject([[{}], []]);
});

test('the next account sees nothing of a meeting, and the first one finds it whole', async () => {
  const place = await open('Plan');
  const email = `${crypto.randomUUID()}@example.org`;
  await startMeetingIn(place, 'presencial');
  say('We meet on Friday.');
  await cloud.signIn(email);
  expect(meeting()).toMatchObject({ active: false, recordingId: null, ownerDocumentId: null, summaryTranscript: '' });
  // The recording of the account that was left is stopped without waiting for it, so its words
  // leave the screen a little later than the meeting.
  await vi.waitFor(() => expect(useLiveStore.getState().segments).toEqual([]));
  // Run as the second account, the rescue must neither make a note from the first one's meeting
  // nor take it out of the journal.
  await recoverOrphanedMeetings();
  expect(await documentsBackend.listMeta()).toEqual([]);
  expect(JSON.stringify(await host.bridge.meetingJournal?.read?.(owner))).toContain('We meet on Friday.');
});
