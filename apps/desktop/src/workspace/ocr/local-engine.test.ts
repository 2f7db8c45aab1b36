/*
 * Checks how the engine on this device shares, restarts and ends its worker, with a mocked start
 * in place of the library. The fake worker takes 5 ms for a picture, which leaves time to dispose
 * of the engine while pictures are still being read.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createLocalOcrEngine } from './local-engine';
import { type OcrWorker, startOcrWorker } from './start-ocr-worker';

vi.mock('./start-ocr-worker', () => ({ startOcrWorker: vi.fn() }));

const PICTURE = new Uint8Array([1]);

/** Answers after a moment, and never once it has ended: so does the library. */
function worker(): OcrWorker {
  let isEnded = false;
  return {
    recognize: () =>
      new Promise((resolve) => {
        // Once the worker has ended, the promise stays open, so a `dispose` that ended it too
        // early would hang the second test.
        setTimeout(() => isEnded || resolve({ data: { text: 'read' } }), 5);
      }),
    terminate: async () => {
      isEnded = true;
    },
  };
}

beforeEach(() => {
  vi.mocked(startOcrWorker).mockReset();
  vi.mocked(startOcrWorker).mockImplementation(async () => worker());
});

test('all who ask at once share one start, and one that failed is tried again', async () => {
  // Only the first start fails. That clears the stored worker, so the next pair shares a new one:
  // two starts for four calls.
  vi.mocked(startOcrWorker).mockRejectedValueOnce(new Error('No language data'));
  const engine = createLocalOcrEngine('eng');
  const early = await Promise.allSettled([engine.init(), engine.recognize(PICTURE)]);
  expect(early.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  await expect(Promise.all([engine.recognize(PICTURE), engine.recognize(PICTURE)])).resolves.toEqual(['read', 'read']);
  expect(startOcrWorker).toHaveBeenCalledTimes(2);
});

test('an engine that is disposed of still answers for the pictures that it has', async () => {
  const engine = createLocalOcrEngine('eng');
  const texts = Promise.all([engine.recognize(PICTURE), engine.recognize(PICTURE)]);
  await engine.dispose();
  await expect(texts).resolves.toEqual(['read', 'read']);
});
