/** Where the handle stands: in the margin, at the height of the block's first line. */

const SIZE = 22;
const GAP = 4;
const MARGIN = 40;
const FIRST_LINE = 'p, h1, h2, h3, h4, h5, h6';

/**
 * `host` is the positioned element that holds the handle. False when there is no room for it, unless it may cover the
 * beginning of the block.
 */
export function placeBlockHandle(
  handle: HTMLElement,
  host: HTMLElement,
  editor: HTMLElement,
  block: HTMLElement,
  mayCover = false,
): boolean {
  // Where lines begin at the right all is counted from there, and grows to the left.
  const isReversed = getComputedStyle(block).direction === 'rtl';
  const startOf = (element: Element) => {
    const { left, right } = element.getBoundingClientRect();
    return isReversed ? -right : left;
  };
  const outermost = startOf(editor) - Math.min(MARGIN, startOf(editor) - clippedStart(host, isReversed));
  let start = startOf(block) - GAP - SIZE;
  const foldButton = block.querySelector(':scope > .qv-h-fold');
  if (foldButton) {
    start = Math.min(start, startOf(foldButton) - SIZE);
    if (start < outermost && !mayCover) return false;
  }
  start = Math.max(start, outermost);
  if (start + SIZE > startOf(block) && !mayCover) return false;
  // Code has its own controls above the first line, and the handle stands beside those.
  const line = block.querySelector<HTMLElement>(FIRST_LINE) ?? block;
  const lineHeight = Number.parseFloat(getComputedStyle(line).lineHeight);
  const inset = line.getBoundingClientRect().top - block.getBoundingClientRect().top;
  // A divider is lower than a line.
  const offset = Number.isNaN(lineHeight) ? 0 : inset + (Math.min(lineHeight, line.offsetHeight) - SIZE) / 2;
  const left = isReversed ? -start - SIZE : start;
  handle.style.left = `${left - host.getBoundingClientRect().left - host.clientLeft}px`;
  // A block that is still sliding to its place has this height already.
  handle.style.top = `${editor.offsetTop + editor.clientTop + block.offsetTop + offset}px`;
  return true;
}

/** Where a pane around the editor, or the window, cuts off what stands further out. */
function clippedStart(element: HTMLElement, isReversed: boolean): number {
  for (let at: HTMLElement | null = element; at; at = at.parentElement) {
    if (getComputedStyle(at).overflowX === 'visible') continue;
    const left = at.getBoundingClientRect().left + at.clientLeft;
    return isReversed ? -left - at.clientWidth : left;
  }
  return isReversed ? -document.documentElement.clientWidth : 0;
}
