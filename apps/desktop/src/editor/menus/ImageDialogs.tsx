/** The dialogs that a picture of the note opens: all pictures shown large, and its framing. Each is loaded on first use. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { lazy, Suspense, useCallback, useEffect, useState } from 'react';
import {
  type GalleryRequest,
  type ImageCropRequest,
  setImageCropOpener,
  setImageGalleryOpener,
} from '../plugins/images/image-services';

const ImageViewer = lazy(async () => ({ default: (await import('./ImageViewer')).ImageViewer }));
const ImageFraming = lazy(async () => ({ default: (await import('./ImageFraming')).ImageFraming }));

interface ImageDialogsProps {
  readonly view: EditorView;
  readonly readOnly: boolean;
}

export function ImageDialogs({ view, readOnly }: ImageDialogsProps) {
  const [gallery, openGallery] = useRequest<GalleryRequest>();
  const [framing, openFraming] = useRequest<ImageCropRequest>();
  useEffect(() => {
    setImageGalleryOpener(view, openGallery);
    return () => setImageGalleryOpener(view, null);
  }, [view, openGallery]);
  useEffect(() => {
    if (readOnly) return undefined;
    setImageCropOpener(view, openFraming);
    return () => setImageCropOpener(view, null);
  }, [view, readOnly, openFraming]);

  return (
    <Suspense>
      {gallery && <ImageViewer key={gallery.number} gallery={gallery.request} onClosed={gallery.close} />}
      {framing && <ImageFraming key={framing.number} request={framing.request} onClosed={framing.close} />}
    </Suspense>
  );
}

interface Asked<Request> {
  readonly request: Request;
  /** Gives each request a dialog of its own: the one before may still be on its way out. */
  readonly number: number;
  /** Leaves a later request open. */
  readonly close: () => void;
}

function useRequest<Request>(): readonly [asked: Asked<Request> | null, open: (request: Request) => void] {
  const [asked, setAsked] = useState<Asked<Request> | null>(null);
  const open = useCallback((request: Request) => {
    const close = () => setAsked((latest) => (latest?.request === request ? null : latest));
    setAsked((before) => ({ request, number: (before?.number ?? 0) + 1, close }));
  }, []);
  return [asked, open];
}
