/*
 * Checks that pieces joined by forties stay few and in order: 2400 of them end as 60 blobs with
 * unchanged text.
 */
import { expect, test } from 'vitest';
import { addChunk } from './chunked-recorder';

test('ten minutes of pieces stay a short list, in their order', async () => {
  const pieces = Array.from({ length: 2400 }, (_, index) => `${index} `);
  const chunks: Blob[] = [];
  for (const piece of pieces) addChunk(chunks, new Blob([piece]));
  expect(chunks.length).toBeLessThan(100);
  expect(await new Blob(chunks).text()).toBe(pieces.join(''));
});
