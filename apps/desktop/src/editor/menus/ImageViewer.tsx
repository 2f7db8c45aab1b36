/** Shows the pictures of a note large, one after another. */
import { useLayoutEffect, useRef, useState } from 'react';
import { clamp } from '@/domain/numbers';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { Modal } from '@/ui/Modal';
import type { GalleryRequest } from '../plugins/images/image-services';
import './ImageViewer.css';

interface ImageViewerProps {
  /**
   * The picture to start with comes from the request. From then on the viewer keeps its own index,
   * so a later change of the request's index moves nothing.
   */
  readonly gallery: GalleryRequest;
  readonly onClosed: () => void;
}

const ZOOM_STEP = 1.25;
const MOST_ZOOM = 8;
/**
 * In fractions and not pixels, so that the point stays meaningful when zooming changes the size of
 * what scrolls.
 */
const CENTRE = { x: 0.5, y: 0.5 };

export function ImageViewer({ gallery: { items, index: first }, onClosed }: ImageViewerProps) {
  const t = useT();
  const [index, setIndex] = useState(first);
  const [zoom, setZoom] = useState(1);
  // Closing takes two steps: this turns false first, and the owner hears `onClosed` only once the
  // modal has finished its exit.
  const [isOpen, setOpen] = useState(true);
  // Holds the address that failed and not a plain flag, so stepping to another picture shows that
  // one without any reset.
  const [failed, setFailed] = useState<string | null>(null);
  const pane = useRef<HTMLDivElement>(null);
  /** The place of the picture in the middle of the pane, in fractions of it. It stays there while the person zooms. */
  const middle = useRef(CENTRE);
  // Runs after the new size is laid out and before it is painted, so no jump is seen. With a pane
  // 800 wide at zoom 2, the content is 1600 wide, and a middle of 0.5 gives 0.5 * 1600 - 400 =
  // 400.
  useLayoutEffect(() => {
    const { current } = pane;
    if (!current) return;
    current.scrollLeft = middle.current.x * current.scrollWidth - current.clientWidth / 2;
    current.scrollTop = middle.current.y * current.scrollHeight - current.clientHeight / 2;
  }, [zoom]);
  const item = items[index];
  // An empty gallery or an index outside it draws nothing. This has to come after the hooks, which
  // must run in the same order in every render.
  if (!item) return null;

  const step = (by: number) => {
    // Wraps round at both ends. The length is added because a remainder in JavaScript keeps the
    // minus sign: of three pictures, one step back from 0 gives (0 - 1 + 3) % 3 = 2.
    setIndex((index + by + items.length) % items.length);
    setZoom(1);
    // Set before the next render, so that the layout effect centres the new picture if the zoom
    // changes back to 1.
    middle.current = CENTRE;
  };
  // Ends exactly on 1 or 8, which the zoom buttons rely on when they compare with these values to
  // disable themselves. From 1, nine steps reach about 7.45, and the tenth would be 9.31 but stops
  // at 8.
  const zoomBy = (factor: number) => setZoom(clamp(zoom * factor, 1, MOST_ZOOM));
  const keys: Readonly<Record<string, () => void>> = {
    ArrowLeft: () => step(-1),
    ArrowRight: () => step(1),
    '+': () => zoomBy(ZOOM_STEP),
    '=': () => zoomBy(ZOOM_STEP),
    '-': () => zoomBy(1 / ZOOM_STEP),
  };
  const caption = item.title || item.alt;
  return (
    <Modal
      open={isOpen}
      size="full"
      ariaLabel={t('imageViewer.title')}
      testId="image-viewer"
      className="qv-image-viewer"
      initialFocus={pane}
      onClose={() => setOpen(false)}
      onExitComplete={onClosed}
    >
      <div
        ref={pane}
        className="qv-image-viewer-pane"
        tabIndex={-1}
        onScroll={({
          currentTarget: { scrollLeft, scrollTop, clientWidth, clientHeight, scrollWidth, scrollHeight },
        }) => {
          const [x, y] = [scrollLeft + clientWidth / 2, scrollTop + clientHeight / 2];
          middle.current = { x: x / scrollWidth, y: y / scrollHeight };
        }}
        onKeyDown={(event) => {
          // Keys without an entry keep their usual effect. For the others it is prevented, or an
          // arrow would also scroll the enlarged picture.
          const act = Object.hasOwn(keys, event.key) ? keys[event.key] : undefined;
          if (!act) return;
          event.preventDefault();
          act();
        }}
      >
        {failed === item.src ? (
          <p role="alert">{t('imageViewer.failed')}</p>
        ) : (
          <img
            key={item.id}
            src={item.src}
            alt={item.alt}
            style={{ inlineSize: `${zoom * 100}%`, blockSize: `${zoom * 100}%` }}
            onDoubleClick={() => setZoom(zoom === 1 ? 2 : 1)}
            onError={() => setFailed(item.src)}
          />
        )}
      </div>
      <footer>
        <p aria-live="polite">
          {items.length > 1 && <span>{t('imageViewer.place', { index: index + 1, total: items.length })}</span>}
          {caption}
        </p>
        {items.length > 1 && (
          <>
            <Button
              size="icon"
              variant="ghost"
              leftIcon="chevron_left"
              title={t('imageViewer.previous')}
              onClick={() => step(-1)}
            />
            <Button
              size="icon"
              variant="ghost"
              leftIcon="chevron_right"
              title={t('imageViewer.next')}
              onClick={() => step(1)}
            />
          </>
        )}
        <Button
          size="icon"
          variant="ghost"
          leftIcon="remove"
          title={t('imageViewer.zoomOut')}
          disabled={zoom === 1}
          onClick={() => zoomBy(1 / ZOOM_STEP)}
        />
        <Button
          size="icon"
          variant="ghost"
          leftIcon="add"
          title={t('imageViewer.zoomIn')}
          disabled={zoom === MOST_ZOOM}
          onClick={() => zoomBy(ZOOM_STEP)}
        />
        <Button
          size="icon"
          variant="ghost"
          leftIcon="close"
          title={t('imageViewer.close')}
          onClick={() => setOpen(false)}
        />
      </footer>
    </Modal>
  );
}
