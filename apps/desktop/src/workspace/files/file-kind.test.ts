/*
 * Checks how a file's name and its first bytes settle its kind together, and that the answer from
 * the bytes is remembered for the same file object.
 */
import { expect, test, vi } from 'vitest';
import { detectIncomingFileKind, incomingFileKindSync } from './file-kind';

/** Each character is a byte. */
const bytesOf = (text: string) => Uint8Array.from(text, (char) => char.charCodeAt(0));

const JPEG = '\xff\xd8\xff\xe0 and so on';
const ZIP = 'PK\x03\x04 and so on';
const TEXT = 'only some words';

// The same bytes can end differently: "BM" makes a picture of a file without an extension, but a
// table stays a document, since text may begin that way. The last row makes sure that an extension
// isn't looked up among inherited properties.
test.each([
  ['photo.png', JPEG, 'image'],
  ['photo.png', TEXT, 'unknown'],
  ['drawing.svg', '<svg xmlns="x">', 'image'],
  ['photo.heic', '\0\0\0\x18ftypheic', 'unknown'],
  ['scan', 'BM and some more', 'image'],
  ['data.csv', 'BM and some more', 'document'],
  ['report.docx', ZIP, 'document'],
  ['bundle.zip', ZIP, 'archive'],
  ['clip.mp4', ZIP, 'unknown'],
  ['noname', ZIP, 'unknown'],
  ['clip.mp4', '\0\0\0\x18ftypisom', 'media'],
  ['notes.txt', '\xef\xbb\xbfwords', 'document'],
  ['notes.txt', '%PDF-1.7 words', 'document'],
  ['voice', '\xff\xfb\x90 and so on', 'media'],
  ['data.csv', '\xff\xfb\x90 and so on', 'document'],
  ['data.csv', 'BZh9 and so on', 'document'],
  ['x.constructor', TEXT, 'unknown'],
])('%s with the bytes %j', async (name, bytes, kind) => {
  expect(await detectIncomingFileKind(new File([bytesOf(bytes)], name))).toBe(kind);
});

test('a file is read once, and what its bytes say is known from then on', async () => {
  const file = new File([TEXT], 'photo.png', { type: 'image/png' });
  const read = vi.spyOn(file, 'slice');
  // Nothing has been read yet, so name and type decide. After the reading, plain words under a
  // picture's name count as unknown.
  expect(incomingFileKindSync(file)).toBe('image');
  await detectIncomingFileKind(file);
  await detectIncomingFileKind(file);
  expect(incomingFileKindSync(file)).toBe('unknown');
  expect(read).toHaveBeenCalledOnce();
});
