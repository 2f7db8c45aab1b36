/*
 * Follows a picture on its way into a note: it is recognised by its bytes or taken from a paste,
 * then uploaded or embedded, and read back from an address. Uploads are stubbed by functions that
 * answer or reject, and reads by a fake host or a replaced fetch. Both the host and the spies sit
 * on the shared window, so they are undone after every test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { StorageLimitError } from '@/foundation/cloud/backend/storage-limit-error';
import { embedImageFile, type ImageStorageTarget } from './embed-image-file';
import { imageFilesFromTransfer, isSvgBytes, sniffImageMime } from './image-kinds';
import { readCappedBody, readRemoteImage } from './read-remote-image';

afterEach(() => {
  delete window.quenvarlis;
  vi.restoreAllMocks();
});

const KIB = 1024;
const pictureOf = (kib: number) => new File([new Uint8Array(kib * KIB)], 'a.png', { type: 'image/png' });
const uploadThat = (upload: () => Promise<string | null>): ImageStorageTarget => ({ kind: 'upload', upload });
const offline = uploadThat(() => Promise.reject(new TypeError('Failed to fetch')));

test('a picture that the cloud does not take is kept in the note while it is small', async () => {
  expect(
    await embedImageFile(
      pictureOf(700),
      uploadThat(async () => 'https://a.example/1'),
    ),
  ).toBe('https://a.example/1');
  // Exactly 600 KiB still fits, since the limit refuses just what is larger; the zero bytes of the
  // file read as "A" in base64.
  expect(await embedImageFile(pictureOf(600), offline)).toMatch(/^data:image\/png;base64,AAAA/);
  await expect(embedImageFile(pictureOf(1), offline, { inlineFallback: false })).rejects.toThrow('Failed to fetch');
  await expect(embedImageFile(pictureOf(700), offline)).rejects.toThrow(
    'Image too large to embed offline (700 KB, max 600 KB without upload)',
  );
  // A full storage must reach the person even for a tiny picture, so it is not hidden by the
  // fallback that a network failure gets.
  const full = uploadThat(() => Promise.reject(new StorageLimitError('Your storage is full.')));
  await expect(embedImageFile(pictureOf(1), full)).rejects.toThrow('Your storage is full.');
  await expect(embedImageFile(pictureOf(9 * KIB), { kind: 'local' })).rejects.toThrow(
    'Image too large to embed (9216 KB, max 8 MB)',
  );
});

test('pictures are known by their bytes, even under a name that the system does not know', async () => {
  const gif = Uint8Array.from('GIF89a and some more', (char) => char.charCodeAt(0));
  // Sniffing needs 12 bytes, enough for the longest signature with its offset, so 11 bytes of a
  // real GIF give null.
  expect([sniffImageMime(gif), sniffImageMime(gif.subarray(0, 11))]).toEqual(['image/gif', null]);
  // The file has no type, so its bytes decide and the ending .webp is ignored.
  expect(await embedImageFile(new File([gif], 'a.webp'), { kind: 'local' })).toMatch(/^data:image\/gif;/);

  // The ">" inside the brackets must not end the doctype. Decoding drops the byte order mark, and
  // the root matches in capitals.
  const svg = '\ufeff<?xml version="1.0"?>\n<!-- a --> <!DOCTYPE svg [<!ENTITY a "b>">]>\n<SVG>';
  // The third text must fail without endless backtracking over 280 comments; in the last, blanks
  // fill the 2048 bytes that are looked at.
  const texts = [svg, '<svgx>', `${'<!---->'.repeat(280)}<p>`, ' '.repeat(2048) + svg];
  expect(texts.map((text) => isSvgBytes(new TextEncoder().encode(text)))).toEqual([true, false, false, false]);
});

test('of a paste only its pictures are taken', () => {
  const data = new DataTransfer();
  data.items.add(new File(['x'], 'notes.txt', { type: 'text/plain' }));
  expect(imageFilesFromTransfer(data)).toEqual([]);
  data.items.add(new File(['x'], 'shot.png'));
  expect(imageFilesFromTransfer(data).map(({ name }) => name)).toEqual(['shot.png']);
});

test('pictures of the web are read by the host alone, all others up to a size', async () => {
  const fetched = vi.spyOn(window, 'fetch');
  const addresses = ['https://a.example/x.png', '//a.example/x.png'];
  // An address that begins with "//" counts as the web too: without a host both give null, and the
  // page itself fetches nothing.
  expect(await Promise.all(addresses.map((src) => readRemoteImage(src)))).toEqual([null, null]);
  expect(fetched).not.toHaveBeenCalled();
  window.quenvarlis = { media: { readRemoteImage: async () => ({ bytes: Uint8Array.of(1), mimeType: 'image/png' }) } };
  expect(await readRemoteImage('https://a.example/x.png')).toEqual({ bytes: Uint8Array.of(1), mimeType: 'image/png' });

  const src = 'data:image/png;base64,AAAA';
  expect(await readRemoteImage(src)).toEqual({ bytes: new Uint8Array(3), mimeType: 'image/png' });
  expect(await readRemoteImage(src, { maxBytes: 2 })).toBeNull();
  const cancel = vi.fn();
  // The stream never ends by itself, so the read finishes only if it stops at the cap and cancels
  // the body.
  const endless = new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(KIB)), cancel });
  expect(await readCappedBody(new Response(endless), 10 * KIB)).toBeNull();
  expect(cancel).toHaveBeenCalled();
});

test('an abort is told to the caller, a timeout is not', async () => {
  // This fetch never settles, so the outcome can come only from the timer or the signal.
  vi.spyOn(window, 'fetch').mockReturnValue(new Promise(() => undefined));
  expect(await readRemoteImage('a.png', { timeoutMs: 10 })).toBeNull();
  const stop = new AbortController();
  const read = readRemoteImage('a.png', { signal: stop.signal });
  stop.abort();
  await expect(read).rejects.toThrow('Aborted');
});
