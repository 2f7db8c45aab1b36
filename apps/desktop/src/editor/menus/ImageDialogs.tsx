/** The dialogs that a picture of the note opens: all pictures shown large, and its framing. Each is loaded on first use. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { lazy, Suspense, useEffect, useState } from 'react';
import {
  type GalleryRequest,
  type ImageCropRequest,
  setImageCropOpener,
  setImageGalleryOpener,
} from '../plugins/images/imageServices';

const ImageViewer = lazy(async () => ({ default: (await import('./ImageViewer')).ImageViewer }));
const ImageFraming = lazy(async () => ({ default: (await import('./ImageFraming')).ImageFraming }));

interface ImageDialogsProps {
  readonly view: EditorView;
  readonly readOnly: boolean;
}

export function ImageDialogs({ view, readOnly }: ImageDialogsProps) {
  const [gallery, setGallery] = useState<GalleryRequest | null>(null);
  const [framing, setFraming] = useState<ImageCropRequest | null>(null);
  useEffect(() => {
    setImageGalleryOpener(view, setGallery);
    return () => setImageGalleryOpener(view, null);
  }, [view]);
  useEffect(() => {
    if (readOnly) return undefined;
    setImageCropOpener(view, setFraming);
    return () => setImageCropOpener(view, null);
  }, [view, readOnly]);

  return (
    <Suspense>
      {gallery && <ImageViewer gallery={gallery} onClosed={() => setGallery(null)} />}
      {framing && <ImageFraming request={framing} onClosed={() => setFraming(null)} />}
    </Suspense>
  );
}
