/*
 * Stages a file in parts, has it prepared as the page would, and transcribes the pieces, so
 * staging, cutting and the shift of times are tried together on real files in a folder that goes
 * when the test ends.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { NUMBER_WORDS } from '../../sound/numbers';
import { numbersRecording } from '../../sound/recording';
import { mediaMembers } from './members';

test('a WAV file that came in parts is cut into pieces, in which each word is heard once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'media-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const media = mediaMembers(folder);
  const keep = async (bytes: Uint8Array) => {
    const { id } = await media['media.stageSource']({ name: 'Talk', size: bytes.length, lastModified: 0 });
    // Each part names its own offset: 2,500,000 bytes would go at 0, 999,999 and 1,999,998, the
    // last part being 500,002 long.
    for (let offset = 0; offset < bytes.length; offset += 999_999) {
      await media['media.stageSourcePart']({ id, offset }, bytes.subarray(offset, offset + 999_999));
    }
    return id;
  };
  // Bytes without a WAV head give null instead of an error.
  expect(await media['media.prepareSource'](await keep(Buffer.from('%PDF-1.7')))).toBeNull();

  const wav = numbersRecording({ seconds: 40 });
  const sourceId = await keep(wav);
  expect(await media['media.prepareSource'](sourceId)).toMatchObject({
    originalBytes: wav.length,
    chunks: [{ durationSeconds: 30 }, { durationSeconds: 10 }],
  });
  const hear = (chunkIndex: number) => media['localTranscription.run']({ source: { sourceId, chunkIndex } });
  const heard = (await Promise.all([0, 1].map(hear))).flatMap(({ segments }) => segments);
  // The words start over after sixteen, so second 16 has the first word again.
  expect(heard.map(({ text }) => text)).toEqual(Array.from({ length: 40 }, (_, second) => NUMBER_WORDS[second % 16]));
  // Piece 1 counts from its own beginning; without the 30 seconds added, its first word would be
  // at 0.
  expect(heard.map(({ start }) => Math.floor(start))).toEqual(Array.from({ length: 40 }, (_, second) => second));
});
