/*
 * Runs the live stream client against a fake cloud and fed sound, and compares the text that comes
 * back with what was said. `beforeEach` builds a fresh `sound`, which the helpers and tests share;
 * `stream` starts a client on it and collects its events and gaps. A test then speaks seconds of
 * sound, disturbs the line or pauses in between, and most often ends with `expectNothingLost`,
 * which stops the client before it compares. Places are seconds or milliseconds since the run
 * began, so the expected numbers are sums of the seconds spoken before.
 */
import fc from 'fast-check';
import { beforeEach, expect, test, vi } from 'vitest';
import { backendCaller } from '@dev/testing/backend-caller';
import { type FedSound, feedSound } from '@dev/testing/recording/fed-sound';
import { walkedSeeds, walkedSteps } from '@dev/walk/settings';
import { resetConnectionEpochs } from './connection-epochs';
import type { LiveStreamEvent, LiveTranscript } from './live-protocol';
import { LiveStreamClient } from './live-stream-client';

// `vi.mock` is hoisted above the imports, so the factory has to import its fake itself. Exports
// that `fedCapture` doesn't name stay the real ones.
vi.mock('@/recordings/audio/pcm-capture', async (original) => {
  return { ...(await original<object>()), ...(await import('@dev/testing/recording/fed-sound')).fedCapture };
});
vi.mock(
  '@/recordings/audio/speech/voice-model',
  async () => (await import('@dev/testing/recording/fed-sound')).loudnessModel,
);

const PATH = '/v1/live/stream';

let sound: FedSound;
beforeEach(async () => {
  // `start()` takes its timeline base from this module's state. What an earlier test left there
  // would shift the places of the words.
  resetConnectionEpochs();
  sound = await feedSound({ isSecondLate: true });
});

/**
 * In milliseconds since the run began. `to` is Infinity while the gap is open, so an open gap
 * covers whatever comes after it.
 */
interface Gap {
  readonly from: number;
  to: number;
}

async function stream({ channels = 1, leaseId = '' } = {}) {
  const { cloud, address } = sound;
  const account = cloud.accounts.byEmail('ana@example.org') ?? cloud.accounts.add('ana@example.org');
  const tokens = [await cloud.accounts.issueToken(account)];
  const events: LiveStreamEvent[] = [];
  const gaps: Gap[] = [];
  const client = new LiveStreamClient({
    // The client reads this for each new line, so a token pushed to `tokens` later goes with the
    // next line and leaves the present one alone.
    url: () => `${address(PATH)}?token=${tokens.at(-1)}&session_id=s&channels=${channels}&capture_lease_id=${leaseId}`,
    channels,
    onEvent: (event) => void events.push(event),
    // Whatever isn't an `open` sets the end of the last gap, even if that one had ended already. A
    // gap that closes where it opened stays in the list, and `gaps()` leaves it out.
    onAudioGap(kind, { audioMs }) {
      const last = gaps.at(-1);
      if (kind === 'open') gaps.push({ from: audioMs, to: Infinity });
      else if (last) last.to = audioMs;
    },
  });
  client.start({ active: true } as MediaStream);
  const finals = (channel: number) =>
    events.filter(
      (event): event is LiveTranscript =>
        event.type === 'transcript' && event.isFinal && (event.channel ?? 0) === channel,
    );
  return {
    account,
    tokens,
    client,
    events,
    /** Those that hold anything. */
    gaps: () => gaps.filter(({ from, to }) => to > from),
    channels,
    /** The words of the text, by the second in which they were heard. The last of a text begins 500 ms before its end. */
    written: (channel = 0) =>
      finals(channel).flatMap(({ text, startMs = 0, endMs = 0 }) => {
        // A text from 3200 to 5500 ms gives the seconds 3 and 5, for its first and second word. A
        // single word takes the start. This holds for two words at most: a third would fall to
        // second 0.
        const seconds = [startMs, endMs - 500].map((ms) => Math.floor(ms / 1000));
        return text.split(' ').map((word, index) => [seconds[index] ?? 0, word] as const);
      }),
  };
}

type Run = Awaited<ReturnType<typeof stream>>;

/** Ends the run. No word stands twice, each stands where it was heard, and what is missing was told as a gap. */
async function expectNothingLost({ client, channels, written, gaps }: Run): Promise<void> {
  // Has to come first: it closes a gap that is still open and waits for the last text. If the
  // server doesn't confirm the end, it rejects and the test fails.
  await client.requestStop();
  // A gap excuses a word only if it touches the stretch from 200 to 700 ms of that second. For
  // second 12 it must begin by 12 700 and end no earlier than 12 200.
  const isTold = (second: number) =>
    gaps().some(({ from, to }) => from <= second * 1000 + 700 && to >= second * 1000 + 200);
  for (let channel = 0; channel < channels; channel += 1) {
    // The second channel is expected to have the same words one second later: what was said at 5
    // stands at 6 there.
    const heard = new Map([...sound.said].map(([second, word]) => [second + channel, word]));
    const words = written(channel);
    // The map keeps one entry for a second, so two words in the same second make the lists differ.
    expect(words).toEqual([...new Map(words)]);
    for (const [second, word] of words) expect([channel, second, word]).toEqual([channel, second, heard.get(second)]);
    const missing = [...heard.keys()].filter((second) => !words.some(([own]) => own === second));
    // Only seconds that were captured whole count. With 41 500 ms captured, `end` is 40.5 and a
    // word at 41 may be missing.
    const end = client.capturedMs / 1000 - 1;
    expect(missing.filter((second) => second <= end && !isTold(second))).toEqual([]);
  }
}

test('a minute over a line that breaks twice arrives byte for byte, and each number stands once', async () => {
  const run = await stream();
  await sound.speak(20);
  sound.cloud.liveSound.order({ kind: 'cut' });
  await sound.speak(20);
  sound.cloud.liveSound.order({ kind: 'cut' });
  await sound.speak(20);
  await run.client.requestStop();
  expect(run.written()).toEqual([...sound.said]);
  expect(run.gaps()).toEqual([]);
  // Sixty seconds are 960 000 frames at 16 000 a second. That they stand in a single stream shows
  // that both new lines went on with the old one.
  expect(sound.cloud.liveSound.streams()).toMatchObject([{ frames: 960_000, sha256: sound.sha256() }]);
});

test('a server that forgets the stream costs no word that isn’t told as a gap, nor does a slow start', async () => {
  sound.cloud.order({ call: PATH, delayMs: 5000 });
  const run = await stream();
  await sound.speak(6, { isSlow: true });
  await sound.speak(6);
  expect(run.gaps()).toEqual([{ from: 0, to: expect.any(Number) }]);
  // Two seconds were kept.
  expect(run.gaps()[0]?.to).toBeLessThan(5000);
  // Before the cut, so that the next line already meets a server without the stream and has to
  // begin a new one.
  sound.cloud.liveSound.order({ kind: 'forget' });
  sound.cloud.liveSound.order({ kind: 'cut' });
  await sound.speak(10);
  await expectNothingLost(run);
  expect(run.gaps()).toHaveLength(2);
  expect(run.written().at(-1)?.[0]).toBeGreaterThan(19);
});

test('after three minutes without a line the text goes on, with one gap', async () => {
  const run = await stream();
  await sound.speak(10);
  sound.setNetwork(false);
  await sound.speak(180);
  sound.setNetwork(true);
  await sound.speak(20);
  await expectNothingLost(run);
  // A negative precision widens the tolerance: -3 allows 500 ms, -4 allows 5000. The network is
  // away from 10 to 190 s, yet the gap ends near 100, because the later sound was kept and sent
  // afterwards.
  expect(run.gaps()).toEqual([{ from: expect.closeTo(10_000, -3), to: expect.closeTo(100_000, -4) }]);
  expect(run.written().at(-1)?.[0]).toBeGreaterThan(207);
  expect(sound.cloud.liveSound.streams()).toHaveLength(1);
});

test('a server that stops reading gets a new line', async () => {
  const run = await stream();
  await sound.speak(4);
  sound.cloud.liveSound.order({ kind: 'stopReading' });
  // The system's own buffers take minutes of sound.
  while (!run.events.some((event) => event.type === 'reconnect_attempt')) await sound.rush(10);
  expect(run.events.findLast((event) => event.type === 'reconnect_attempt')).toMatchObject({ cause: 'app_stalled' });
  await sound.speak(10);
  await expectNothingLost(run);
  expect(run.written().at(-1)?.[0]).toBeGreaterThan(sound.said.size - 3);
});

test('in a long silence nothing is sent, and the first word after it is in the text', async () => {
  const run = await stream();
  await sound.speak(10);
  await sound.speak(61, { volume: 0 });
  await sound.until(() => run.events.some(({ type }) => type === 'text_paused'));
  // Taken only after the pause was told; before that the stream may still grow.
  const [before] = sound.cloud.liveSound.streams();
  await sound.speak(60, { volume: 0 });
  expect(sound.cloud.liveSound.streams()).toEqual([before]);
  await sound.speak(10);
  await expectNothingLost(run);
  expect(run.gaps()).toEqual([]);
  // 10 + 61 + 60 seconds went before, so the first word after the silence belongs to 131.
  expect(run.written().map(([second]) => second)).toContain(131);
});

test('the token stands in no address and no log, and a new one goes with the next line', async () => {
  const run = await stream();
  await sound.speak(1);
  run.tokens.push(await sound.cloud.accounts.issueToken(run.account));
  // The token pushed just before was issued before this jump, so the line after the cut is refused
  // with it. Only the one issued afterwards gets through.
  sound.cloud.moveClock(61 * 60_000);
  sound.cloud.liveSound.order({ kind: 'cut' });
  await sound.speak(3);
  expect(run.events).toContainEqual(expect.objectContaining({ type: 'error', code: 'AUTH_INVALID' }));
  run.tokens.push(await sound.cloud.accounts.issueToken(run.account));
  await sound.speak(5);
  expect(run.events.at(-1)?.type).toBe('transcript');
  const told = JSON.stringify([sound.cloud.requests, sound.host.calls, run.events]);
  for (const token of run.tokens) expect(told).not.toContain(token);
});

test('once another device records, not a byte more is sent, and the rest is told as a gap', async () => {
  const run = await stream();
  await sound.speak(10);
  const phone = backendCaller(sound.cloud, run.account);
  const fields = { kind: 'meeting', sessionId: 'walk', deviceId: 'phone' };
  const lease = (await phone.mutation('captureLeases:acquire', fields)) as { readonly leaseId: string };
  await sound.speak(1);
  expect(run.events.at(-1)).toMatchObject({ type: 'error', code: 'CAPTURE_CONFLICT' });
  const [before] = sound.cloud.liveSound.streams();
  await sound.speak(10);
  expect(sound.cloud.liveSound.streams()).toEqual([before]);
  await phone.mutation('captureLeases:release', lease);
  await run.client.resumeTransmission();
  await sound.speak(5);
  await expectNothingLost(run);
  // The resume comes at 10 + 1 + 10 = 21 s. The gap ends at 19 because the last two seconds were
  // kept during the pause.
  expect(run.gaps()).toEqual([{ from: expect.closeTo(10_000, -3), to: expect.closeTo(19_000, -3) }]);
});

test('a text that ends because nobody answers is told as a gap while people talk', async () => {
  const run = await stream();
  await sound.speak(10);
  await run.client.pauseTransmission('absent');
  await sound.speak(10);
  await run.client.resumeTransmission();
  await sound.speak(4);
  // Nobody is there, until somebody speaks after all.
  await sound.speak(125, { volume: 0 });
  // The 125 silent seconds exceed `RECENT_TEXT_MS`, so this pause opens no gap by itself. It also
  // replaces a pause for silence, which speech would end; now the next words open the second gap
  // instead.
  await run.client.pauseTransmission('absent');
  await sound.speak(20, { volume: 0 });
  expect(run.gaps()).toHaveLength(1);
  await sound.speak(10);
  await expectNothingLost(run);
  expect(run.gaps()).toHaveLength(2);
});

const EVENTS: Readonly<Record<string, (run: Run) => unknown>> = {
  cut: () => sound.cloud.liveSound.order({ kind: 'cut' }),
  forget: () => sound.cloud.liveSound.order({ kind: 'forget' }),
  hush: () => sound.cloud.liveSound.order({ kind: 'hush' }),
  handOver: () => sound.cloud.liveSound.order({ kind: 'handOver', retryAfterMs: 2500 }),
  unavailable: () => sound.cloud.liveSound.order({ kind: 'refuse', code: 'CAPTURE_UNAVAILABLE', retryAfterMs: 500 }),
  leave: () => sound.setNetwork(false),
  return: () => sound.setNetwork(true),
  sleep: ({ client }) => client.reconnectNow(true),
  pause: ({ client }) => client.pauseTransmission(),
  absent: ({ client }) => client.pauseTransmission('absent'),
  resume: ({ client }) => client.resumeTransmission(),
};

/**
 * Repeated entries are weights: four of six silences are 0, and `return` and `resume` have three
 * chances in fifteen each, so that a run doesn't stay offline or paused for most of its steps.
 */
const anyStep = fc.record({
  seconds: fc.integer({ min: 1, max: 12 }),
  silence: fc.constantFrom(0, 0, 0, 0, 8, 70),
  event: fc.constantFrom(...Object.keys(EVENTS), 'return', 'resume', 'return', 'resume'),
});

// All of these have found a fault once.
test.each(walkedSeeds(4, 332, 371))(
  'whatever happens to the line, no word is lost in silence (seed %i)',
  async (seed) => {
    // Odd seeds send two channels, even ones a single one.
    const run = await stream({ channels: 1 + (seed % 2) });
    for (const { seconds, silence, event } of fc.sample(anyStep, { numRuns: walkedSteps(12), seed })) {
      await sound.speak(seconds);
      // Not awaited, so a pause or resume may still be under way when the next sound and the next
      // event come.
      void EVENTS[event]?.(run);
      await sound.speak(silence, { volume: 0 });
    }
    // A line that fell silent without breaking is found out by nobody.
    sound.setNetwork(false);
    await sound.speak(1);
    sound.setNetwork(true);
    // Does nothing if the client isn't paused, so it fits whatever state the steps have left.
    await run.client.resumeTransmission();
    await sound.speak(15);
    await expectNothingLost(run);
    // Silences leave holes in `said`, so its size wouldn't give the last second. With words at 0
    // to 4 and 75 to 79 the size is 10, but the text has to reach 78.
    expect(run.written().at(-1)?.[0]).toBeGreaterThan(Math.max(...sound.said.keys()) - 2);
  },
);
