/*
 * Turns known number words into recordings and checks which words come back, and when: from a WAV
 * file through `listen`, in small pieces through `createEar`, and from what Chromium itself
 * recorded. Playwright sends the source of `recordWebm` to the page, so that function can use
 * nothing from this module, and the sound travels both ways as base64.
 */
import { chromium } from 'playwright-core';
import { expect, test } from 'vitest';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';
import { listen } from './listen';
import { createEar, NUMBER_WORDS } from './numbers';
import { numbersRecording, numbersSamples, RECORDING_RATE, wavOf } from './recording';

test('of a recording with a pause every word is heard at its time, on its channel', async () => {
  const left = numbersSamples({ seconds: 18, silence: { at: 3, seconds: 2 } });
  const right = numbersSamples({ seconds: 20, first: 8 });
  const { seconds, channels } = await listen(wavOf([left, right], RECORDING_RATE));
  expect(seconds).toBe(20);
  const [own = [], other = []] = channels;
  expect(own.map(({ word }) => word)).toEqual([...NUMBER_WORDS, 'zero', 'one']);
  // The pause pushes "three" from second 3 to 5 and "four" from 4 to 6. Tones begin a little after
  // their second does, which the subtraction and rounding absorb.
  expect(own.map(({ start }) => Math.round(start - 0.1)).slice(2, 5)).toEqual([2, 5, 6]);
  expect(other.map(({ word }) => word).slice(0, 9)).toEqual([...NUMBER_WORDS.slice(8), 'zero']);
});

test('what comes in small pieces is heard right after it sounded', () => {
  const hear = createEar(RECORDING_RATE);
  // The ear compares loudness with a fixed threshold, so samples must be scaled to between -1 and
  // 1.
  const samples = Float32Array.from(numbersSamples({ seconds: 3 }), (sample) => sample / 32_768);
  const heard: [string, number][] = [];
  for (let at = 0; at < samples.length; at += 320) {
    for (const { word } of hear(samples.subarray(at, at + 320))) heard.push([word, (at + 320) / RECORDING_RATE]);
  }
  expect(heard.map(([word]) => word)).toEqual(['zero', 'one', 'two']);
  // Three windows span 0.2 + 2 × 0.05 = 0.3 s. With tones from 0.2 s on, a word is sure at about
  // 0.5 s, before they end at 0.7 s.
  for (const [index, [, time]] of heard.entries()) expect(time - index).toBeLessThan(0.6);
});

test('what a browser records is heard, also when it was broken off', async () => {
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  const page = await browser.newPage();
  const wav = Buffer.from(numbersRecording({ seconds: 3, first: 4 })).toString('base64');
  const recorded = await page.evaluate(recordWebm, wav);
  await browser.close();
  const bytes = Buffer.from(recorded, 'base64');
  const words = async (recording: Uint8Array) => (await listen(recording)).channels[0]?.map(({ word }) => word);
  expect(await words(bytes)).toEqual(['four', 'five', 'six']);
  // About 1.8 s of the 3 remain: the tones of "five" end at 1.7 s, those of "six" begin at 2.2 s.
  expect(await words(bytes.subarray(0, bytes.length * 0.6))).toEqual(['four', 'five']);
  // A recorder's pieces end anywhere, also after the first byte of a block.
  const lastBlock = bytes.findLastIndex((byte, at) => byte === 0xa3 && bytes[at + 3] === 0x81);
  // "six" is still expected, because its tones end at 2.7 s, ahead of the last block.
  expect(await words(bytes.subarray(0, lastBlock + 1))).toEqual(['four', 'five', 'six']);
});

/** Runs in the page: plays the recording into a recorder. */
async function recordWebm(wav: string): Promise<string> {
  const context = new AudioContext();
  const bytes = Uint8Array.from(atob(wav), (sign) => sign.charCodeAt(0));
  const source = new AudioBufferSourceNode(context, { buffer: await context.decodeAudioData(bytes.buffer) });
  const destination = context.createMediaStreamDestination();
  source.connect(destination);
  const recorder = new MediaRecorder(destination.stream, { mimeType: 'audio/webm;codecs=opus' });
  const parts: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => parts.push(data));
  // A recorder hands over its last piece before it fires `stop`, so `parts` is complete once this
  // resolves.
  const isOver = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  source.addEventListener('ended', () => recorder.stop());
  recorder.start(200);
  source.start();
  await isOver;
  const recorded = new Uint8Array(await new Blob(parts).arrayBuffer());
  return btoa(Array.from(recorded, (byte) => String.fromCharCode(byte)).join(''));
}

test('what is no recording is refused', async () => {
  await expect(listen(new TextEncoder().encode('%PDF-1.7'))).rejects.toThrow('no recording');
  expect(numbersRecording({ seconds: 1 })).toHaveLength(44 + 32_000);
});
