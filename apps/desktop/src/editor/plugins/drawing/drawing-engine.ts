/**
 * Which scenes are drawings, and how each is written into a PNG and read back: the picture that a note shows carries its own
 * strokes. This module brings the whole whiteboard with it, several MB, so only what is loaded with the first drawing may
 * import it.
 */
import {
  convertToExcalidrawElements,
  exportToBlob,
  FONT_FAMILY,
  getCommonBounds,
  loadFromBlob,
  restoreElements,
} from '@excalidraw/excalidraw';
import type { FileId, OrderedExcalidrawElement } from '@excalidraw/excalidraw/element/types';
import type { BinaryFiles } from '@excalidraw/excalidraw/types';
import geist from '@fontsource-variable/geist/files/geist-latin-wght-normal.woff2?url';
import type { DrawingElement, DrawingFile, DrawingScene } from '@host-shared/drawing';
import { fieldsOf, type UnknownRecord } from '@/domain/unknown-value';
import { translateNow } from '@/foundation/i18n/translate';
import { drawingError } from '@/text/images/drawing-error';
import { MAX_DRAWING_BYTES } from './drawing-source';

export const DRAWING_FONT = { name: 'Geist', family: 4 } as const;
const MAX_ELEMENTS = 100_000;
const SHAPES: readonly unknown[] = ['freedraw', 'arrow', 'line', 'rectangle', 'ellipse', 'diamond', 'text'];
const COMPARED = [
  'id',
  'type',
  'points',
  'text',
  'x',
  'y',
  'width',
  'height',
  'strokeColor',
  'strokeWidth',
  'fontFamily',
];
const PADDING = 20;
const MAX_SIDE = 4096;
/** Pixels of the picture for each one of the drawing, for notes show small drawings larger than they were drawn. */
const SHARPNESS = 2;
const MAX_IMPORTED_SIDE = 2048;
const MAX_SHOWN_SIDE = 1200;

// The whiteboard looks up there how a text's font is called.
Object.assign(FONT_FAMILY, { [DRAWING_FONT.name]: DRAWING_FONT.family });

// Rules

/** Throws the error of the first rule that a scene breaks. */
export function validateDrawingScene(scene: unknown): asserts scene is DrawingScene {
  const { elements, background, files } = fieldsOf(scene);
  const isScene = Array.isArray(elements) && typeof background === 'string' && elements.length <= MAX_ELEMENTS;
  if (!isScene) throw drawingError('sceneIncompatible');
  const known = fieldsOf(files);
  if (!Object.entries(known).every(isPicture)) throw drawingError('resourceIncompatible');
  let hasImage = false;
  for (const element of elements.map(fieldsOf)) {
    checkElement(element, known, hasImage);
    hasImage ||= element['type'] === 'image';
  }
}

function isPicture([key, file]: readonly [string, unknown]): boolean {
  const { id, dataURL } = fieldsOf(file);
  return id === key && typeof dataURL === 'string' && /^data:image\/(?:png|jpeg|webp);base64,/.test(dataURL);
}

function checkElement(element: UnknownRecord, files: UnknownRecord, hasImage: boolean): void {
  const { type, fileId, locked, link, fontFamily, x, y, width, height } = element;
  const isImage = type === 'image';
  const isKnown = isImage
    ? !hasImage && locked === true && typeof fileId === 'string' && Object.hasOwn(files, fileId)
    : SHAPES.includes(type);
  if (!isKnown) throw drawingError('resourceIncompatible');
  if (link || (fileId && !isImage)) throw drawingError('externalResource');
  if (type === 'text' && fontFamily !== DRAWING_FONT.family) throw drawingError('fontIncompatible');
  if (![x, y, width, height].every(Number.isFinite)) throw drawingError('invalidCoordinates');
}

/** Whether nothing was drawn; a picture to draw on doesn't count. */
export function isEmptyDrawing({ elements }: DrawingScene): boolean {
  return elements.every(({ isDeleted, type }) => isDeleted || type === 'image');
}

/** The elements as the whiteboard takes them. All of them come from it, and only its own types name every field. */
export function whiteboardElements(elements: readonly DrawingElement[]): readonly OrderedExcalidrawElement[] {
  return elements as readonly object[] as readonly OrderedExcalidrawElement[];
}

/** The pictures of a scene as the whiteboard takes them. */
export function whiteboardFiles({ files = {} }: Pick<DrawingScene, 'files'>): BinaryFiles {
  return files as object as BinaryFiles;
}

// Written and read

export async function readDrawingPng(blob: Blob): Promise<DrawingScene> {
  if (blob.size > MAX_DRAWING_BYTES) throw drawingError('readTooLarge');
  const file = new File([blob], translateNow('editor.drawing.fileName'), { type: 'image/png' });
  const { elements, appState, files } = await loadFromBlob(file, null, null);
  const pictures = Object.values(files).map(
    ({ id, mimeType, dataURL, created }) => [id, { id, mimeType, dataURL, created }] as const,
  );
  const scene: DrawingScene = {
    elements,
    background: appState.viewBackgroundColor || drawingPalette().paper,
    ...(pictures.length > 0 && { files: Object.fromEntries(pictures) }),
  };
  validateDrawingScene(scene);
  return scene;
}

/** The picture of a scene, from which the same scene was read again. `reduce` makes a large one smaller. */
export async function exportDrawingPng(scene: DrawingScene, reduce = false): Promise<Blob> {
  validateDrawingScene(scene);
  await ensureDrawingFont();
  // The whiteboard would draw deleted ones, too.
  const elements = whiteboardElements(scene.elements).filter(({ isDeleted }) => !isDeleted);
  const [left, top, right, bottom] = getCommonBounds(elements);
  const side = Math.max(right - left, bottom - top) + 2 * PADDING;
  if (!Number.isFinite(side) || (side > MAX_SIDE && !reduce)) throw drawingError('tooLarge', 'too-large');
  const scale = Math.min(SHARPNESS, MAX_SIDE / side);
  const png = await exportToBlob({
    elements,
    files: whiteboardFiles(scene),
    exportPadding: PADDING,
    appState: {
      viewBackgroundColor: scene.background,
      exportBackground: true,
      exportWithDarkMode: false,
      exportEmbedScene: true,
    },
    getDimensions: (width: number, height: number) => ({
      width: Math.round(width * scale),
      height: Math.round(height * scale),
      scale,
    }),
  });
  const written = await readDrawingPng(png);
  if (essence(written) !== essence(scene)) throw drawingError('verifyScene');
  return png;
}

/** The parts of a scene that must be the same after it was written and read. */
function essence({ elements, background }: DrawingScene): string {
  // Reading drops what nobody can see, such as a stroke that never went anywhere.
  const read = restoreElements(whiteboardElements(elements), null, { repairBindings: true });
  const seen = read.filter(({ isDeleted }) => !isDeleted);
  return JSON.stringify([background, seen.map((element) => JSON.stringify(element, COMPARED))]);
}

/** A picture as the ground to draw on. */
export async function sceneFromImage(bytes: Uint8Array<ArrayBuffer>): Promise<DrawingScene> {
  if (bytes.length > MAX_DRAWING_BYTES) throw drawingError('readTooLarge');
  const { paper } = drawingPalette();
  const { dataURL, width, height } = await asJpeg(bytes, paper);
  const shown = Math.min(1, MAX_SHOWN_SIDE / Math.max(width, height));
  const id = crypto.randomUUID();
  const elements = convertToExcalidrawElements([
    {
      type: 'image',
      x: 0,
      y: 0,
      width: Math.round(width * shown),
      height: Math.round(height * shown),
      fileId: id as FileId,
      status: 'saved',
      locked: true,
    },
  ]);
  const file: DrawingFile = { id, mimeType: 'image/jpeg', dataURL, created: Date.now() };
  return { elements: structuredClone(elements), background: paper, files: { [id]: file } };
}

async function asJpeg(bytes: Uint8Array<ArrayBuffer>, paper: string) {
  const bitmap = await createImageBitmap(new Blob([bytes])).catch(() => {
    throw drawingError('imageUnreadable');
  });
  const scale = Math.min(1, MAX_IMPORTED_SIDE / Math.max(bitmap.width, bitmap.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(bitmap.width * scale));
  canvas.height = Math.max(1, Math.round(bitmap.height * scale));
  const context = canvas.getContext('2d');
  if (context) {
    context.fillStyle = paper;
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  }
  bitmap.close();
  const dataURL = canvas.toDataURL('image/jpeg', 0.9);
  if (!context || !dataURL.startsWith('data:image/jpeg;base64,')) throw drawingError('imageUnreadable');
  return { dataURL, width: canvas.width, height: canvas.height };
}

// Font and colours

let font: Promise<unknown> | undefined;

/** Texts measured before the font is there would have another width afterwards. */
export async function ensureDrawingFont(): Promise<void> {
  await (font ??= loadFont());
}

async function loadFont(): Promise<void> {
  const face = new FontFace(DRAWING_FONT.name, `url(${geist})`, { weight: '100 900' });
  document.fonts.add(await face.load());
  await document.fonts.load(`20px ${DRAWING_FONT.name}`, 'Dibuja una idea');
}

export const DRAWING_COLORS = ['ink', 'indigo', 'green', 'red'] as const;

/** The colours in the order of their names. */
export function drawingPalette(): { readonly paper: string; readonly colors: readonly string[] } {
  const style = getComputedStyle(document.documentElement);
  const colorOf = (name: string) => style.getPropertyValue(`--qv-drawing-${name}`).trim();
  return { paper: colorOf('paper'), colors: DRAWING_COLORS.map(colorOf) };
}
