/*
 * Sends spoken numbers through the trimming and listens to what comes out, so that a lost or
 * doubled word shows as a wrong list. The sounds are mostly made with the same encoder that makes
 * the upload, and decoded again at 16 kHz for the ear.
 */
import { expect, test, vi } from 'vitest';
import { NUMBER_WORDS, createEar } from '@dev/sound/numbers';
import numbersUrl from '@dev/sound/numbers.wav?url';
import { webmNumbers } from '@dev/testing/recording/webm-recording';
import { encodeSpeechForUpload } from './encode-speech';
import { trimSilence } from './trim-silence';

const RATE = 16_000;
const ROUND = NUMBER_WORDS.join(' ');

const samplesOf = async (file: Blob) =>
  (await new OfflineAudioContext(1, 1, RATE).decodeAudioData(await file.arrayBuffer())).getChannelData(0);
const wordsIn = async (file: Blob | null) =>
  file
    ? createEar(RATE)(await samplesOf(file))
        .map(({ word }) => word)
        .join(' ')
    : '';

const tone = (seconds: number, volume: number) =>
  Float32Array.from({ length: seconds * RATE }, (_, at) => volume * Math.sin((2 * Math.PI * 440 * at) / RATE));
const recorded = async (...parts: readonly Float32Array[]) => (await encodeSpeechForUpload(() => parts)).blob;
const numbers = await samplesOf(await (await fetch(numbersUrl)).blob());

test('what is said goes on without its long pauses, also where the browser can’t encode it', async () => {
  const pause = new Float32Array(5 * RATE);
  // 8 s, a pause of 5 s and 8 s again make 21 s, of which about 16 may remain.
  const sound = await recorded(numbers.subarray(0, 8 * RATE), pause, numbers.subarray(8 * RATE));
  expect(sound.type).toBe('audio/ogg');
  const trimmed = await trimSilence(sound);
  expect(trimmed).toMatchObject({ verdict: 'speech', applied: true, originalSeconds: 21 });
  expect(trimmed.keptSeconds).toBeCloseTo(16, 0);
  expect((await samplesOf(trimmed.blob ?? sound)).length / RATE).toBeCloseTo(trimmed.keptSeconds, 1);
  expect(await wordsIn(trimmed.blob)).toBe(ROUND);

  vi.stubGlobal(
    'AudioEncoder',
    class {
      /**
       * The encoder is present but fails when asked, so the samples are read again and sent as
       * WAV, with the reason noted.
       */
      static isConfigSupported = async () => Promise.reject(new Error('no codec'));
    },
  );
  const plain = await trimSilence(sound);
  vi.unstubAllGlobals();
  expect([plain.blob?.type, plain.reason]).toEqual(['audio/wav', 'opus failed, sent wav: no codec']);
  expect(await wordsIn(plain.blob)).toBe(ROUND);
});

// The last voice is 40 dB quieter, so its peak lies under the floor of −35 dB. It still counts as
// a sound and not as silence, because the model hears speech in it. The tone has about −17 dBFS
// and is a sound by its loudness.
test.each([
  ['silence', [tone(2, 0)], { verdict: 'silent', levelDbfs: -99, blob: null }],
  ['a tone', [tone(2, 0.2)], { verdict: 'sound', blob: null }],
  ['a voice that nobody can hear', [numbers.map((sample) => sample / 100)], { verdict: 'sound', blob: null }],
])('%s is nothing to send', async (_, parts, expected) => {
  expect(await trimSilence(await recorded(...parts))).toMatchObject({ hadSpeech: false, keptSeconds: 0, ...expected });
});

test('a recording of many minutes is read piece by piece, and no word is lost between two', async () => {
  const sound = await webmNumbers({ seconds: 32, fill: 1_000_000 });
  const { decodeAudioData } = OfflineAudioContext.prototype;
  const decode = vi.spyOn(OfflineAudioContext.prototype, 'decodeAudioData').mockImplementation(decodeAudioData);
  const { blob, verdict, keptSeconds } = await trimSilence(sound);
  const sizes = decode.mock.calls.map(([bytes]) => bytes.byteLength);
  decode.mockRestore();
  expect(verdict).toBe('speech');
  expect(keptSeconds).toBeCloseTo(32, 0);
  // Read as a whole, the recording would be decoded once and then remembered. More than two calls
  // show that it was read in pieces.
  expect(sizes.length).toBeGreaterThan(2);
  expect(await wordsIn(blob)).toBe(`${ROUND} ${ROUND}`);
});

test('what can’t be read goes on as it is, and an end that was to be cut off isn’t sent by mistake', async () => {
  const broken = new Blob(['no sound']);
  expect(await trimSilence(broken)).toMatchObject({ blob: broken, applied: false, verdict: 'decode_failed' });
  // Passing it on whole would also send the end that was to go, so this fails instead.
  await expect(trimSilence(broken, { trimTailMs: 500 })).rejects.toThrow('could not be cut off');
  const { blob } = await trimSilence(await recorded(numbers), { trimTailMs: 2000 });
  // Of 16 s the last two are gone, and with them the words after the fourteenth.
  expect(await wordsIn(blob)).toBe(NUMBER_WORDS.slice(0, 14).join(' '));
  const sound = await recorded(numbers);
  expect(await trimSilence(sound, { checkOnly: true })).toMatchObject({ blob: sound, reason: 'check only' });
});
