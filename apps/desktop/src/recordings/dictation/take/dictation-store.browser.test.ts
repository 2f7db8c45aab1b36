/*
 * Takes the dictation store through whole dictations in a real browser, from the press of the
 * button to the text, with pretended microphones, a host that a process answers for and a cloud
 * whose answers can be ordered in advance. The host and the realtime setting are put in place
 * before the store is imported, and the page, the stores and the cloud are then shared by all
 * tests. Each test starts signed in as the same person with one microphone, and collects in
 * `texts` what its takes gave. Whatever else a test changes, it has to put back itself.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { commands, userEvent } from 'vitest/browser';
import { answerForCaptures } from '@dev/host/captures';
import { answerFromProcess, hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import { NUMBER_WORDS } from '@dev/sound/numbers';
import { connectToCloud } from '@dev/testing/cloud-page';
import {
  type PretendedMicrophone,
  type PretendedMicrophones,
  pretendMicrophones,
} from '@dev/testing/recording/microphones';

const disk = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(disk.url));
const host = recordingHost();
answerFromProcess(host, hostProcess(disk.url));
const shell = answerForCaptures(host, 'this-computer');
// This comes before the imports below, so that a module which looks for the host while it loads
// finds it.
Object.assign(window, { quenvarlis: host.bridge });
vi.stubEnv('VITE_REALTIME_STREAM', 'true');
const cloud = await connectToCloud();
const { useDictationStore } = await import('./dictation-store');
const { useSettingsStore } = await import('@/foundation/settings/settings-store');
const { useProcessesStore } = await import('@/workspace/processes/processes-store');
const { runDocumentsFlushHooks, tellDocumentsSaveSettled } = await import('@/foundation/storage/documents-flush');
const { listRecoveryRecordings } = await import('@/recordings/audio/backup/recovery-recordings');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { isActivityNotification } = await import('@/foundation/failures/notification-items');
const { isAnythingOnlyHere } = await import('@/foundation/storage/documents-flush');
const { PROCESS_INTERRUPTED_SENTINEL } = await import('@/domain/processes/process-record');
const { processErrorText } = await import('@/workspace/processes/error-text');
const { translateNow } = await import('@/recordings/translate');
// Imported for what it does while loading; no name is taken from it.
await import('../interrupted-dictations');
const { useTranscriptionStore } = await import('@/recordings/transcription/jobs/transcription-store');
const { refreshLocalTranscriptionStatus } = await import('@/recordings/transcription/media/local-stt');
const { documentsBackend } = await import('@/workspace/notes/documents-backend');

/**
 * Reads the store afresh at each call. A state kept in a variable would go on showing the old
 * status.
 */
const dictation = useDictationStore.getState;
let microphones: PretendedMicrophones;
let desk: PretendedMicrophone;

// Sound runs only on a page that somebody has touched.
beforeAll(() => userEvent.click(document.body));
// Some tests end with other accounts or settings. The output language isn't among what is reset
// here, so a test that sets it must clear it.
beforeEach(async () => {
  await cloud.signIn('ana@example.org');
  microphones = pretendMicrophones();
  desk = microphones.add('Desk', { speech: true });
  useSettingsStore.setState({ audioDevice: null, premiumRealtimeEnabled: false });
});
afterEach(async () => {
  await dictation().reset();
  microphones.remove();
});

const seconds = (count: number) => new Promise((resolve) => setTimeout(resolve, count * 1000));
/**
 * A status that already holds counts at once, so after an earlier take "done" may still be the old
 * one.
 */
const whenStatus = (...meant: string[]) => vi.waitFor(() => expect(meant).toContain(dictation().status));

/** The texts that takes gave, in the order in which they began; null for one that gives none. */
let texts: (string | null | undefined)[] = [];
beforeEach(() => void (texts = []));

/** Ends when the microphone is open. */
async function begin(): Promise<void> {
  // Reserves a place before the take starts, so that a take which ends late still lands where it
  // began: the second take has `at` 1, even if its text comes first. A place that is still
  // undefined means that the take hasn't ended.
  const at = texts.push(undefined) - 1;
  await dictation().start({ onEnd: (text) => void (texts[at] = text) });
  await whenStatus('recording');
}

/**
 * Returns right after the stop, without waiting for the text, so that a test can begin the next
 * take meanwhile.
 */
async function record(sound: () => Promise<unknown>): Promise<void> {
  await begin();
  await sound();
  dictation().stop();
}

const sayWord = () => record(() => microphones.hearWords(1));
/** For longer than a press of the button by mistake. */
const sayNothing = () => record(() => seconds(0.6));

/** A busy machine may open the microphone in the midst of a word. */
const SPOKEN = new RegExp(`\\b(?:${NUMBER_WORDS.join('|')})\\b`);
/**
 * Counts the pieces between spaces that hold a number word, so punctuation on a word does no harm.
 * Without a text it gives undefined, which fails a comparison with a number.
 */
const countWords = (text?: string | null) => text?.split(' ').filter((word) => SPOKEN.test(word)).length;
const spoken = expect.stringMatching(SPOKEN);
/** The words in their order, none left out or said twice. */
const expectInOrder = (text = '') => expect(`${NUMBER_WORDS.join(' ')} zero`).toContain(text);

/**
 * How many of the cloud's requests were looked at already. The cloud's list runs through all
 * tests, so a test calls `sentIds` once at its beginning to pass over what others sent.
 */
let seen = 0;
/** The ids under which sound was sent since the last time. */
async function sentIds(): Promise<string[]> {
  const all = await cloud.requests();
  const fresh = all.slice(seen).filter(({ path, method }) => path === '/v1/dictate' && method === 'POST');
  // Moves past all requests, not just those with sound: with 5 seen and 8 there now, the last 3
  // are searched and the next call starts at 8.
  seen = all.length;
  return fresh.map(({ body }) => /name="request_id"\s+(\S+)/.exec(body)?.[1] ?? '');
}

test('two sentences in quick succession both arrive, each with who began it', async () => {
  // A second's delay gives the next sentence time to begin while the first still waits for its
  // text.
  await cloud.order({ call: '/v1/dictate', delayMs: 1_000 });
  await sayWord();
  await sayWord();
  await vi.waitFor(() => expect(texts).toEqual([spoken, spoken]));
  // The screen shows the later take, although both callers got their own text.
  expect(dictation()).toMatchObject({ status: 'done', text: texts[1] });
  const told = host.calls.filter(({ member }) => member === 'reportNoteDictationFinal');
  // Compared as sets, because it doesn't matter which of the two texts the host hears of first.
  expect(new Set(told.map(({ input }) => input[0]))).toEqual(new Set(texts));
});

test('where nobody speaks nothing is sent, and the person may want it all the same', async () => {
  await sentIds();
  desk.setSilent(true);
  await sayNothing();
  await whenStatus('error');
  expect(dictation()).toMatchObject({ voiceIssue: { kind: 'silent', saved: true }, text: '' });
  expect(dictation().error).toContain('only silence');
  // Not awaited, so that the reset meets the attempt while it is under way.
  const trying = dictation().transcribeSaved();
  await dictation().reset();
  await trying;
  const { localProcesses, processActions } = useProcessesStore.getState();
  const [work] = localProcesses;
  // A canceled attempt must not offer to be tried again.
  expect([work?.status, processActions.get(work?.id ?? '')?.retry]).toEqual(['canceled', undefined]);
  desk.setSilent(false);
  // Loud enough not to be silence, but without a voice, so the other message is due.
  desk.give({ decibels: -20 });
  await sayNothing();
  await whenStatus('error');
  expect(dictation().error).toContain('no voice');
  // Covers both recordings and the canceled attempt: none of them sent any sound.
  expect(await sentIds()).toEqual([]);

  await cloud.order({ call: '/v1/dictate', status: 200, body: { text: 'one' } });
  await dictation().transcribeSaved();
  expect(dictation()).toMatchObject({ status: 'done', text: 'one', voiceIssue: null });
  // The reset ended the first take without a text. The second stayed open through its error, and
  // got its text when the person asked for it.
  expect(texts).toEqual([null, 'one']);
});

test('what is said into three microphones becomes one text', async () => {
  const headset = microphones.add('Headset', { speech: true });
  await sentIds();
  await begin();
  // The dictation begins at the desk, goes to the headset and comes back, with a word before each
  // change and one after the last. That makes three parts of two devices.
  for (const { id } of [headset, desk]) {
    await microphones.hearWords(1);
    await dictation().switchMicrophone(id);
  }
  await microphones.hearWords(1);
  dictation().stop();
  await whenStatus('done');
  expect(countWords(texts[0])).toBeGreaterThanOrEqual(3);
  const [first, second, last] = await sentIds();
  // The parts before the last carry its id with their number, so the requests can be told to
  // belong together.
  expect([first, second]).toEqual([`${last}:part-1`, `${last}:part-2`]);
  expect(microphones.open()).toEqual([]);

  // Nobody has to wait for a question about a microphone that isn't wanted any more.
  await begin();
  await microphones.hearWords(1);
  microphones.setPermission('asks');
  const { length: asked } = microphones.requests;
  // Not awaited, because the permission question stays open. The wait below makes sure that the
  // stop falls into that question.
  void dictation().switchMicrophone(headset.id);
  await vi.waitFor(() => expect(microphones.requests.length).toBeGreaterThan(asked));
  dictation().stop();
  await whenStatus('done');
  // Granted after the text is there, which shows that the stop didn't wait for the answer.
  microphones.setPermission('granted');
  expect(texts[1]).toMatch(SPOKEN);
});

test('a text whose answers were lost comes without sending the sound again', async () => {
  // The cloud gets the sound, but six answers in a row break off before their first byte.
  await cloud.order({ call: '/v1/dictate', cutAfterBytes: 0, times: 6 });
  await sentIds();
  await sayWord();
  // The real timer is kept first, because the replacement would otherwise call itself.
  const { setTimeout: wait } = window;
  // Waits of a second or more end at once, so that the pauses between tries don't hold up the
  // test. Shorter ones keep their length, such as the 350 ms for which a recorder goes on after
  // the stop.
  vi.stubGlobal('setTimeout', (run: () => void, ms = 0) => wait(run, ms < 1_000 ? ms : 0));
  await whenStatus('error');
  vi.unstubAllGlobals();
  // However many tries there were, they went out under one id.
  expect(new Set(await sentIds()).size).toBe(1);
  expect(dictation()).toMatchObject({ failedTake: { saved: true }, error: expect.stringContaining('is kept') });
  await dictation().retryFailed();
  expect(texts).toEqual([spoken]);
  // The retry brought the text without another request that carries sound.
  expect(await sentIds()).toEqual([]);
});

test('who stops before the microphone is open leaves nothing behind, however often they press', async () => {
  microphones.setPermission('asks');
  // Can't be awaited yet: it hangs on the permission question until the stop ends it.
  const starting = dictation().start({ onEnd: (text) => texts.push(text) });
  await vi.waitFor(() => expect(microphones.requests).toHaveLength(1));
  dictation().stop();
  expect(await starting).toBeNull();
  microphones.setPermission('granted');
  expect(useProcessesStore.getState().localProcesses[0]).toMatchObject({ type: 'dictation', status: 'canceled' });
  // Ten presses, 50 ms apart. As with a single button, each one stops what is starting or
  // recording, and otherwise starts anew, so stops fall into different moments of the opening.
  for (let press = 0; press < 10; press += 1) {
    if (dictation().isStarting || dictation().status === 'recording') dictation().stop();
    else void dictation().start({ onEnd: (text) => texts.push(text) });
    await seconds(0.05);
  }
  // The last start may still be on its way out, so status, flag and open microphones are waited
  // for together.
  await vi.waitFor(() =>
    expect([dictation().status, dictation().isStarting, microphones.open()]).toEqual(['idle', false, []]),
  );
  // Each take that reported gave null. The set leaves their number open, since it depends on how
  // fast the microphone opens.
  expect(new Set(texts)).toEqual(new Set([null]));
});

test('a locked screen pauses the dictation, and the rest follows when the person is back', async () => {
  await begin();
  await microphones.hearWords(1);
  shell.setPower({ locked: true });
  expect(dictation().status).toBe('paused');
  // Resuming behind the locked screen has no effect; the dictation stays paused until the screen
  // is open and somebody resumes again.
  await dictation().resume();
  expect(dictation().status).toBe('paused');
  shell.setPower({ locked: false });
  await dictation().resume();
  await microphones.hearWords(1);
  dictation().stop();
  await whenStatus('done');
  // At least one word from before the pause and one from after it, in the same text.
  expect(countWords(texts[0])).toBeGreaterThanOrEqual(2);
});

test('words show while they are spoken, and what a broken line has lost comes from the recording', async () => {
  useSettingsStore.setState({ premiumRealtimeEnabled: true });
  await sentIds();
  const whenShown = () => vi.waitFor(() => expect(countWords(dictation().text)).toBe(2));
  await begin();
  await whenShown();
  const { text: shown } = dictation();
  dictation().stop();
  await whenStatus('done');
  // What was shown may grow at the end, but the words already on the screen stay as they were.
  expect(texts[0]?.startsWith(shown)).toBe(true);
  // The text came over the live line alone, so no recording was sent.
  expect(await sentIds()).toEqual([]);

  await begin();
  await whenShown();
  // From here on words reach the recording but not the live line. The one request expected below
  // is the recording, sent to fill the gap.
  await cloud.orderLive({ kind: 'cut' });
  await microphones.hearWords(1);
  dictation().stop();
  await whenStatus('done');
  // The text must be one unbroken run of the counted words, so a word lost or doubled where live
  // text and recording meet would fail here.
  expectInOrder(texts[1] ?? '');
  expect(countWords(texts[1])).toBeGreaterThanOrEqual(3);
  expect(await sentIds()).toHaveLength(1);
});

test('words in both languages have a line for each, also while they are spoken', async () => {
  const language = { dictationOutputLanguage: 'es', dictationOutputMode: 'bilingual' } as const;
  useSettingsStore.setState({ premiumRealtimeEnabled: true, ...language });
  await begin();
  // Each word counts twice, once in either language, so more than four means that at least a third
  // word was heard. That takes longer than the usual wait allows.
  await vi.waitFor(() => expect(countWords(dictation().text)).toBeGreaterThan(4), { timeout: 5000 });
  dictation().stop();
  await whenStatus('done');
  // The setup before each test leaves the output language alone, so the next test would otherwise
  // get Spanish lines.
  useSettingsStore.setState({ dictationOutputLanguage: null });
  const lines = texts[0]?.split('\n\n') ?? [];
  for (const [at, line] of lines.entries()) {
    if (at % 2 === 1) expect(line).toBe(`[es] ${lines[at - 1]}`);
  }
  expect(lines.length).toBeGreaterThanOrEqual(4);
});

test('what is dictated for this computer alone stays there, as it was heard', async () => {
  // The engine is on and may not fall back to the cloud. That has to outweigh the realtime and
  // translation settings chosen below.
  const engine = { enabled: true, cloudFallback: false, admitted: { dictation: true }, dictationBudgetMs: 5000 };
  const answers = {
    'localTranscription.status': { ...engine, dictationLanguage: 'en' },
    'localTranscription.run': { text: 'um, the garden needs water today' },
    'media.registerSource': { id: 'sound' },
    'media.prepareSource': { id: 'sound', leaseId: 'held', chunks: [{ durationSeconds: 1 }] },
  } as const;
  // A copy of the answers as they were, because the same map is changed for this test and put back
  // at its end.
  const before = new Map(host.answers);
  for (const [member, answer] of Object.entries(answers)) host.answers.set(member as keyof typeof answers, answer);
  const language = { dictationOutputLanguage: 'es', dictationOutputMode: 'translated' } as const;
  useSettingsStore.setState({ premiumRealtimeEnabled: true, ...language });
  useNotificationsStore.getState().clear();
  // Looks at sending, translating and the live line alike, so that words can't leave by any of the
  // three unnoticed.
  const asked = async () =>
    (await cloud.requests()).filter(({ path }) => /^\/v1\/(?:dictate|translate|live)/.test(path));
  const askedBefore = await asked();
  await sayWord();
  await whenStatus('done');
  // An engine that was on and says nothing now is no reason, either.
  host.answers.set('localTranscription.status', () => Promise.reject(new Error('No answer')));
  await sayWord();
  await whenStatus('error');
  // The first text keeps its "um" and its English, although Spanish was asked for. The second take
  // failed and is still open, hence undefined and not null.
  expect(texts).toEqual([answers['localTranscription.run'].text, undefined]);
  expect(await asked()).toEqual(askedBefore);

  // The engine is reported as off and the status fetched again before the old answers return, so
  // that the store doesn't hold on to this test's engine.
  host.answers.set('localTranscription.status', { ...engine, enabled: false });
  await refreshLocalTranscriptionStatus();
  useSettingsStore.setState({ dictationOutputLanguage: null });
  for (const member of Object.keys(answers) as (keyof typeof answers)[]) {
    host.answers.set(member, before.get(member));
  }
});

test('a browser alone keeps what was said in its window, and asks before it closes that', async () => {
  window.quenvarlis = undefined;
  // Runs also when the test fails; the tests after this one need the host.
  onTestFinished(() => void (window.quenvarlis = host.bridge));
  useNotificationsStore.getState().clear();
  await cloud.order({ call: '/v1/dictate', status: 400, body: { detail: 'No' } });
  await sayWord();
  await whenStatus('error');
  expect(dictation().error).toMatch(/kept in this window until it has become text/);
  expect(isAnythingOnlyHere()).toBe(true);
  const unread = () =>
    useNotificationsStore.getState().items.filter((item) => !item.read && !isActivityNotification(item));
  // The notice and the dictation's own error are the same sentence, told once.
  expect(unread().map(({ message }) => message)).toEqual([dictation().error]);
  await dictation().retryFailed();
  // Once the text is there, nothing holds the window open and the notice has gone from the unread.
  expect([isAnythingOnlyHere(), unread()]).toEqual([false, []]);
  expect(texts).toEqual([spoken]);
});

test('what somebody dictated until the app was closed is kept, and can still become text', async () => {
  await begin();
  await microphones.hearWords(1);
  // Taken while the dictation runs, so that the record planted below has the same id and the kept
  // recording can be found by it.
  const { id, type, title, stageLabelKey, createdAt } = useProcessesStore.getState().localProcesses[0] ?? {};
  const { id: documentId } = await documentsBackend.create({ title: 'Garden', content: '' });
  // Deleted at once, so that the record points to a note that no longer exists.
  await documentsBackend.delete(documentId);
  await dictation().reset();
  // As the next window finds it.
  const updatedAt = new Date().toISOString();
  // The sentinel marks a process that was cut off by the end of the app, as opposed to one that
  // the person canceled.
  const closed = { status: 'canceled', error: PROCESS_INTERRUPTED_SENTINEL, createdAt, updatedAt };
  useProcessesStore.getState().upsertExternal({ id, type, title, stageLabelKey, documentId, ...closed } as never);
  for (const email of ['ben@example.org', 'ana@example.org']) await cloud.signIn(email);
  const kept = () => useProcessesStore.getState().localProcesses.find((process) => process.id === id);
  await vi.waitFor(() =>
    expect(processErrorText(kept()?.error ?? null, translateNow)).toMatch(/What you said is kept/),
  );
  await useProcessesStore
    .getState()
    .processActions.get(id ?? '')
    ?.retry?.();
  // The retry hands the work over to a transcription job, and the interrupted entry disappears.
  expect(kept()).toBeUndefined();
  // In a note of its own, because the one of then is gone.
  const { documentId: newId } = useTranscriptionStore.getState().jobs.at(-1) ?? {};
  expect((await documentsBackend.get(newId ?? '')).content).toMatch(SPOKEN);
});

test('when the app was about to quit and stays, what was dictated until then becomes text', async () => {
  await begin();
  const statuses = new Set<string | undefined>();
  // Gathers each status the latest process passes through, since a short "canceled" in between
  // would not show at the end.
  const stop = useProcessesStore.subscribe(({ localProcesses: [latest] }) => void statuses.add(latest?.status));
  await seconds(1.2);
  await runDocumentsFlushHooks({ exporting: true });
  // Undefined, not null: the flush has stopped the speaking, but the take still owes its text.
  expect(texts[0]).toBeUndefined();
  // Tells the store that saving is over and the app is still there. Only then does the text come.
  tellDocumentsSaveSettled();
  await vi.waitFor(() => expect(texts[0]).toMatch(SPOKEN), { timeout: 5000 });
  expect(dictation()).toMatchObject({ status: 'done', text: texts[0] });
  stop();
  // To the person it was one piece of work that ran and was completed.
  expect([...statuses]).toEqual(['running', 'completed']);
});

test('an app that quits, and one in which somebody else signs in, leave the recording to its owner', async () => {
  const kept = async () => (await listRecoveryRecordings()).map(({ name }) => name);
  // Recordings of earlier tests are still on the disk, so the new ones are told apart by name.
  const before = new Set(await kept());
  await begin();
  await microphones.hearWords(1);
  // Unlike in the test before, nobody says afterwards that the app stays, so this take ends
  // without a text.
  await runDocumentsFlushHooks({ exporting: true });
  expect(dictation().status).toBe('done');

  // The answer is held for 0.4 seconds, so that the change of account comes first. The 0.6 seconds
  // after it give a late answer time to arrive, and it must not show up for the other person.
  await cloud.order({ call: '/v1/dictate', delayMs: 400 });
  await sayWord();
  await cloud.signIn('ben@example.org');
  await seconds(0.6);
  expect(dictation()).toMatchObject({ status: 'idle', text: '' });
  expect(texts).toEqual([null, null]);
  await cloud.signIn('ana@example.org');
  const recordings = (await listRecoveryRecordings()).filter(({ name }) => !before.has(name));
  expect(recordings.length).toBeGreaterThanOrEqual(2);
  const { createRecordingJob } = useTranscriptionStore.getState();
  const options = { diarization: false };
  await Promise.all(recordings.map((recording) => createRecordingJob({ recording }, 'A dictation', options)));
  // The new jobs stand at the end of the list, one for each recording.
  const jobs = useTranscriptionStore.getState().jobs.slice(-recordings.length);
  for (const { documentId } of jobs) {
    expect((await documentsBackend.get(documentId ?? '')).content).toMatch(SPOKEN);
  }

  // A dictation that is paused when the account changes must end as well, and not wait for its
  // owner to come back.
  await begin();
  shell.setPower({ locked: true });
  for (const email of ['ben@example.org', 'ana@example.org']) await cloud.signIn(email);
  shell.setPower({ locked: false });
  expect(useProcessesStore.getState().localProcesses[0]).toMatchObject({ type: 'dictation', status: 'canceled' });
});
