/*
 * Checks how loudness is measured, how a stream is cut into blocks and how the voice model judges
 * sounds, each with input whose right answer is known beforehand. The pretended microphones are
 * set up once and shared by the tests, so each stream adds its own, and the last in the list is
 * the one being heard.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { floatToPcm16 } from '@host-shared/pcm-wave';
import { createEar } from '@dev/sound/numbers';
import numbersUrl from '@dev/sound/numbers.wav?url';
import { type PretendedMicrophones, type PretendedSound, pretendMicrophones } from '@dev/testing/recording/microphones';
import { createLevelWindow, createMicLevelReader, levelFromRms, smoothLevel, watchMicLevel } from './mic-level';
import { createPcmCapture, resampleByAveraging } from './pcm-capture';
import { VOICE_FRAME, VOICE_MODEL_RATE, runSileroVad } from './speech/voice-model';

let microphones: PretendedMicrophones;
beforeAll(async () => {
  // Sound runs only on a page that somebody has touched.
  await userEvent.click(document.body);
  microphones = pretendMicrophones();
});
afterAll(() => microphones.remove());

async function listenTo(sound: PretendedSound): Promise<MediaStream> {
  const { id } = microphones.add('Desk', sound);
  return navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: id } } });
}

test('a tone of −36 dBFS fills half of the meter, and silence none', async () => {
  const stream = await listenTo({ decibels: -36 });
  const reader = createMicLevelReader(stream);
  await vi.waitFor(() => expect(levelFromRms(reader?.read() ?? 0)).toBeCloseTo(0.5, 2));
  reader?.close();

  const levels: number[] = [];
  const stop = watchMicLevel(stream, (level) => void levels.push(level));
  await vi.waitFor(() => expect(levels.at(-1)).toBeCloseTo(0.5, 2));
  microphones.all().at(-1)?.setSilent(true);
  await vi.waitFor(() => expect(levels.at(-1)).toBe(0));
  // Nobody is called in silence.
  const { length } = levels;
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(levels).toHaveLength(length);
  microphones.all().at(-1)?.setSilent(false);
  await vi.waitFor(() => expect(levels.at(-1)).toBeGreaterThan(0.4));
  stop();
  // Stopping reports a last 0 at once, so no meter stays at the level it showed.
  expect(levels.at(-1)).toBe(0);

  // After plain silence these are −60, −12 and 0 dBFS. The −36 from above lies halfway between −60
  // and −12, hence its 0.5.
  expect([0, 10 ** -3, 10 ** -0.6, 1].map(levelFromRms)).toEqual([0, 0, 1, 1]);
  // In 16 ms a rise covers 0.41 of the way, a fall only 0.1. A rest of 0.021 would come to about
  // 0.019 and is set to 0 instead.
  expect([smoothLevel(0, 1, 16), smoothLevel(1, 0, 16), smoothLevel(0.021, 0, 16)]).toEqual([
    expect.closeTo(0.41, 2),
    expect.closeTo(0.9, 2),
    0,
  ]);
  const trail = createLevelWindow();
  // Each level is its time plus one, so an answer tells which entry it came from, and 0 means
  // none. At 600 the entry of 500 still counts; at 400 there is none, although one was pushed at
  // 0.
  for (const time of [0, 500, 1300]) trail.push(time, time + 1);
  expect([trail.at(400), trail.at(600), trail.at(2000)]).toEqual([0, 501, 1301]);
});

test('the samples of a stream come in blocks, with and without a thread of their own', async () => {
  const stream = await listenTo({ speech: true });
  const { addModule } = AudioWorklet.prototype;
  for (const isBroken of [false, true]) {
    if (isBroken) AudioWorklet.prototype.addModule = async () => Promise.reject(new Error('No worklets here'));
    const capture = createPcmCapture();
    const ear = createEar(16_000);
    const heard: string[] = [];
    const lengths = new Set<number>();
    capture.start({
      stream,
      channels: 2,
      targetSampleRate: 16_000,
      onChannels: ([left = new Float32Array(), right]) => {
        // A missing right channel would put 0 into the set and fail the check for 1024 below.
        lengths.add(left.length).add(right?.length ?? 0);
        heard.push(...ear(left).map(({ word }) => word));
      },
    });
    await vi.waitFor(() => expect(heard.length).toBeGreaterThan(0));
    expect([...lengths]).toEqual([1024]);
    capture.stop();
    const { length } = heard;
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(heard).toHaveLength(length);
  }
  AudioWorklet.prototype.addModule = addModule;

  expect(() => createPcmCapture().start({ stream: new MediaStream(), targetSampleRate: 16_000 })).toThrow();
  // Little-endian: −1 becomes 0x8000, and 2 is held at the highest value, 0x7fff.
  expect([...new Uint8Array(floatToPcm16(Float32Array.of(-1, 0, 2)))]).toEqual([0, 0x80, 0, 0, 0xff, 0x7f]);
  // Three samples make one: (1+2+3)/3 = 2 and (4+5+6)/3 = 5. The 7 fills no group and is dropped.
  expect([...resampleByAveraging(Float32Array.of(1, 2, 3, 4, 5, 6, 7), 48_000, 16_000)]).toEqual([2, 5]);
  expect([...resampleByAveraging(Float32Array.of(1, 2), 8000, 16_000)]).toEqual([1, 1, 2, 2]);
});

// Its program of 15 MB takes its time on a busy machine.
test('speech, a tone and silence are told apart, also after a first try that failed', { timeout: 90_000 }, async () => {
  vi.stubGlobal('Worker', undefined);
  // Without workers the first run has to fail, and the runs below show that the failure isn't
  // kept.
  await expect(runSileroVad(new Float32Array())).rejects.toThrow();
  vi.unstubAllGlobals();

  const file = await (await fetch(numbersUrl)).arrayBuffer();
  const numbers = (await new OfflineAudioContext(1, 1, VOICE_MODEL_RATE).decodeAudioData(file)).getChannelData(0);
  const speech = numbers.slice(0, 2 * VOICE_MODEL_RATE);
  const tone = speech.map((_, at) => Math.sin((at * 440 * 2 * Math.PI) / VOICE_MODEL_RATE) / 4);
  // The fourth is one sample short of a frame and must give no answers. The fifth repeats the
  // first, so an equal result shows that runs started together don't disturb each other.
  const sounds = [speech, tone, new Float32Array(speech.length), speech.slice(1, VOICE_FRAME), speech];
  const [spoken = [], sung = [], quiet = [], short, again] = await Promise.all(sounds.map(runSileroVad));
  const shareOfVoice = (frames: readonly number[]) => frames.filter((voice) => voice > 0.5).length / frames.length;
  expect(spoken).toHaveLength(Math.floor(speech.length / VOICE_FRAME));
  expect([shareOfVoice(spoken) > 0.3, shareOfVoice(sung), shareOfVoice(quiet), short]).toEqual([true, 0, 0, []]);
  expect(again).toEqual(spoken);
});
