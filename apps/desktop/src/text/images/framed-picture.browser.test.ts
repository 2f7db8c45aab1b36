/*
 * Runs pictures in a real browser from address to framed JPEG, and checks the pixels that come
 * out. Loading gives a source, a size and the address to persist; the renderer takes these with a
 * frame and a pan and zoom. Addresses that can't be loaded must reject with a telling message.
 */
import { expect, test } from 'vitest';
import { loadImageElement, loadImageSource, loadRemoteImageForCrop } from './load-image-source';
import { renderCroppedJpeg } from './render-cropped-jpeg';

/** Its right half is transparent. */
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><path d="M0 0h20v20H0z" fill="#00f"/></svg>`;

test.each([
  ['a data address', `data:image/svg+xml,${encodeURIComponent(SVG)}`],
  // A blank before it, and it is read as any other file of the page.
  ['a file of the page', URL.createObjectURL(new Blob([SVG], { type: 'image/svg+xml' })).replace('blob:', ' blob:')],
])('the framed part of a picture from %s becomes a picture, on white', async (_from, address) => {
  const { source, revoke, ...loaded } = await loadImageSource(address);
  expect(loaded).toEqual({ width: 40, height: 20, persistedSrc: address });
  const target = { aspect: 1, shape: 'rect', maxOutputWidth: 10, jpegQuality: 1 } as const;
  const state = { zoom: 1, panX: 0, panY: 0 };
  const frame = { width: 100, height: 100 };
  const framed = await loadImageElement(renderCroppedJpeg({ source, image: loaded, frame, state }, target));
  revoke();
  const context = new OffscreenCanvas(10, 10).getContext('2d')!;
  context.drawImage(framed.source, 0, 0);
  // At zoom 1 the 40x20 picture covers the square frame, so its middle, 10 to 30, is seen: blue up
  // to 20, then transparent. Dividing by 51 turns 0–255 into 0–5, which hides small JPEG losses.
  const colourAt = (x: number) => [...context.getImageData(x, 5, 1, 1).data].map((value) => Math.round(value / 51));
  expect([framed.width, framed.height, colourAt(1), colourAt(8)]).toEqual([10, 10, [0, 0, 5, 5], [5, 5, 5, 5]]);
});

test.each([
  ['invalid-url', () => loadRemoteImageForCrop('ftp://x')],
  ['load-failed', () => loadImageSource('https://example.org/a.png')],
  ['image decode failed', () => loadImageSource('data:image/png,x')],
])('%s says why there is nothing to frame', async (code, load) => {
  await expect(load()).rejects.toThrow(code);
});
