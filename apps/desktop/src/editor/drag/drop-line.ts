/** The line that shows where a dragged block will land. It belongs on the page's body while the drag runs. */
import { Z_INDEX } from '@quenvarlis/design-tokens';

/** In the window's pixels. */
export interface DropLine {
  readonly lineY: number;
  readonly left: number;
  readonly width: number;
}

/** How near its edges a page scrolls under a dragged block: less in a low one, so that there is a middle left to aim at. */
export const BLOCK_DRAG_EDGE_SCROLL = {
  edgeSize: (extent: number): number => Math.min(56, extent / 4),
  maxStep: 18,
};

export function createBlockDropIndicator(): HTMLElement {
  const line = document.createElement('div');
  line.className = 'qv-block-drop-indicator';
  line.style.zIndex = String(Z_INDEX.tooltip);
  line.hidden = true;
  return line;
}

/** Shows where a dragged block will land, or hides the line without a place. */
export function placeBlockDropIndicator(line: HTMLElement, place: DropLine | null | undefined): void {
  line.hidden = !place;
  if (!place) return;
  const { lineY, left, width } = place;
  Object.assign(line.style, { top: `${lineY}px`, left: `${left}px`, width: `${width}px` });
}
