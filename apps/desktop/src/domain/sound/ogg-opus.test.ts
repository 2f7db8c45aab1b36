/*
 * Reads finished files back with a page parser and a bitwise checksum of its own, so a mistake in
 * the writer's table can't confirm itself. The packets' durations are checked apart from that.
 */
import { expect, test } from 'vitest';
import { buildOggOpusFile, opusPacketSamples } from './ogg-opus';

/** As RFC 3533 describes it, bit by bit. */
function checksumOf(page: Uint8Array): number {
  let sum = 0;
  for (const byte of page) {
    sum ^= byte << 24;
    // Shifts give signed 32-bit numbers, so a negative sum is one whose top bit is about to fall
    // out.
    for (let bit = 0; bit < 8; bit += 1) sum = sum < 0 ? (sum << 1) ^ 0x04c11db7 : sum << 1;
  }
  return sum >>> 0;
}

function* pagesOf(file: Uint8Array) {
  for (let at = 0; at < file.length;) {
    const view = new DataView(file.buffer, at);
    const lacings = [...file.subarray(at + 27, at + 27 + view.getUint8(26))];
    const length = 27 + lacings.length + lacings.reduce((sum, lacing) => sum + lacing, 0);
    const page = file.slice(at, at + length);
    // The sum is made over a zeroed field; `slice` copied the page, so `view` still reads the
    // stored one.
    page.fill(0, 22, 26);
    const isWhole = checksumOf(page) === view.getUint32(22, true);
    yield {
      flags: view.getUint8(5),
      granule: Number(view.getBigInt64(6, true)),
      number: view.getUint32(18, true),
      lacings,
      isWhole,
    };
    at += length;
  }
}

/** 20 ms each. */
const packet = (length: number) => new Uint8Array(length).fill(0b0100_1000, 0, 1);

test('packets fill one page after another, and the last one ends where the sound does', async () => {
  const file = buildOggOpusFile({ channels: 1, inputSampleRate: 16_000 });
  // Page 2 closes at 50 packets. Page 3 takes 11 small ones and the 60,000 bytes, 11 + 236 = 247
  // lacings; 40 more would pass 255, so the last packet gets page 4.
  const sizes = [255, ...Array<number>(60).fill(80), 60_000, 10_000];
  for (const size of sizes) file.add(packet(size));
  const bytes = new Uint8Array(await file.finish(16_000).arrayBuffer());
  const pages = [...pagesOf(bytes)];
  expect(pages.map(({ number, flags, granule, isWhole }) => [number, flags, granule, isWhole])).toEqual([
    [0, 2, 0, true],
    [1, 0, 0, true],
    [2, 0, 50 * 960, true],
    [3, 0, 62 * 960, true],
    [4, 4, 312 + 48_000, true],
  ]);
  // A packet of exactly 255 bytes needs a closing 0, or it would run on into the next.
  expect(pages[2]?.lacings.slice(0, 3)).toEqual([255, 0, 80]);
  expect(() => file.add(packet(65_025))).toThrow('Opus packet too large for an Ogg page (65025 bytes).');
});

test.each([
  [[], 0],
  [[0b0000_0000], 480],
  [[0b0001_1001], 5760],
  [[0b0110_1000], 960],
  [[0b1000_0010], 240],
  [[0b1111_1011, 3], 2880],
  [[0b1111_1011], 0],
])('the packet %j lasts %i samples', (bytes, samples) => {
  // The low two bits choose the frame count: 0b0001_1001 is 2 × 2880. With 3 the second byte holds
  // it, so without that byte the result is 0.
  expect(opusPacketSamples(Uint8Array.from(bytes))).toBe(samples);
});
