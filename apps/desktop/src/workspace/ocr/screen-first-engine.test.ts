/*
 * Checks when the server's text is the answer and when the picture goes to the fallback. `setUp`
 * builds the engine around a given `screenOcr`, with a fallback whose start fails and a limit of
 * 20 ms.
 */
import { expect, test, vi } from 'vitest';
import { createScreenFirstOcrEngine } from './screen-first-engine';

/**
 * Longer than one slice of 32,768 bytes, so the base64 text is built from two: 32,768 and 7,232
 * bytes, each byte an "A".
 */
const PICTURE = new Uint8Array(40_000).fill(65);

function setUp(screenOcr: Parameters<typeof createScreenFirstOcrEngine>[0]['screenOcr'], mode?: 'never') {
  const fallback = { init: vi.fn(), recognize: vi.fn(async () => 'read here'), dispose: vi.fn() };
  fallback.init.mockRejectedValue(new Error('No language data'));
  const preprocess = vi.fn(async () => new Uint8Array([1]));
  const options = { sourceLanguage: 'eng', screenOcr, fallback, preprocess, fallbackMode: mode, timeoutMs: 20 };
  return { engine: createScreenFirstOcrEngine(options), fallback };
}

test('the server gets the whole picture, and its text is the answer', async () => {
  const screenOcr = vi.fn().mockResolvedValue({ text: ' read there\n' });
  const { engine, fallback } = setUp(screenOcr);
  // The fallback's `init` rejects here, and that mustn't reach the caller, since the server can
  // read without it.
  await engine.init();
  await expect(engine.recognize(PICTURE)).resolves.toBe('read there');
  const body = { image_base64: btoa('A'.repeat(40_000)), source_language: 'eng', min_confidence: 0.32 };
  expect(screenOcr).toHaveBeenCalledWith(body, expect.anything());
  expect(fallback.recognize).not.toHaveBeenCalled();
});

test.each([
  ['blanks', async () => ({ text: ' \n' })],
  ['a failure', () => Promise.reject(new Error('offline'))],
  ['nothing in time', () => new Promise(() => undefined)],
])('where the server gives %s, the picture is read here or not at all', async (_, screenOcr) => {
  const { engine, fallback } = setUp(screenOcr);
  await expect(engine.recognize(PICTURE)).resolves.toBe('read here');
  // These are the bytes that `preprocess` gives, not the picture itself.
  expect(fallback.recognize).toHaveBeenCalledWith(new Uint8Array([1]));
  await expect(setUp(screenOcr, 'never').engine.recognize(PICTURE)).resolves.toBe('');
});
