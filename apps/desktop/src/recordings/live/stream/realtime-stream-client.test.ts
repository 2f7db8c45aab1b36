/*
 * Plays spoken words to a realtime client over a simulated service and compares what was said with
 * what was written. Each test starts a run with `dictate`, feeds it sound, and orders faults of
 * the line, the network or the token in between. Final texts are traced back to the second in
 * which their words were said, and a meeting's gaps are collected beside them. At the end a word
 * must stand in the text or fall into a gap. The last test does this with random steps.
 */
import fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { backendCaller } from '@dev/testing/backend-caller';
import { type FedSound, feedSound } from '@dev/testing/recording/fed-sound';
import { walkedSeeds, walkedSteps } from '@dev/walk/settings';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { RealtimeStreamClient, type RealtimeStreamEvent } from './realtime-stream-client';

// vi.mock is hoisted above the imports, so the factory loads its helper itself. The real module is
// spread first: what `fedCapture` doesn't replace stays as it is.
vi.mock('@/recordings/audio/pcm-capture', async (original) => {
  return { ...(await original<object>()), ...(await import('@dev/testing/recording/fed-sound')).fedCapture };
});
// Nothing of the real module is kept here, so the replacement must also bring the
// `VOICE_MODEL_RATE` that the client imports.
vi.mock(
  '@/recordings/audio/speech/voice-model',
  async () => (await import('@dev/testing/recording/fed-sound')).loudnessModel,
);

const PATH = '/v1/live/realtime';

let sound: FedSound;
beforeEach(async () => {
  sound = await feedSound();
});

/**
 * A meeting differs from a dictation only by `onAudioGap`, which makes the client resilient.
 */
async function dictate({ isMeeting = false, query = 'mode=transcribe' } = {}) {
  const { cloud, address } = sound;
  const account = cloud.accounts.add('ana@example.org');
  const tokens = [await cloud.accounts.issueToken(account)];
  const events: RealtimeStreamEvent[] = [];
  const gaps: { from: number; to: number }[] = [];
  // The service names no times, but a word comes soon after it was said, and the next one like it sixteen seconds later.
  const written = new Map<number, string>();
  // A client counts its sound from zero, but the words of an earlier run in the same test are
  // still in `said`. This moves the new run's seconds behind them.
  const earlier = sound.said.size;
  // Goes back from the newest second, last word first. With 5000 ms captured and no earlier run,
  // the search starts at second 4. A second that is found twice means that a text came twice, and
  // fails.
  const write = (words: readonly string[]) => {
    let second = earlier + Math.floor(client.getAudioDiagnostics().capturedMs / 1000 - 0.2);
    for (const word of words.toReversed()) {
      while (second >= 0 && sound.said.get(second) !== word) second -= 1;
      expect(written.has(second)).toBe(false);
      written.set(second, word);
      second -= 1;
    }
  };
  const client = new RealtimeStreamClient({
    // Built anew for each line with the newest token, so pushing one to the list decides what the
    // next line is opened with.
    url: () => `${address(PATH)}?token=${tokens.at(-1)}&${query}`,
    onEvent(event) {
      events.push(event);
      if (event.type === 'transcript' && event.isFinal) write((event.sourceText ?? event.text).split(' '));
    },
    refreshToken: async () => tokens.push(await cloud.accounts.issueToken(account)),
    safeguards: true,
    ...(isMeeting && {
      // An open gap reaches to infinity until it is closed, so one that never closes covers all
      // that follows. Opened at 9000 and closed at 12000, it ends as one entry with both places.
      onAudioGap(kind, { audioMs }) {
        if (kind === 'open') gaps.push({ from: audioMs, to: Infinity });
        else gaps.push({ from: gaps.pop()?.from ?? 0, to: audioMs });
      },
    }),
  });
  // The client itself looks only at `active`, and captures nothing where that is false.
  client.start({ active: true } as MediaStream);
  return { account, tokens, client, events, gaps, written, types: () => events.map(({ type }) => type) };
}

/** Every word stands in the text once, or in a gap. */
function expectNothingLost({ written, gaps }: Awaited<ReturnType<typeof dictate>>): void {
  // A gap needs to touch the middle of a second, not cover it: for second 9 it must begin by 9700
  // ms and end no earlier than 9200 ms.
  const isTold = (second: number) =>
    gaps.some(({ from, to }) => from <= second * 1000 + 700 && to >= second * 1000 + 200);
  const missing = [...sound.said.keys()].filter((second) => !written.has(second) && !isTold(second));
  expect(missing).toEqual([]);
}

test('a dictation ends with its last word, whether or not the service can tell that it is done', async () => {
  for (const [isOld, result] of [
    [false, 'complete'],
    [true, 'drained'],
  ] as const) {
    if (isOld) sound.cloud.liveSound.order({ kind: 'growOld' });
    const run = await dictate({ query: 'mode=translate&output_mode=bilingual&target_language=es' });
    await sound.speak(5);
    const finish = run.client.finish();
    expect(run.client.finish()).toBe(finish);
    let ended: string | undefined;
    void finish.then((how) => (ended = how));
    await sound.until(() => ended);
    expect(ended).toBe(result);
    expect(run.events.at(-2)).toMatchObject({ isFinal: true, translatedText: expect.stringMatching(/^\[es\] \w+$/) });
    // Finishing sends what is still queued before the stop message, so all five seconds are
    // accepted.
    expect(run.client.getAudioDiagnostics()).toMatchObject({ capturedMs: 5000, socketAcceptedMs: 5000, queuedMs: 0 });
  }
});

test('a dictation that reaches nobody for ten seconds ends with an error, and loses no sound until then', async () => {
  sound.cloud.order({ call: PATH, silent: true });
  const run = await dictate();
  await sound.speak(9, { isSlow: true });
  // A dictation keeps all its waiting sound, where a meeting would shorten it to a pre-roll of two
  // seconds. Nine seconds still fit into the queue of ten, and the next two overflow it.
  expect(run.client.getAudioDiagnostics().queuedMs).toBe(9000);
  await sound.speak(2, { isSlow: true });
  expect(run.events).toMatchObject([{ type: 'error', code: 'REALTIME_AUDIO_BUFFER_FULL' }]);
  await expect(run.client.finish()).resolves.toBe('incomplete');
});

test('a meeting is told of every word that a broken line costs', async () => {
  const run = await dictate({ isMeeting: true });
  await sound.speak(9);
  sound.cloud.liveSound.order({ kind: 'cut' });
  await sound.speak(7);
  sound.setNetwork(false);
  await sound.speak(5);
  sound.setNetwork(true);
  await sound.speak(6);
  // Another device records for a while.
  const phone = backendCaller(sound.cloud, run.account);
  const lease = (await phone.mutation('captureLeases:acquire', {
    kind: 'meeting',
    sessionId: 'walk',
    deviceId: 'phone',
  })) as {
    readonly leaseId: string;
  };
  await sound.speak(5);
  await phone.mutation('captureLeases:release', lease);
  // The conflict paused the stream as `presence`. A voice lifts only a pause for silence, so this
  // one has to be resumed by a call.
  await run.client.resumeTransmission();
  await sound.speak(6);
  await run.client.finish();
  expectNothingLost(run);
  // Gaps that close where they opened cost no sound and aren't counted. Three interruptions leave
  // three.
  expect(run.gaps.filter(({ from, to }) => to > from)).toHaveLength(3);
  expect(run.events).toContainEqual(expect.objectContaining({ type: 'error', code: 'CAPTURE_CONFLICT' }));
});

test('a refused token is renewed once; then a meeting goes on without text, and a dictation ends', async () => {
  for (const isMeeting of [true, false]) {
    const run = await dictate({ isMeeting });
    await sound.speak(2);
    // The cut makes the client open a new line, which takes this token and is refused.
    run.tokens.push('no-token');
    sound.cloud.liveSound.order({ kind: 'cut' });
    await sound.speak(8);
    // The first token, the refused one and a single renewed one.
    expect(run.tokens).toHaveLength(3);
    expect(run.events).toContainEqual(
      expect.objectContaining({ type: 'error', code: 'AUTH_INVALID', transient: true }),
    );
    expect(run.events.at(-1)?.type).toBe('transcript');

    // The one renewal of this run is used up, so the same code is now fatal. It comes in small
    // letters, which the client raises before comparing.
    sound.cloud.liveSound.order({ kind: 'refuse', code: 'auth_invalid' });
    await sound.speak(3);
    expect(run.types().slice(-2)).toEqual(['error', 'close']);
    // Of 2 + 8 + 3 = 13 seconds the meeting captures more than 12.5, while the dictation stops
    // capturing at the refusal.
    expect(run.client.getAudioDiagnostics().capturedMs > 12_500).toBe(isMeeting);
    const told = JSON.stringify([sound.cloud.requests, useNotificationsStore.getState().items]);
    for (const token of run.tokens) expect(told).not.toContain(token);
    // A meeting that gave up its text is still capturing, and has to end before the next run
    // begins.
    run.client.stop();
  }
});

const EVENTS: Readonly<Record<string, (client: RealtimeStreamClient) => unknown>> = {
  cut: () => sound.cloud.liveSound.order({ kind: 'cut' }),
  hush: () => sound.cloud.liveSound.order({ kind: 'hush' }),
  leave: () => sound.setNetwork(false),
  return: () => sound.setNetwork(true),
  sleep: (client) => client.reconnectNow(true),
  pause: (client) => client.pauseTransmission(),
  resume: (client) => client.resumeTransmission(),
};

/**
 * Zero stands four times among six silences, so going straight on to the next step is the
 * likeliest.
 */
const anyStep = fc.record({
  seconds: fc.integer({ min: 1, max: 12 }),
  silence: fc.constantFrom(0, 0, 0, 0, 8, 70),
  event: fc.constantFrom(...Object.keys(EVENTS)),
});

test.each(walkedSeeds(1, 2))(
  'whatever happens to a meeting’s line, no word is lost in silence (seed %i)',
  async (seed) => {
    const run = await dictate({ isMeeting: true });
    // The seed fixes the steps, so a failing run can be repeated. All steps act on one client, and
    // each meets the state that the earlier ones left.
    for (const { seconds, silence, event } of fc.sample(anyStep, { numRuns: walkedSteps(8), seed })) {
      await sound.speak(seconds);
      // Not awaited: the sound goes on while a pause is still closing its line, and the next event
      // may come in between.
      void EVENTS[event]?.(run.client);
      await sound.speak(silence, { volume: 0 });
    }
    // A line that fell silent without breaking is found out by nobody.
    sound.setNetwork(false);
    await sound.speak(1);
    sound.setNetwork(true);
    // Lifts a pause that the steps may have left behind, and does nothing where there is none.
    void run.client.resumeTransmission();
    await sound.speak(6);
    let ended: string | undefined;
    void run.client.finish().then((how) => (ended = how));
    while (!ended) await sound.pass(100);
    expectNothingLost(run);
  },
);
