/*
 * Sends recordings of spoken number words through whole app windows and compares the text in the
 * notes with the words that were spoken, so that a lost, doubled or misplaced piece shows. On the
 * way windows are killed, calls are made to fail, accounts change, and two windows resume the same
 * job. A job is followed from one window to the next by its id or its file name, as both outlast
 * the window. The last three tests share one window and must run in their order.
 */
import fc from 'fast-check';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Fault } from '@dev/cloud/faults';
import { NUMBER_WORDS } from '@dev/sound/numbers';
import spoken from '@dev/sound/numbers.wav?url';
import { wavOf } from '@dev/sound/wav';
import {
  type AppWindow,
  isJobDone,
  jobInBrief,
  jobsIn,
  openApp,
  orderFault,
  spokenWordsIn,
  startTranscriptionServices,
  transcribeCalls,
  whenJob,
} from '@dev/testing/recording/transcription-app';
import { walkedSeeds } from '@dev/walk/settings';
import type { TranscriptionJob } from './job';

startTranscriptionServices();

let round: Int16Array;
// Skips the 44 bytes of the WAV header, which leaves the bare samples. `recording` copies them, so
// it can be called only once this has run, inside a test.
beforeAll(async () => {
  round = new Int16Array((await (await fetch(spoken)).arrayBuffer()).slice(44));
});

const RATE = 16_000;
const ROUND_SECONDS = 16;

/** All number words in order, so many times. */
function recording(name: string, rounds: number): File {
  // 12 rounds make 12 × 16 × 16,000 = 3,072,000 samples, or 192 seconds. If the spoken words take
  // less than their 16 seconds, silence fills the rest, as the array starts out as zeros; if they
  // took more, the last `set` would throw.
  const samples = new Int16Array(rounds * ROUND_SECONDS * RATE);
  for (let at = 0; at < samples.length; at += ROUND_SECONDS * RATE) samples.set(round, at);
  return new File([wavOf([samples], RATE)], name, { type: 'audio/wav' });
}

const wordsOf = (rounds: number) =>
  Array.from({ length: rounds }, () => NUMBER_WORDS)
    .flat()
    .join(' ');

const LONG = { timeout: 60_000 };

const FAULTS: readonly Omit<Fault, 'call'>[] = [
  { cutAfterBytes: 0 },
  { cutAfterBytes: 20 },
  { status: 503 },
  { doubled: true },
  { doubled: true, cutAfterBytes: 0 },
];

const ROUNDS = 12;

/**
 * Kill and fault stand twice in the list, so each comes up about twice as often as refuse.
 * `choice` picks the fault, or for refuse the number of refusals, from 1 to 5; a kill ignores it.
 */
const step = fc.record({
  /** How many times the job changes before. */
  changes: fc.nat(8),
  act: fc.constantFrom('kill', 'kill', 'fault', 'fault', 'refuse' as const),
  choice: fc.nat(FAULTS.length - 1),
});

test.each(walkedSeeds(1))(
  'whatever breaks on the way, the note has each word once and in order (seed %i)',
  async (seed) => {
    // The seed fixes the six steps and also the source, odd for a file and even for a link, so a
    // failure can be repeated with the seed that its message names.
    const steps = fc.sample(step, { numRuns: 6, seed });
    const told = JSON.stringify(steps);
    // A new account for each run starts without stored jobs; the wait below expects to find
    // exactly one.
    const email = `${crypto.randomUUID()}@example.org`;
    let window = await openApp(email);
    // Two parts for the way up, and four pieces for the server.
    const source =
      seed % 2 === 1
        ? ({ kind: 'file', file: recording('Interview "1" / 🎙.wav', ROUNDS) } as const)
        : ({ kind: 'link', url: 'https://talks.example/long' } as const);
    const { noteId } = await window.app.startNotesCapture({ ...source, diarization: false });
    // From now on it outlives the window.
    const kept = source.kind === 'file' ? { localSource: {} } : { originalUrl: source.url };
    await vi.waitFor(() => expect(window.app.storedJobs()).toMatchObject([kept]), LONG);
    const id = jobsIn(window)[0]?.id ?? '';

    for (const { changes, act, choice } of steps) {
      await afterChanges(window, changes);
      if (act === 'kill') {
        // The new window has to replace the old one in `window`, since the later steps and the
        // final checks act on whichever is open. It signs in with the same account and so finds
        // the stored job.
        window.kill();
        window = await openApp(email);
      }
      if (act === 'fault') await orderFault({ call: '*', times: 2, ...FAULTS[choice] });
      if (act === 'refuse') refuseLog(window, choice + 1);
    }
    // The breaks may leave the job at rest until somebody acts. One resume by hand is allowed for
    // that, and after it the job must finish.
    const end = await whenJob(window, id, (job) => isJobDone(job) || waitsForPerson(job));
    if (!isJobDone(end)) await window.app.useTranscriptionStore.getState().resumeJob(id);
    await whenJob(window, id, isJobDone);
    // The last fault may meet this call.
    const { content } = await vi.waitFor(() => window.app.documentsBackend.get(noteId), LONG);
    expect(spokenWordsIn(content), `seed ${seed}: ${told}`).toBe(wordsOf(ROUNDS));
    window.kill();
  },
  240_000,
);

/**
 * A failure with `connectionLostAt` doesn't count, nor does a pause without `pausedSince`, such as
 * one that a restart marks with `resumeAfterRestart`. Those are expected to go on by themselves,
 * and resuming them by hand would hide it if they didn't.
 */
function waitsForPerson({ status, connectionLostAt, pausedSince }: TranscriptionJob): boolean {
  return (status === 'failed' && !connectionLostAt) || (status === 'paused' && pausedSince !== undefined);
}

/** Or after a while in which nothing happens. */
async function afterChanges({ app }: AppWindow, count: number): Promise<void> {
  // Any change of the store counts, not just one of the job: with 3, the third ends the wait. With
  // 0, the timer ends it almost at once. The timer isn't cleared, so `end` can run twice; the
  // second run changes nothing, because the promise has settled and the listener is gone.
  let left = count;
  await new Promise<void>((resolve) => {
    const end = () => {
      unfollow();
      resolve();
    };
    const unfollow = app.useTranscriptionStore.subscribe(() => {
      left -= 1;
      if (left <= 0) end();
    });
    setTimeout(end, count === 0 ? 0 : 1_000);
  });
}

function refuseLog({ app: { host } }: AppWindow, times: number): void {
  const save = host.answers.get('transcriptionCheckpointSave') as (...input: unknown[]) => unknown;
  // With 2, `left` falls to 1 and then 0, and both calls are refused; at -1 the earlier answer is
  // given again. Infinity never runs out. A second `refuseLog` wraps the first, so refusals that
  // are still due come after the new ones.
  let left = times;
  host.answers.set('transcriptionCheckpointSave', (...input: unknown[]) => {
    left -= 1;
    return left < 0 ? save(...input) : { ok: false };
  });
}

test('the engine of this computer goes on where it was, and nothing leaves the computer', async () => {
  // The count may include calls from earlier tests, so only a difference from it would show that
  // something left the computer.
  const before = (await transcribeCalls()).length;
  const first = await openApp('local@example.org', { hasEngine: true });
  const { answers } = first.app.host;
  const run = answers.get('localTranscription.run') as (request: unknown) => unknown;
  // The fourth piece never ends.
  const runs = vi.fn((request: unknown) => (runs.mock.calls.length < 4 ? run(request) : new Promise(() => {})));
  answers.set('localTranscription.run', runs);
  const name = 'Diary.wav';
  const options = { language: 'en', diarization: false };
  const { noteId } = await first.app.startNotesCapture({ kind: 'file', file: recording(name, 9), ...options });
  await vi.waitFor(() => expect(runs).toHaveBeenCalledTimes(4), LONG);
  first.kill();

  const second = await openApp('local@example.org', { hasEngine: true });
  await whenJob(second, name, isJobDone);
  // Three pieces were done and the fourth was broken off, so the fourth and a fifth remain.
  // Beginning anew would show five runs here.
  expect(second.app.host.calls.filter(({ member }) => member === 'localTranscription.run')).toHaveLength(2);
  expect(spokenWordsIn((await second.app.documentsBackend.get(noteId)).content)).toBe(wordsOf(9));
  expect(await transcribeCalls()).toHaveLength(before);
  second.kill();
}, 120_000);

test('what is for this computer alone stays there: no speakers, and the language of the app', async () => {
  const before = (await transcribeCalls()).length;
  const { app, kill } = await openApp('alone@example.org', { hasEngine: true });
  const { createJob } = app.useTranscriptionStore.getState();
  // Each call is awaited, so the three jobs run one after another. A job that fails doesn't make
  // its call reject; the reason stands in the job.
  await createJob(recording('Talk.wav', 1), { diarization: true });
  await createJob(recording('Foreign.wav', 1), { language: 'fr', diarization: false });
  await createJob(recording('Diary.wav', 1), { language: 'auto', diarization: false });
  const jobs = app.useTranscriptionStore.getState().jobs.map(jobInBrief);
  expect(jobs).toEqual([
    expect.stringMatching(/^Talk.wav,failed,.*Only the cloud can tell speakers apart/),
    expect.stringMatching(/^Foreign.wav,failed,.*You chose not to send recordings/),
    'Diary.wav,completed,completed,',
  ]);
  // One message for each that failed.
  const told = app.useNotificationsStore.getState().items.filter(({ context }) => context?.startsWith('transcr'));
  expect(told).toHaveLength(2);
  const [{ id } = { id: '' }] = await app.documentsBackend.list();
  expect(spokenWordsIn((await app.documentsBackend.get(id)).content)).toBe(wordsOf(1));
  expect(await transcribeCalls()).toHaveLength(before);
  kill();
}, 60_000);

test('files that were chosen together all become text, though their window closes while the first is heard', async () => {
  const email = 'many@example.org';
  const first = await openApp(email);
  const { id } = await first.app.documentsBackend.create({ title: 'Talks', content: 'Mine' });
  const options = { diarization: false, destination: { kind: 'note', id } } as const;
  // The lengths differ so that each file can be recognized in the note, whatever the order in
  // which the sections arrive.
  const files = [3, 1, 2].map((rounds) => recording(`${rounds}.wav`, rounds));
  // However busy this machine is, neither the first file nor the link is heard to its end before.
  await orderFault({ call: '/v1/transcribe/jobs', times: 2, delayMs: 15_000 });
  void first.app.useTranscriptionStore.getState().createJobs([
    ...files.map((file) => [file, options] as const),
    // Goes on beside them.
    ['https://talks.example/long', options],
  ]);
  // The window may close only when all four jobs are stored with the host's copy of their sound,
  // the link's included. A file known to the page alone would be lost with it.
  await vi.waitFor(() => expect(first.app.storedJobs()).toMatchObject(Array(4).fill({ localSource: {} })), LONG);
  expect(jobsIn(first).map(({ status }) => status)).toEqual(['processing', 'pending', 'pending', 'processing']);
  first.kill();

  const second = await openApp(email);
  await vi.waitFor(() => expect(jobsIn(second).every(isJobDone)).toBe(true), LONG);
  const { content } = await second.app.documentsBackend.get(id);
  // Whatever stands before the first section is the note's own text, hence `slice(1)`. More rounds
  // make a longer string, so sorting by length gives 1, 2, 3 and 12 rounds.
  const sections = content.split('<section').slice(1).map(spokenWordsIn);
  expect(sections.toSorted((one, other) => one.length - other.length)).toEqual([1, 2, 3, ROUNDS].map(wordsOf));
  second.kill();
}, 180_000);

test('a recording becomes text though the page stands still while it is handed over', async () => {
  const { app, kill } = await openApp('still@example.org');
  const going = app.useTranscriptionStore.getState().createJob(recording('Still.wav', 1), { diarization: false });
  // By then its lock is asked for.
  for (let turns = 0; turns < 10; turns += 1) await Promise.resolve();
  // A loop that never yields keeps the timers, events and promises of this page from running for
  // 1.3 seconds. Awaiting a timer instead would let the handover go on meanwhile.
  const until = performance.now() + 1300;
  while (performance.now() < until);
  await going;
  const [{ id } = { id: '' }] = await app.documentsBackend.list();
  expect(spokenWordsIn((await app.documentsBackend.get(id)).content)).toBe(wordsOf(1));
  kill();
}, 60_000);

/** For the last tests: it takes a while to open one. */
let here: AppWindow;

test('one recording gives way to the next, and waits in every window; another person sees nothing of either', async () => {
  here = await openApp('ana@example.org');
  const { createJob } = here.app.useTranscriptionStore.getState();
  const first = createJob(recording('A.wav', 4), { diarization: true });
  await whenJob(here, 'A.wav', ({ checkpoint }) => checkpoint !== undefined);
  const second = createJob(recording('B.wav', 2), { diarization: false });
  // This settles although the job is only paused: giving way ends the run, not the job.
  await first;
  expect(jobsIn(here).map(jobInBrief)[0]).toBe('A.wav,paused,paused,');
  await second;

  const there = await openApp('ana@example.org');
  await whenJob(there, 'B.wav', isJobDone);
  const { id } = await whenJob(there, 'A.wav', ({ status }) => status === 'paused');
  // Not awaited yet, so that the other window can resume the same job while this call is under
  // way. If both delivered it, the checks below would find too many words, turns or notes.
  const going = there.app.useTranscriptionStore.getState().resumeJob(id);
  // Pressed in both windows.
  await Promise.all([going, here.app.useTranscriptionStore.getState().resumeJob(id)]);
  const { documentId, localSource } = await whenJob(here, 'A.wav', isJobDone);
  // Either window may have done the work, so the release of the host's copy is looked for among
  // the calls of both.
  const hosts = [here, there].flatMap(({ app }) => app.host.calls);
  const freed = hosts.filter(({ member }) => member === 'media.completeSourceJob').map(({ input }) => input[0]);
  expect(freed).toContainEqual(expect.objectContaining({ id: localSource?.id }));
  const { content } = await here.app.documentsBackend.get(documentId ?? '');
  expect(spokenWordsIn(content)).toBe(wordsOf(4));
  // Four rounds at two turns each make 8.
  expect(content.match(/qv-turn/g)).toHaveLength(8);
  expect((await here.app.documentsBackend.list()).length).toBe(2);
  there.kill();

  const running = createJob(recording('C.wav', 4), { diarization: false });
  // The account is to change in the middle of the upload, but not before the host has its copy,
  // from which the job can go on after the return.
  await whenJob(here, 'C.wav', ({ stage, localSource }) => stage === 'uploading' && localSource !== undefined);
  await here.app.signIn('ben@example.org');
  // The run has to settle when its account is left, and neither its job nor a message about it may
  // reach the next person.
  await running;
  expect(jobsIn(here)).toEqual([]);
  expect(
    here.app.useNotificationsStore.getState().items.filter(({ context }) => context?.startsWith('transcr')),
  ).toEqual([]);
  // Nobody calls resume here: signing in again has to be enough for the job to go on.
  await here.app.signIn('ana@example.org');
  await whenJob(here, 'C.wav', isJobDone);
}, 120_000);

test('what can’t be heard says so, and leaves no text', async () => {
  await here.app.signIn('ben@example.org');
  const { createJob } = here.app.useTranscriptionStore.getState();
  const pulledOut = recording('Stick.wav', 1);
  // Acts like a drive that was pulled out: the file still has its name and size, but reading it
  // throws.
  pulledOut.slice = () => {
    throw new DOMException('gone', 'NotReadableError');
  };
  const cases: readonly (readonly [file: File, status: string, error: RegExp])[] = [
    [new File([], 'Empty.wav'), 'failed', /empty/],
    [new File(['%PDF-1.7'], 'talk.mp3'), 'failed', /could not be read/],
    [pulledOut, 'failed', /could not be read/],
    [new File([wavOf([new Int16Array(3 * RATE)], RATE)], 'Silence.wav'), 'completed', /Nobody speaks.*NO_SPEECH/],
  ];
  for (const [file, status, error] of cases) {
    await createJob(file, { diarization: false });
    // Three seconds of silence end as completed, unlike the files that can't be read, yet the job
    // still carries an error text that says why there are no words.
    expect(jobsIn(here).at(-1)).toMatchObject({ filename: file.name, status, error: expect.stringMatching(error) });
  }
  expect(await here.app.documentsBackend.list()).toEqual([]);
}, 60_000);

test('a note in the trash gets its text once it is back, and nobody listens again; a log that is refused stops nothing', async () => {
  await here.app.signIn('cid@example.org');
  // No save succeeds from here on, so the job and its text live only in this window's store, and
  // the resume below has to work from there.
  refuseLog(here, Infinity);
  const { documentsBackend: notes, useTranscriptionStore, useNotificationsStore } = here.app;
  const { createJob, resumeJob } = useTranscriptionStore.getState();
  const { id } = await notes.create({ title: 'Plans', content: 'Mine' });
  await notes.archive(id);
  await createJob(recording('Late.wav', 1), { diarization: false, destination: { kind: 'note', id } });
  expect(jobsIn(here).map(jobInBrief)).toEqual([expect.stringMatching(/^Late.wav,failed,failed,.*in the trash/)]);

  // The whole list is compared afterwards, not just its length. The text was heard before the
  // delivery failed, so resuming may only deliver it.
  const calls = await transcribeCalls();
  await notes.restore(id);
  await resumeJob(jobsIn(here)[0]?.id ?? '');
  // The person's own text stays first and the section follows after a blank line. `[^]` matches
  // line breaks too, which a dot wouldn't.
  expect((await notes.get(id)).content).toMatch(/^Mine\n\n<section [^]*\bzero one\b/);
  expect(await transcribeCalls()).toEqual(calls);
  // However many saves were refused, the person is told just once.
  const told = useNotificationsStore.getState().items.filter(({ context }) => context === 'transcription.persistJobs');
  expect(told.map(({ message }) => message)).toEqual([expect.stringMatching(/can’t be saved/)]);
}, 60_000);
