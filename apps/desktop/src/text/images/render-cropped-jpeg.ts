/** Makes a picture of the part of another one that a frame shows. */
import { type CropState, cropOutputSize, cropSourceRect, type Size } from './crop-geometry';

export interface ImageCropTarget {
  /** The frame's width by its height. */
  readonly aspect: number;
  readonly shape: 'rect' | 'circle';
  readonly maxOutputWidth: number;
  /** From 0 to 1. */
  readonly jpegQuality: number;
}

interface FramedSource {
  readonly source: CanvasImageSource;
  readonly image: Size;
  readonly frame: Size;
  readonly state: CropState;
}

/** Draws the visible part as a JPEG, in a data URL. What is transparent becomes white. */
export function renderCroppedJpeg({ source, image, frame, state }: FramedSource, target: ImageCropTarget): string {
  const { sx, sy, sw, sh } = cropSourceRect(image, frame, state, state.zoom);
  const canvas = Object.assign(document.createElement('canvas'), cropOutputSize(target));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('canvas unavailable');
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(source, sx, sy, sw, sh, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', target.jpegQuality);
}
