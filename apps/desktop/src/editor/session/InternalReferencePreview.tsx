/** The button beside a link to a place of the workspace that opens the place. It says where the link leads. */
import type { InternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { clamp } from '@/domain/numbers';
import { useT } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { usePressOutside } from '@/ui/floating/press-outside';
import { referencePresentation } from '@/workspace/references/presentation';

export interface LinkedReference {
  readonly anchor: HTMLAnchorElement;
  readonly reference: InternalReference;
}

interface PreviewProps {
  readonly link: LinkedReference;
  readonly frameRef: RefObject<HTMLElement | null>;
  readonly onOpen: () => void;
  readonly onClose: () => void;
}

export function InternalReferencePreview({ link, frameRef, onOpen, onClose }: PreviewProps) {
  const { anchor, reference } = link;
  const t = useT();
  const box = useRef<HTMLDivElement>(null);
  usePressOutside(true, (pressed) => [box.current, anchor].some((own) => own?.contains(pressed)), onClose);

  const [place, setPlace] = useState<CSSProperties>();
  useLayoutEffect(() => {
    if (frameRef.current && box.current) setPlace(placeBeside(anchor, frameRef.current, box.current));
  }, [anchor, frameRef]);

  const label = anchor.textContent.trim() || referencePresentation(reference).typeLabel;
  const open = t('entity.action.open');
  return (
    <div ref={box} role="dialog" className="qv-internal-ref-preview" aria-label={`${open}: ${label}`} style={place}>
      <Button variant="outline" size="sm" rightIcon="north_east" aria-label={`${open} ${label}`} onClick={onOpen}>
        <span>{`${open} ${label}`}</span>
      </Button>
    </div>
  );
}

const GAP = 4;
/** Between the middle of the button and the sides of the frame. */
const MARGIN = 48;

/** Places the preview above the link, or below one at the top of the window, in positions of the frame. */
function placeBeside(anchor: Element, frame: Element, { offsetHeight }: HTMLElement): CSSProperties {
  const around = frame.getBoundingClientRect();
  const { left, width, top, bottom } = anchor.getBoundingClientRect();
  const middle = clamp(left + width / 2 - around.left, MARGIN, Math.max(MARGIN, around.width - MARGIN));
  const above = top - GAP - offsetHeight;
  return { left: middle, top: (above < 0 ? bottom + GAP : above) - around.top };
}
