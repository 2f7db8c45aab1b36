/** Frames a picture of the note: the dialog shows the part that shows in the note, and the note then shows what was chosen. */
import { useEffect, useEffectEvent, useState } from 'react';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import {
  cropToPlacement,
  framingToCropGeometry,
  type ImagePlacement,
  placementToCropGeometry,
} from '@/text/images/crop-geometry';
import { MAX_CROP_ZOOM } from '@/text/images/image-crop';
import { type DrawableImage, loadImageElement, loadImageSource } from '@/text/images/load-image-source';
import { framingOf, readImageNode, sizeAttrs } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';
import { applyAsOwnStep, updateAttributes } from '../document/changes';
import { ImageCropModal } from '../plugins/images/ImageCropModal';
import type { ImageCropRequest } from '../plugins/images/image-services';

interface ImageFramingProps {
  readonly request: ImageCropRequest;
  readonly onClosed: () => void;
}

type Loaded = DrawableImage & { readonly revoke?: () => void };

/** A picture that is there to be framed; `placement` is how it lies in the note. */
interface ShownImage {
  readonly image: Loaded;
  readonly placement: ImagePlacement;
}

export function ImageFraming({ request, onClosed }: ImageFramingProps) {
  const [loaded, setLoaded] = useState<ShownImage | null>(null);
  const [isOpen, setOpen] = useState(true);
  const fail = useEffectEvent((failure: unknown) => {
    reportError('editor.imageCrop.load', failure);
    onClosed();
  });
  useEffect(() => {
    let isAwaited = true;
    const loading = load(request.src);
    loading.then(
      (image) => isAwaited && setLoaded({ image, placement: shownPlacement(request, image) }),
      (failure: unknown) => isAwaited && fail(failure),
    );
    return () => {
      isAwaited = false;
      loading.then(({ revoke }) => revoke?.(), ignoreReported);
    };
  }, [request]);

  if (!loaded) return null;
  const { image, placement } = loaded;
  const { width, height, source } = image;
  const aspect = request.aspect ?? width / height;
  return (
    <ImageCropModal
      open={isOpen}
      source={source}
      imageWidth={width}
      imageHeight={height}
      target={{ aspect, shape: 'rect', maxOutputWidth: 1920, jpegQuality: 0.84 }}
      initialPlacement={placement}
      maxZoom={Math.max(MAX_CROP_ZOOM, placement.zoom)}
      renderOutput={false}
      onCancel={() => setOpen(false)}
      onConfirm={(_dataUrl, chosen) => {
        store(request, image, aspect, chosen);
        setOpen(false);
      }}
      onExitComplete={onClosed}
    />
  );
}

const ignoreReported = (): void => {};

/** Loads a picture for drawing. If its bytes can't be read, the element that the note shows will do. */
function load(src: string): Promise<Loaded> {
  return loadImageSource(src).catch(() => loadImageElement(src));
}

/** A stored framing names the point that keeps its place; the dialog wants the one in the middle. */
function shownPlacement({ node, displayWidth, placement }: ImageCropRequest, natural: Loaded): ImagePlacement {
  const framing = framingOf(readImageNode(node));
  return framing ? cropToPlacement(framingToCropGeometry(natural, { displayWidth, ...framing })).placement : placement;
}

function store(request: ImageCropRequest, natural: Loaded, aspect: number, placement: ImagePlacement): void {
  const { view, displayWidth } = request;
  const position = placeOf(request);
  const node = position === null ? null : view.state.doc.nodeAt(position);
  if (position === null || !node) throw new PersonFacingError(translateNow('txtc.image.saveFailed'));
  const crop = placementToCropGeometry(natural, { displayWidth, aspect, placement });
  applyAsOwnStep(view, ({ tr }) => {
    updateAttributes(tr, position, node, sizeAttrs(crop));
    return tr;
  });
}

/** Where the picture lies by now. Null when it is gone. */
function placeOf({ view, pos, node: picture }: ImageCropRequest): number | null {
  let place: number | null = null;
  view.state.doc.descendants((node, position) => {
    const isThere = position === pos && isNode(node, 'image') && node.attrs.src === picture.attrs.src;
    if (node === picture) place = position;
    else if (isThere) place ??= position;
  });
  return place;
}
