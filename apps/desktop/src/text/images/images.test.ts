/*
 * Pins down the arithmetic and the written forms of image sizes, crops, framings and covers,
 * without a browser. Values go from address text to geometry and back, so many cases are round
 * trips or inputs outside the permitted range. Two models meet here: edges cut away as fractions,
 * and a zoom with a focal point.
 */
import { expect, test } from 'vitest';
import {
  cropToPlacement,
  dragImageCropEdge,
  framingToCropGeometry,
  placementToCropGeometry,
  placementToFocal,
  placementToPan,
  resizeCroppedImage,
} from './crop-geometry';
import { NO_IMAGE_CROP, parseImageCrop } from './image-crop';
import { imageHtml } from './image-html';
import { formatImageFraming, imageSrcWithSize, parseImageFraming, parseImageUrlFragment } from './image-url-fragment';
import { formatNoteCover, parseNoteCover } from './note-cover';

/**
 * Leaves 0.8 of the width visible, and is written as 1000,0,1000,0.
 */
const crop = { left: 0.1, top: 0, right: 0.1, bottom: 0 };

// A crop counts only with a full height, and a height is kept only with a real crop. A zoom below
// 1 puts no framing in force, so that address comes back whole, fragment included.
test.each([
  ['a.png#w=320', { src: 'a.png', width: 320 }],
  ['a.png#w=0', { src: 'a.png' }],
  ['a.png#w=20000', { src: 'a.png', width: 12_000 }],
  ['a.png?x=1#w=300&h=200&c=1000,0,1000,0', { src: 'a.png?x=1', width: 300, height: 200, crop }],
  ['a.png#w=300\\&h=200\\&c=1000,0,1000,0', { src: 'a.png', width: 300, height: 200, crop }],
  ['a.png#w=300&c=1000,0,0,0', { src: 'a.png', width: 300 }],
  ['a.png#w=300&h=200&c=0,0,0,0', { src: 'a.png', width: 300 }],
  ['a.png#w=300&cz=0.5&ca=1', { src: 'a.png#w=300&cz=0.5&ca=1' }],
  ['a.png#section', { src: 'a.png#section' }],
])('%s', (src, expected) => {
  expect(parseImageUrlFragment(src)).toEqual({ width: null, height: null, crop: NO_IMAGE_CROP, ...expected });
});

test('a zoom and a focal point are read and written', () => {
  expect(parseImageUrlFragment('a.png#qv=1&cz=2&cx=0.25&cy=0.75&ca=1.5')).toMatchObject({
    src: 'a.png',
    width: null,
    framing: { cropZoom: 2, cropX: 0.25, cropY: 0.75, cropAspect: 1.5 },
  });
  // Values out of range are pulled to the nearest end: zoom 9 to 4, focal point 2 and -1 to 1 and
  // 0.
  const framing = parseImageFraming('a.png#w=300&cz=9&cx=2&cy=-1&ca=1');
  expect(framing).toEqual({ src: 'a.png', width: 300, cropZoom: 4, cropX: 1, cropY: 0, cropAspect: 1 });

  // A missing focal point is written as the middle, 0.5; "qv=1" opens the fragment when there is
  // no width.
  const odd = { src: 'a.png#w=20', width: null, cropZoom: 1.234567, cropX: null, cropY: null, cropAspect: 1.7777777 };
  expect(formatImageFraming(odd)).toBe('a.png#qv=1&cz=1.2346&cx=0.5&cy=0.5&ca=1.77778');
  // The framing passed in wins over the one in the address, so cz=4 is written and not cz=2. A
  // crop outranks both, and without a width nothing is left but the bare address.
  const sized = { src: 'a.png#qv=1&cz=2&ca=1', width: 300, height: 200, framing };
  expect(imageSrcWithSize({ ...sized, crop: NO_IMAGE_CROP })).toBe('a.png#w=300&cz=4&cx=1&cy=0&ca=1');
  expect(imageSrcWithSize({ ...sized, crop })).toBe('a.png#w=300&h=200&c=1000,0,1000,0');
  expect(imageSrcWithSize({ ...sized, crop, width: null })).toBe('a.png');
});

test('something of an image always stays visible', () => {
  // The edges add up to 1.8 but may cut at most 0.98, so both are scaled by 0.98 / 1.8: 0.9
  // becomes 0.49.
  expect(parseImageCrop('9000,0,9000,0')).toEqual({ left: 0.49, top: 0, right: 0.49, bottom: 0 });
  expect([parseImageCrop('1000,0,0'), parseImageCrop('1000,x,0,0')]).toEqual([NO_IMAGE_CROP, NO_IMAGE_CROP]);

  const image = { width: 400, height: 200, crop };
  // The drag stops at 0.8: with 0.1 cut on the right, a tenth of 400, or 40 pixels, stays visible.
  expect(dragImageCropEdge(image, 'left', 1000, 50).crop).toMatchObject({ left: expect.closeTo(0.8), top: 0 });
  expect(dragImageCropEdge(image, 'right', 1000, 0).crop.right).toBeCloseTo(0);
  // Just 20 pixels are visible here already, and dragging further inwards must leave the crop as
  // it was.
  const narrow = { width: 100, height: 50, crop: { ...NO_IMAGE_CROP, left: 0.8 } };
  expect(dragImageCropEdge(narrow, 'left', 30, 0).crop.left).toBeCloseTo(0.8);

  // The full width of 50 leaves the same 40 visible pixels, as 50 × 0.8 = 40. Below, 100 more on a
  // visible height of 200 scales both sides by 1.5.
  expect(resizeCroppedImage(image, 'left', 1000, 0)).toMatchObject({ width: 50, height: 25 });
  expect(resizeCroppedImage(image, 'bottom', 0, 100)).toMatchObject({ width: 600, height: 300 });
  expect(resizeCroppedImage(image, 'right', 1e9, 0)).toMatchObject({ width: 12_000, height: 6_000 });
});

test('a crop comes back from the zoom and the focal point that it is shown with', () => {
  const natural = { width: 1600, height: 900 };
  const placement = { zoom: 2, focalX: 0.4, focalY: 0.6 };
  // The frame has the picture's own 16:9 shape, so the zoom alone decides how much is cut.
  const geometry = placementToCropGeometry(natural, { displayWidth: 320, aspect: 320 / 180, placement });
  expect(cropToPlacement(geometry)).toEqual({
    displayWidth: expect.closeTo(320),
    aspect: expect.closeTo(320 / 180),
    placement: { zoom: expect.closeTo(2), focalX: expect.closeTo(0.4), focalY: expect.closeTo(0.6) },
  });
  const frame = { width: 100, height: 100 };
  expect(placementToFocal(natural, frame, placementToPan(natural, frame, placement))).toEqual({
    zoom: 2,
    focalX: expect.closeTo(0.4),
    focalY: expect.closeTo(0.6),
  });

  // At zoom 3 a third of the width is seen, so its centre can't lie closer to the edge than 1/6;
  // the focal point 0 comes back as that.
  const framed = { displayWidth: 320, aspect: 320 / 180, placement: { zoom: 3, focalX: 0, focalY: 0.5 } };
  const back = cropToPlacement(framingToCropGeometry(natural, framed));
  expect(back.placement).toEqual({
    zoom: expect.closeTo(3),
    focalX: expect.closeTo(1 / 6),
    focalY: expect.closeTo(0.5),
  });
});

test('the text of an image holds no more attributes than it should', () => {
  // The quote in the alt text must be escaped, or it would end the attribute and start a new one.
  // The frame is 300 × 0.8 = 240 pixels wide.
  const shown = { src: 'a.png', alt: 'a" onload="x', title: '', width: 300, height: 200, crop };
  expect(imageHtml(shown)).toMatch(
    /^<span [^<>]*width:240px[^<>]*><img src="a\.png" alt="a&quot; onload=&quot;x" [^<>]*><\/span>$/,
  );
  expect(imageHtml({ ...shown, crop: NO_IMAGE_CROP })).toContain('style="width: 300px">');
});

/**
 * The address holds a "|" itself, so the one that ends the numbers must not be confused with it.
 */
const COVER = 'qv-vault://covers/a|b.png';

// Out-of-range numbers are clamped as for images, and an aspect of 0 is read as unknown.
test.each([
  [COVER, [1, 0.5, 0.5, null]],
  [`qv-cover:v1:1.5,0.25,0.75|${COVER}`, [1.5, 0.25, 0.75, null]],
  [`qv-cover:v1:9,2,-1,0|${COVER}`, [4, 1, 0, null]],
  [`qv-cover:v1:1,0.5,0.5,1.5|${COVER}`, [1, 0.5, 0.5, 1.5]],
])('the cover %s', (value, [zoom, focalX, focalY, imageAspect]) => {
  expect(parseNoteCover(value)).toEqual({ src: COVER, placement: { zoom, focalX, focalY }, imageAspect });
});

test('what is no cover shows none', () => {
  // Neither a plain file name nor numbers without an address make a cover, and one unreadable
  // number spoils the whole value.
  const values = ['', 'cover.png', 'qv-cover:v1:1,0.5,0.5', `qv-cover:v1:1,x,0.5|${COVER}`, 'qv-cover:v1:1,0,0|a.png'];
  expect(values.map(parseNoteCover)).toEqual(values.map(() => null));
});

test('a cover is written in its shortest form', () => {
  // The focal point 7 is written as 1 and the aspect 250 as 100, while an aspect of 0 is left out.
  const placement = { zoom: 1.23456, focalX: 0.5, focalY: 7 };
  expect([1.7777777, 250, 0].map((aspect) => formatNoteCover(COVER, placement, aspect))).toEqual([
    `qv-cover:v1:1.2346,0.5,1,1.7778|${COVER}`,
    `qv-cover:v1:1.2346,0.5,1,100|${COVER}`,
    `qv-cover:v1:1.2346,0.5,1|${COVER}`,
  ]);
});
