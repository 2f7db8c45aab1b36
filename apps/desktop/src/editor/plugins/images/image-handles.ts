/** The handles at the edges of a picture: they resize it, or cut at it while Control is held, by pointer or by arrow keys. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { dragImageCropEdge, type ImageEdge, resizeCroppedImage } from '@/text/images/crop-geometry';
import { hasImageCrop, type ImageCropGeometry, imageCropLayout, MAX_IMAGE_WIDTH } from '@/text/images/image-crop';
import type { NoteImage } from '@/text/images/note-image';
import { keepTexts } from '../../document/control-texts';
import { type PointerDrag, startPointerDrag } from '../../drag/pointer-drag';
import type { MeasuredImage } from './measure-image';

/** What the handles need of the picture that they belong to. */
interface ResizablePicture {
  /** Null while it can't be resized. */
  measure(): MeasuredImage | null;
  /** Shows a size that isn't in the note yet; null shows the note's again. */
  preview(geometry: ImageCropGeometry | null): void;
  commit(geometry: ImageCropGeometry): void;
  /** How the drag that runs is to be shown; null is none. */
  showDrag(mode: DragMode | null): void;
}

type DragMode = 'resize' | 'crop';

interface ImageHandles {
  readonly elements: readonly HTMLElement[];
  /** Tells assistive technology the size that each handle controls. */
  describe(image: NoteImage): void;
  isDragging(): boolean;
  cancel(): void;
}

/**
 * The first key of a pair moves the edge left or up, the second right or down; pressKey takes the
 * sign of its step from this order.
 */
const EDGES: Readonly<Record<ImageEdge, { readonly label: TextKey; readonly keys: readonly [string, string] }>> = {
  left: { label: 'editor.image.resizeLeft', keys: ['ArrowLeft', 'ArrowRight'] },
  right: { label: 'editor.image.resizeRight', keys: ['ArrowLeft', 'ArrowRight'] },
  top: { label: 'editor.image.resizeTop', keys: ['ArrowUp', 'ArrowDown'] },
  bottom: { label: 'editor.image.resizeBottom', keys: ['ArrowUp', 'ArrowDown'] },
};

/** In pixels of the screen. */
const KEY_STEP = 10;
/** A pull that is shorter, in pixels of the picture, was a press. */
const LEAST_PULL = 0.5;

/**
 * At most one drag is remembered for all four handles. Moves only go to the preview; the note is
 * written on a drop or by an arrow key.
 */
export function imageHandles(target: ResizablePicture): ImageHandles {
  let drag: PointerDrag | null = null;

  const pull = (edge: ImageEdge, press: PointerEvent) => {
    // Measured once, at the press of the main button. Each move starts again from this geometry
    // and not from the last preview, so rounding doesn't add up.
    const measured = press.button === 0 ? target.measure() : null;
    if (!measured) return;
    press.preventDefault();
    // Fixed for the whole drag: pressing or releasing Control later doesn't switch between
    // resizing and cropping.
    const mode: DragMode = press.ctrlKey ? 'crop' : 'resize';
    let pulled: ImageCropGeometry | null = null;
    drag = startPointerDrag(press, {
      claimEscape: true,
      cursor: isSideways(edge) ? 'ew-resize' : 'ns-resize',
      onStart: () => target.showDrag(mode),
      onMove: ({ dx, dy }) => {
        // From pixels of the screen to pixels of the picture: at a scaleX of 0.5, a dx of 30 is a
        // pull of 60.
        const by = { x: dx / measured.scaleX, y: dy / measured.scaleY };
        const next = change(measured, edge, mode, by);
        target.preview(next);
        // Set back to null when the pointer returns to where it began, so a drop there leaves the
        // note as it is. Pulls of 0.4 and 0.2 count as a press, 0.4 and 0.5 don't.
        pulled = Math.max(Math.abs(by.x), Math.abs(by.y)) < LEAST_PULL ? null : next;
      },
      onDrop: () => {
        // What is committed shows at once.
        drag = null;
        // Even a press may have drawn a preview that differs by a fraction, so the picture is
        // drawn from the note again.
        if (pulled) target.commit(pulled);
        else target.preview(null);
      },
      onCancel: () => target.preview(null),
      // A cancelled drag is forgotten only here, as onCancel just restores the picture. Without
      // this, isDragging would stay true.
      onEnd: () => {
        drag = null;
        target.showDrag(null);
      },
    });
  };

  const pressKey = (edge: ImageEdge, event: KeyboardEvent) => {
    // Keys that don't belong to this edge give -1 and go on untouched, such as the up arrow on the
    // left handle.
    const index = EDGES[edge].keys.indexOf(event.key);
    const measured = index < 0 ? null : target.measure();
    if (!measured) return;
    event.preventDefault();
    // Acts like a drag of 10 pixels on the screen, which at a scale of 0.5 is 20 in the picture.
    // There is no preview: each key press goes straight into the note.
    const step = index === 0 ? -KEY_STEP : KEY_STEP;
    const by = { x: step / measured.scaleX, y: step / measured.scaleY };
    target.commit(change(measured, edge, event.ctrlKey ? 'crop' : 'resize', by));
  };

  const handles = (Object.keys(EDGES) as ImageEdge[]).map((edge) => {
    const element = document.createElement('span');
    element.className = `qv-image-handle qv-image-handle--${edge}`;
    element.role = 'separator';
    // The orientation is that of the line, not of the movement: the bar at the left edge stands
    // upright and is moved sideways.
    element.ariaOrientation = isSideways(edge) ? 'vertical' : 'horizontal';
    keepTexts(element, () => (element.title = element.ariaLabel = translateNow(EDGES[edge].label)));
    element.addEventListener('pointerdown', (press) => pull(edge, press));
    // On a Mac, Control with a click asks for the context menu, which would get in the way of
    // cropping.
    element.addEventListener('contextmenu', (event) => event.preventDefault());
    element.addEventListener('keydown', (event) => pressKey(edge, event));
    return { edge, element };
  });

  return {
    elements: handles.map(({ element }) => element),
    describe: (image) => {
      for (const { edge, element } of handles) describeSize(element, sizeAlong(edge, image));
    },
    isDragging: () => drag !== null,
    cancel: () => drag?.cancel(),
  };
}

function isSideways(edge: ImageEdge): boolean {
  return edge === 'left' || edge === 'right';
}

function change(
  { geometry }: MeasuredImage,
  edge: ImageEdge,
  mode: DragMode,
  by: { readonly x: number; readonly y: number },
): ImageCropGeometry {
  return (mode === 'crop' ? dragImageCropEdge : resizeCroppedImage)(geometry, edge, by.x, by.y);
}

/**
 * With a crop the visible part counts, not the whole picture. Without a crop, or with one side
 * unknown, it is the stored side, which may be null: a picture with only a width of 400 gives 400
 * at the left and null at the top.
 */
function sizeAlong(edge: ImageEdge, { width, height, crop }: NoteImage): number | null {
  if (width === null || height === null || !hasImageCrop(crop)) return isSideways(edge) ? width : height;
  const { visibleWidth, visibleHeight } = imageCropLayout({ width, height, crop });
  return isSideways(edge) ? visibleWidth : visibleHeight;
}

/**
 * A separator that can be focused needs a number, so an unknown size is given as 0 along with a
 * text that says it is automatic. A known one is rounded and at least 1: 412.6 becomes 413, and
 * 0.3 becomes 1. Null removes the text, so that the number is read out.
 */
function describeSize(handle: HTMLElement, size: number | null): void {
  handle.ariaValueMin = size === null ? '0' : '1';
  handle.ariaValueMax = String(MAX_IMAGE_WIDTH);
  handle.ariaValueNow = size === null ? '0' : String(Math.max(1, Math.round(size)));
  handle.ariaValueText = size === null ? translateNow('editor.image.automaticSize') : null;
}
