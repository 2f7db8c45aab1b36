/*
 * Checks the drawing engine against the real whiteboard, real PNGs and real pointer input. The
 * first test draws on a mounted whiteboard, exports the scene and compares what is read back with
 * what was drawn. The others feed made-up scenes and generated pictures to the validation, the
 * export and the import, and look at the errors and at the decoded sizes. The paper colour has to
 * be set on the page before, since the import takes it from there.
 */
import { Excalidraw } from '@excalidraw/excalidraw';
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types';
import { mouse } from '@dev/testing/pointers';
import '@excalidraw/excalidraw/index.css';
import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { userEvent } from 'vitest/browser';
import { PAPER, sceneOf, stroke } from '@dev/testing/drawings';
import type { DrawingScene } from '@host-shared/drawing';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { classifyDrawingError, drawingError, type DrawingErrorKey } from '@/text/images/drawing-error';
import { frameDrawn } from '../../document/frame-drawn';
import {
  DRAWING_FONT,
  exportDrawingPng,
  isEmptyDrawing,
  readDrawingPng,
  sceneFromImage,
  validateDrawingScene,
  whiteboardElements,
  whiteboardFiles,
} from './drawing-engine';
import { MAX_DRAWING_BYTES } from './drawing-source';

// The blanks around the colour must not reach a scene; drawingPalette trims them.
beforeAll(() => document.documentElement.style.setProperty('--qv-drawing-paper', ` ${PAPER} `));

const wave = stroke('wave', [
  [0, 0],
  [40.5, 30],
  [90, -12.25],
]);

async function picture(width: number, height: number): Promise<Uint8Array<ArrayBuffer>> {
  // All but one pixel stays transparent, which is enough for a valid picture of the wanted size.
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1);
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

/**
 * Decodes the picture, so that the size is that of its pixels and not one that was merely asked
 * for.
 */
async function sizeOf(png: Blob): Promise<readonly [width: number, height: number]> {
  const { width, height } = await createImageBitmap(png);
  return [width, height];
}

test('what is drawn with any tool on a picture is written into a PNG and read back the same', async () => {
  const ground = await sceneFromImage(await picture(300, 200));
  expect(isEmptyDrawing(ground)).toBe(true);
  const whiteboard = await openWhiteboard(ground);
  const drag = async (type: 'freedraw' | 'arrow' | 'rectangle' | 'ellipse', top: number) => {
    whiteboard.setActiveTool({ type });
    await mouse.press(150, top);
    for (const [x, y] of [
      [180, top + 31],
      [221, top + 5],
    ] as const) {
      await mouse.move(x, y);
      // Moves that fall into one frame can be merged, and the stroke would then have fewer than
      // the four points counted below.
      await frameDrawn();
    }
    await mouse.release(221, top + 5);
  };
  // One press, two moves and the release make the four points of this stroke.
  await drag('freedraw', 100);
  // The arrow holds on to the shapes that it touches.
  await drag('rectangle', 150);
  await drag('ellipse', 190);
  await drag('arrow', 160);
  whiteboard.setActiveTool({ type: 'text' });
  await mouse.press(260, 100);
  await mouse.release(260, 100);
  // Escape ends the typing, so that the text is an element of the scene before the elements are
  // fetched.
  await userEvent.keyboard('Niño & 日本{Escape}');

  const drawn = whiteboard.getSceneElements();
  // Neither may come back. The deleted one is 9000 wide and would make the export fail as too
  // large if it were measured; the one with a single point is dropped by reading, which essence
  // allows for on both sides.
  const unseen = [
    stroke(
      'gone',
      [
        [0, 0],
        [9_000, 0],
      ],
      { isDeleted: true },
    ),
    stroke('begun', [[0, 0]]),
  ];
  // A background unlike the paper shows that it was read from the PNG, not filled in from the
  // palette.
  const scene = { ...ground, elements: [...drawn, ...unseen], background: '#ffe' };
  expect(isEmptyDrawing(scene)).toBe(false);
  const read = await readDrawingPng(await exportDrawingPng(scene));
  expect(read.elements.map(({ type }) => type)).toEqual(['image', 'freedraw', 'rectangle', 'ellipse', 'arrow', 'text']);
  // As a replacer, this list filters the keys of nested objects too. Without elementId, a
  // startBinding would be compared as an empty object.
  const fields = ['id', 'x', 'y', 'width', 'height', 'points', 'text', 'fontFamily', 'startBinding', 'elementId'];
  expect(read.elements[1]?.points).toHaveLength(4);
  expect(JSON.stringify(read.elements, fields)).toBe(JSON.stringify(drawn, fields));
  expect(read).toMatchObject({ background: '#ffe', files: ground.files });
});

async function openWhiteboard({ elements, files }: DrawingScene): Promise<ExcalidrawImperativeAPI> {
  const element = document.createElement('div');
  // Fills the window from its corner, so that the mouse positions of the test fall on the
  // whiteboard.
  element.style.cssText = 'position: fixed; inset: 0';
  document.body.append(element);
  const root = createRoot(element);
  onTestFinished(() => {
    root.unmount();
    element.remove();
  });
  // Texts typed here must have the drawing font, or validateDrawingScene refuses the scene with
  // fontIncompatible.
  const initialData = {
    elements: whiteboardElements(elements),
    files: whiteboardFiles({ files }),
    appState: { currentItemFontFamily: DRAWING_FONT.family },
  };
  // The promise's own resolve function is the callback, so the wait ends when the whiteboard hands
  // over its API.
  return new Promise((excalidrawAPI) => {
    // A page that gets the focus with the first stroke ends that stroke.
    root.render(createElement(Excalidraw, { excalidrawAPI, initialData, autoFocus: true }));
  });
}

/**
 * Meets every rule for a ground: locked, and with a fileId that is a key of the scene's files. The
 * cases below break one rule at a time.
 */
const image = { ...stroke('i', [[0, 0]]), type: 'image', locked: true, fileId: 'f' };
const file = { id: 'f', mimeType: 'image/png', dataURL: 'data:image/png;base64,AA==', created: 1 };
const withFile = (...elements: DrawingScene['elements']) => ({ ...sceneOf(...elements), files: { f: file } });
// Null stands for a scene that passes. The limit of 100,000 elements is inclusive, and a file must
// lie under its own id. Deleted elements are checked like others: a deleted second picture and a
// deleted text in font 5 are both refused. A stroke with a fileId fails even if that file exists.
test.each<[unknown, DrawingErrorKey | null]>([
  [null, 'sceneIncompatible'],
  [{ elements: [] }, 'sceneIncompatible'],
  [sceneOf(...Array(100_000).fill(wave)), null],
  [sceneOf(...Array(100_001).fill(wave)), 'sceneIncompatible'],
  [withFile(image), null],
  [sceneOf(image), 'resourceIncompatible'],
  [withFile({ ...image, locked: false }), 'resourceIncompatible'],
  [withFile(image, { ...image, isDeleted: true }), 'resourceIncompatible'],
  [{ ...sceneOf(), files: { g: file } }, 'resourceIncompatible'],
  [{ ...sceneOf(), files: { f: { ...file, dataURL: 'data:image/svg+xml;base64,AA==' } } }, 'resourceIncompatible'],
  [sceneOf({ ...wave, type: 'iframe' }), 'resourceIncompatible'],
  [sceneOf({ ...wave, link: 'https://example.org' }), 'externalResource'],
  [withFile({ ...wave, fileId: 'f' }), 'externalResource'],
  [sceneOf({ ...wave, type: 'text', fontFamily: 5, isDeleted: true }), 'fontIncompatible'],
  [sceneOf({ ...wave, x: Infinity }), 'invalidCoordinates'],
  [sceneOf({ ...wave, width: null as never }), 'invalidCoordinates'],
])('scene %#', (scene, key) => {
  if (key === null) validateDrawingScene(scene);
  else expect(() => validateDrawingScene(scene)).toThrow(drawingError(key));
});

test('a drawing too wide to be shown is refused, and can be made smaller', async () => {
  const wide = (width: number) => {
    // The padding of 20 on both sides makes up for the 40 taken off here, so the exported side is
    // exactly the given width.
    const points = [
      [0, 0],
      [width - 40, 10],
    ] as const;
    return sceneOf(
      stroke('wide', points),
      stroke(
        'gone',
        [
          [0, 0],
          [9_000, 0],
        ],
        { isDeleted: true },
      ),
    );
  };
  // 4096 is still allowed and brings the scale down from 2 to 1; the height is 10 plus twice 20.
  expect(await sizeOf(await exportDrawingPng(wide(4096)))).toEqual([4096, 50]);
  // Turns the rejection into a value for two checks. Had the export succeeded, the value would be
  // a Blob and the first would fail.
  const refusal: unknown = await exportDrawingPng(wide(5000)).catch((failure) => failure);
  expect(refusal).toEqual(drawingError('tooLarge', 'too-large'));
  expect(classifyDrawingError(refusal)).toBe('too-large');
  // The scale is 4096 / 5000 = 0.8192 here.
  expect((await sizeOf(await exportDrawingPng(wide(5000), true)))[0]).toBe(4096);
});

test('a picture becomes the ground of a drawing, no larger than a page needs it', async () => {
  const large = await sceneFromImage(await picture(4000, 3000));
  // The stored pixels shrink by 2048 / 4000 to 2048 by 1536, and the element by another 1200 /
  // 2048 to 1200 by 900.
  expect(large.elements).toMatchObject([{ width: 1200, height: 900, locked: true, status: 'saved' }]);
  const [kept] = Object.values(large.files ?? {});
  expect(await sizeOf(await (await fetch(kept?.dataURL ?? '')).blob())).toEqual([2048, 1536]);
  // Small pictures keep their size, as both factors stop at 1.
  expect((await sceneFromImage(await picture(1, 1))).elements).toMatchObject([{ width: 1, height: 1 }]);

  await expect(sceneFromImage(new Uint8Array(9))).rejects.toThrow(drawingError('imageUnreadable'));
  // One byte over the limit. These bytes are no picture either, so the error shows that the size
  // is checked before decoding.
  const huge = new Uint8Array(MAX_DRAWING_BYTES + 1);
  await expect(sceneFromImage(huge)).rejects.toThrow(drawingError('readTooLarge'));
  await expect(readDrawingPng(new Blob([huge]))).rejects.toThrow(drawingError('readTooLarge'));
  // A PNG without a scene fails with the whiteboard's own message, not with a drawingError.
  await expect(readDrawingPng(new Blob([await picture(9, 9)]))).rejects.toThrow("Image doesn't contain scene");
});
