import { expect, test } from 'vitest';
import { scanWebmClusters } from './webm-clusters';

const EBML = [0x1a, 0x45, 0xdf, 0xa3, 0x80];
/** One that tells its size in two bytes, and one that doesn't tell it. */
const KNOWN = [0x1f, 0x43, 0xb6, 0x75, 0x50, 0, 0xe7];
const STREAMED = [0x1f, 0x43, 0xb6, 0x75, 0x01, 255, 255, 255, 255, 255, 255, 255, 0xe7];
const NO_CLUSTER = [0x1f, 0x43, 0xb6, 0x75, 0x50, 0, 0x1f];

/** Each part stands at its place. */
function fileOf(parts: Readonly<Record<number, readonly number[]>>, size: number): Blob {
  const bytes = new Uint8Array(size);
  for (const [at, part] of Object.entries(parts)) bytes.set(part, Number(at));
  return new Blob([bytes]);
}

test('a recording is cut where a cluster begins, wherever that is', async () => {
  const beginnings = {
    0: EBML,
    100: KNOWN,
    3_000_000: STREAMED,
    3_500_000: NO_CLUSTER,
    3_999_998: KNOWN,
    8_000_100: STREAMED,
  };
  const found = await scanWebmClusters(fileOf(beginnings, 9_000_000), 3_500_000);
  expect(found).toEqual({
    headerBytes: 100,
    ranges: [
      { from: 100, to: 3_999_998 },
      { from: 3_999_998, to: 8_000_100 },
      { from: 8_000_100, to: 9_000_000 },
    ],
  });
});

test.each([
  ['another format', { 10: KNOWN, 500: KNOWN }],
  ['a single cluster', { 0: EBML, 10: KNOWN }],
])('%s stays whole', async (_, parts) => {
  expect(await scanWebmClusters(fileOf(parts, 1_000))).toBeNull();
});
