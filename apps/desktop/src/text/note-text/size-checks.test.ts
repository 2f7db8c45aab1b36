/*
 * Checks how sizes are written and where notes and recordings are refused, with values on both
 * sides of a limit. Names and types of files are tested here too.
 */
import { expect, test } from 'vitest';
import { fileBaseName, isAudioOrVideoFile, isVideoMedia } from '@/domain/media-kinds';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { formatByteSize } from './byte-size';
import { checkNativeNoteSize, NativeNoteSizeError, validateMediaCopy, validateMediaFile } from './size-checks';

test.each([
  [512, '512 B'],
  [1536, '1.5 KB'],
  [10_240, '10 KB'],
  [1_048_576, '1.0 MB'],
  [1_073_741_824, '1 GB'],
  [1_610_612_736, '1.5 GB'],
  [null, ''],
  [-1, ''],
])('%s bytes read as %j', (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text);
});

// The JSON around the title takes 25 bytes and "ñ" takes two in UTF-8, hence the 27: the fields
// come to exactly the given number. The content alone would be over the limit if it counted.
test('a note may fill its record to the last byte, however long its text is', () => {
  const record = (bytes: number) => ({ content: 'x'.repeat(2_000_000), title: 'ñ' + 'x'.repeat(bytes - 27) });
  expect(() => checkNativeNoteSize(record(1_032_193))).toThrow(NativeNoteSizeError);
  expect(() => checkNativeNoteSize(record(1_032_192))).not.toThrow();
});

// An accepted file gives an empty reason, which needs toBe: toMatch('') would pass for any text.
test('a refused recording says why', () => {
  const reasonOf = (check: () => void): string => {
    try {
      check();
      return '';
    } catch (failure) {
      return personFacingMessage(failure);
    }
  };
  // The size is checked before the duration, so an empty file is called empty even when its length
  // is unknown.
  expect(reasonOf(() => validateMediaFile(0, Number.NaN))).toMatch('is empty');
  expect(reasonOf(() => validateMediaFile(1, Number.POSITIVE_INFINITY))).toMatch('check this file');
  expect(reasonOf(() => validateMediaFile(1, 36_000))).toBe('');
  expect(reasonOf(() => validateMediaFile(1, 36_000.5))).toMatch('10 hours');
  expect(reasonOf(() => validateMediaCopy(5_000_000_001))).toMatch('over 5 GB');
});

test('files are known by their type and by their name', () => {
  expect([isVideoMedia('talk.MP4'), isVideoMedia('notes.txt', 'video/mp4'), isVideoMedia('a.mp3')]).toEqual([
    true,
    true,
    false,
  ]);
  // Without a type the name decides, and a path that ends in a slash stays whole.
  expect(isAudioOrVideoFile({ name: 'a.opus', type: '' })).toBe(true);
  expect(['a/b/', 'C:\\docs\\x.txt', '/a/y'].map(fileBaseName)).toEqual(['a/b/', 'x.txt', 'y']);
});
