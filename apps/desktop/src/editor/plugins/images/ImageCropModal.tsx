/**
 * Lets the person choose the part of a picture that shows: the frame stands still, and the picture moves and grows behind it.
 * The same part can be made into a picture of its own.
 */
import { type FormEvent, useId, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { clamp } from '@/domain/numbers';
import { reportError } from '@/foundation/failures/report-error';
import { useT } from '@/foundation/i18n/use-t';
import {
  clampCropPan,
  coverScale,
  type CropState,
  DEFAULT_IMAGE_PLACEMENT,
  type ImagePlacement,
  placementToFocal,
  placementToPan,
  type Size,
} from '@/text/images/crop-geometry';
import { MAX_CROP_ZOOM } from '@/text/images/image-crop';
import { type ImageCropTarget, renderCroppedJpeg } from '@/text/images/render-cropped-jpeg';
import { Button } from '@/ui/Button';
import { Modal } from '@/ui/Modal';
import { Slider } from '@/ui/Slider';
import { useCropGestures } from './use-crop-gestures';
import './ImageCropModal.css';

export interface ImageCropModalProps {
  readonly open: boolean;
  readonly source: CanvasImageSource;
  readonly imageWidth: number;
  readonly imageHeight: number;
  readonly target: ImageCropTarget;
  readonly initialPlacement?: ImagePlacement;
  /** Without it `onConfirm` gets an empty text in place of the picture. */
  readonly renderOutput?: boolean;
  readonly maxZoom?: number;
  readonly onConfirm: (dataUrl: string, placement: ImagePlacement) => void | Promise<void>;
  readonly onCancel: () => void;
  readonly onExitComplete?: () => void;
}

/**
 * Widths in CSS pixels. The height follows from the target's aspect in `frameOf`.
 */
const FRAME_WIDTHS = { rect: 760, circle: 320 } as const;
const LEAST_FRAME_HEIGHT = 32;

export function ImageCropModal({ open, target, onCancel, onExitComplete, ...form }: ImageCropModalProps) {
  const title = useId();
  return (
    <Modal
      open={open}
      size={target.shape === 'circle' ? 'md' : 'xl'}
      labelledBy={title}
      testId="image-crop"
      onClose={onCancel}
      onExitComplete={onExitComplete}
    >
      <CropForm {...form} target={target} titleId={title} onCancel={onCancel} />
    </Modal>
  );
}

type CropFormProps = Omit<ImageCropModalProps, 'open' | 'onExitComplete'> & { readonly titleId: string };

function CropForm({
  source,
  imageWidth,
  imageHeight,
  target,
  initialPlacement = DEFAULT_IMAGE_PLACEMENT,
  renderOutput = true,
  maxZoom = MAX_CROP_ZOOM,
  onConfirm,
  onCancel,
  titleId,
}: CropFormProps) {
  const t = useT();
  const { shape, aspect } = target;
  // Kept as one object between renders, because `start` depends on its identity: a fresh object
  // each time would make a fresh `start` and throw away what the person chose.
  const image = useMemo(() => ({ width: imageWidth, height: imageHeight }), [imageWidth, imageHeight]);
  const frame = useMemo(() => frameOf(shape, aspect), [shape, aspect]);
  const start = useMemo(
    () => placementToPan(image, frame, initialPlacement, maxZoom),
    [image, frame, initialPlacement, maxZoom],
  );
  /** Holds for the picture and the frame that it was made with. */
  const [chosen, setChosen] = useState({ start, state: start });
  // A choice counts only while `start` is the object it was made with. With another picture, frame
  // or placement the form falls back to the new `start` in the same render, without an effect. So
  // a caller that passes `initialPlacement` has to keep the same object between renders, or the
  // choice is lost.
  const state = chosen.start === start ? chosen.state : start;
  const setState = (next: CropState) => setChosen({ start, state: next });
  const [isBusy, setBusy] = useState(false);

  const canvas = useRef<HTMLCanvasElement>(null);
  // Runs before the browser paints, since `draw` empties the canvas when it sets the size, and an
  // empty frame could show otherwise.
  useLayoutEffect(() => {
    if (canvas.current) draw(canvas.current, source, image, frame, state);
  }, [source, image, frame, state]);

  const moveTo = (next: CropState) => setState(clampCropPan(image, frame, next));
  /** Zooms, and keeps the middle of the picture where it is. */
  const zoomTo = (wanted: number, { zoom: before, panX, panY } = state) => {
    const zoom = clamp(wanted, 1, maxZoom);
    const growth = zoom / before;
    moveTo({ zoom, panX: panX * growth, panY: panY * growth });
  };
  // Goes back to the default placement, not to the `initialPlacement` that the form opened with.
  const reset = () => setState(placementToPan(image, frame, DEFAULT_IMAGE_PLACEMENT, maxZoom));
  const gestures = useCropGestures(canvas, { state, moveTo, zoomTo, reset, frameWidth: frame.width });

  const isEmpty = imageWidth <= 0 || imageHeight <= 0;
  const confirm = async (event: FormEvent) => {
    event.preventDefault();
    // The form can also be submitted without the button, so both conditions are checked here
    // again.
    if (isBusy || isEmpty) return;
    setBusy(true);
    try {
      // Rendering happens inside the `try`, so its failure is reported just like a rejected
      // `onConfirm`. Either way the form stays usable; closing it is up to the caller through
      // `open`.
      const dataUrl = renderOutput ? renderCroppedJpeg({ source, image, frame, state }, target) : '';
      await onConfirm(dataUrl, placementToFocal(image, frame, state, maxZoom));
    } catch (failure) {
      reportError('imageCrop.render', failure);
    } finally {
      setBusy(false);
    }
  };

  return (
    <form className="qv-image-crop-form" onSubmit={(event) => void confirm(event)}>
      <h2 id={titleId}>{t('imageCrop.title')}</h2>
      <p>{t('imageCrop.instructions')}</p>
      <canvas
        ref={canvas}
        data-shape={shape}
        role="group"
        aria-label={t('imageCrop.instructions')}
        tabIndex={0}
        {...gestures}
      />
      <label>
        {t('imageCrop.zoom')}
        <Slider
          min={1}
          max={maxZoom}
          step={0.05}
          value={state.zoom}
          onChange={({ target: { value } }) => zoomTo(Number(value))}
        />
      </label>
      <footer>
        <Button variant="ghost" onClick={reset}>
          {t('imageCrop.reset')}
        </Button>
        <Button variant="outline" onClick={onCancel}>
          {t('editor.cancel')}
        </Button>
        <Button type="submit" loading={isBusy} disabled={isEmpty}>
          {t('imageCrop.confirm')}
        </Button>
      </footer>
    </form>
  );
}

/**
 * An aspect of 2 gives a rect of 760 by 380. An aspect of 40 would give a height of 19, which is
 * raised to 32, so such a frame no longer has the exact aspect.
 */
function frameOf(shape: ImageCropTarget['shape'], aspect: number): Size {
  const width = FRAME_WIDTHS[shape];
  return { width, height: Math.max(LEAST_FRAME_HEIGHT, Math.round(width / aspect)) };
}

function draw(canvas: HTMLCanvasElement, source: CanvasImageSource, image: Size, frame: Size, state: CropState): void {
  const sharpness = window.devicePixelRatio;
  // With a pixel ratio of 2, a frame of 760 by 380 gets 1520 by 760 pixels. Setting the size also
  // resets the context, so the scaling below doesn't add up from one drawing to the next.
  Object.assign(canvas, { width: frame.width * sharpness, height: frame.height * sharpness });
  const context = canvas.getContext('2d');
  if (!context) return;
  context.scale(sharpness, sharpness);
  const scale = coverScale(image, frame) * state.zoom;
  const [width, height] = [image.width * scale, image.height * scale];
  // Clamped here too, because `start` reaches the canvas without passing through `moveTo`.
  const { panX, panY } = clampCropPan(image, frame, state);
  // A pan of 0 centres the picture: 1000 wide in a frame of 760, its left edge lies at -120. A
  // panX of 50 moves it right to -70.
  context.drawImage(source, (frame.width - width) / 2 + panX, (frame.height - height) / 2 + panY, width, height);
}
