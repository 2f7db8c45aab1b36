/**
 * Leads a panel's reader through a preview: marks the blocks of a rearranged proposal by the section that they come from,
 * and brings what the panel speaks of into view, with a flash. Both are set for the page and hold until the review is over.
 */
import { findScrollContainer } from '../../../scroll/editor-caret-scroll';
import { STORED_SRC_ATTR } from '../view/rendered-text';
import { reviewCleared } from '../review-events';
import { comparedText, type ComparedText, matchesNeedle, needlesOf } from './needles';
import { firstConnectedDocumentPreview, resultOf } from './preview-registry';

export interface RearrangeSection {
  readonly id: string;
  readonly items: readonly {
    readonly blockId: string;
    /** A short text of the block. */
    readonly preview: string;
    readonly imageSrcs?: readonly string[];
  }[];
}

export interface PreviewFocusTarget {
  readonly blockIds?: readonly string[];
  readonly imageSrcs?: readonly string[];
  readonly query?: string;
}

const BLOCKS = 'li, p, h1, h2, h3, h4, h5, h6, blockquote, figure';
const HEADINGS = 'h1, h2, h3, h4, h5, h6';
const BLOCK_ID = 'data-rearrange-block-id';
const SECTION = 'data-rearrange-section';
const ITEM = 'qv-review-preview-item';
const FLASH = 'qv-review-preview-flash';
/** More blocks say nothing about a place. */
const MOST_BLOCKS = 4;
/** A preview is built before it is put on the page. */
const MOST_FRAMES = 16;

let sections: readonly RearrangeSection[] = [];
let target: PreviewFocusTarget | null = null;
let focused: { readonly preview: WeakRef<Element>; readonly key: string } | null = null;
let generation = 0;

reviewCleared.listen(() => {
  sections = [];
  target = focused = null;
});

export function setRearrangeSections(given: readonly RearrangeSection[]): void {
  sections = given;
  refreshShown();
}

/** The same target is shown once, until there was another one. */
export function setPreviewFocus(given: PreviewFocusTarget | null): void {
  target = given;
  refreshShown();
}

function refreshShown(): void {
  const preview = firstConnectedDocumentPreview()?.closest('.qv-diff-document-preview');
  if (preview) refreshDocumentPreview(preview);
}

export function refreshDocumentPreview(preview: Element): void {
  generation += 1;
  const own = generation;
  let frames = 0;
  const refresh = () => {
    if (own !== generation) return;
    if (preview.isConnected) show(preview);
    else if (frames++ < MOST_FRAMES) requestAnimationFrame(refresh);
  };
  refresh();
}

function show(preview: Element): void {
  const result = resultOf(preview);
  annotate(result);
  if (!target || !canBeFocused(target)) return;
  const key = keyOf(target);
  if (focused?.key === key && focused.preview.deref() === preview) return;
  focused = { preview: new WeakRef(preview), key };
  const elements = elementsOf(result, target);
  flash(preview, elements);
  if (elements[0]) centerInPreview(elements[0]);
}

function annotate(result: Element): void {
  for (const marked of result.querySelectorAll(`[${BLOCK_ID}]`)) {
    marked.classList.remove(ITEM);
    marked.removeAttribute(BLOCK_ID);
    marked.removeAttribute(SECTION);
  }
  const used = new Map<Element, string>();
  const mark = (element: Element, blockId: string, sectionId: string) => {
    used.set(element, blockId);
    element.classList.add(ITEM);
    element.setAttribute(BLOCK_ID, blockId);
    element.setAttribute(SECTION, sectionId);
  };
  const units = sections.length > 0 ? unitsOf(result) : [];
  for (const { id, items } of sections) {
    // A short text could be found in the block of a longer one.
    for (const { blockId, preview, imageSrcs = [] } of items.toSorted((a, b) => b.preview.length - a.preview.length)) {
      const needles = needlesOf(preview);
      const unit = units.find(({ element, text }) => !used.has(element) && matchesAny(text, needles));
      if (unit) mark(unit.element, blockId, id);
      for (const container of imageContainers(result, imageSrcs)) {
        if ((used.get(container) ?? blockId) === blockId) mark(container, blockId, id);
      }
    }
  }
}

interface Unit {
  readonly element: Element;
  readonly text: ComparedText;
}

/** The blocks that can be meant: whole items of lists, but no headings. */
function unitsOf(result: Element): Unit[] {
  const elements = new Set([...result.querySelectorAll(BLOCKS)].map((block) => block.closest('li') ?? block));
  return [...elements]
    .filter((element) => !element.matches(HEADINGS))
    .map((element) => ({ element, text: comparedText(element.textContent ?? '') }));
}

function matchesAny(text: ComparedText, needles: readonly string[]): boolean {
  return needles.some((needle) => matchesNeedle(text, needle));
}

function imageContainers(result: Element, srcs: readonly string[]): Element[] {
  if (srcs.length === 0) return [];
  const pictures = [...result.querySelectorAll('img')].filter((picture) =>
    [picture.getAttribute(STORED_SRC_ATTR), picture.getAttribute('src'), picture.src].some(
      (src) => src && srcs.includes(src),
    ),
  );
  return [...new Set(pictures.map((picture) => picture.closest('figure, p, li') ?? picture))];
}

function canBeFocused({ blockIds = [], imageSrcs = [], query = '' }: PreviewFocusTarget): boolean {
  const named = blockIds.length > 0 ? blockIds : imageSrcs;
  return query.trim() !== '' || (named.length > 0 && named.length <= MOST_BLOCKS);
}

function keyOf({ blockIds = [], imageSrcs = [], query = '' }: PreviewFocusTarget): string {
  return [blockIds.join('\0'), imageSrcs.join('\0'), query.trim()].join('|');
}

function elementsOf(result: Element, { blockIds = [], imageSrcs = [], query = '' }: PreviewFocusTarget): Element[] {
  const named = blockIds.flatMap((id) => [...result.querySelectorAll(`[${BLOCK_ID}="${CSS.escape(id)}"]`)]);
  const found = new Set([...named, ...imageContainers(result, imageSrcs)]);
  if (found.size > 0) return [...result.querySelectorAll('*')].filter((element) => found.has(element));
  const needles = needlesOf(query);
  const first = needles.length > 0 && unitsOf(result).find(({ text }) => matchesAny(text, needles));
  return first ? [first.element] : [];
}

function flash(preview: Element, elements: readonly Element[]): void {
  for (const element of preview.querySelectorAll(`.${FLASH}`)) element.classList.remove(FLASH);
  for (const element of elements) {
    // The browser starts an animation anew only when it has seen the element without it.
    void element.getBoundingClientRect();
    element.classList.add(ITEM, FLASH);
    element.addEventListener('animationend', () => element.classList.remove(FLASH), { once: true });
  }
}

/** Brings an element of a preview to the middle of what scrolls it: its own column, or the note's pane. */
export function centerInPreview(element: Element): void {
  const column = element.closest('.qv-diff-review-column');
  const scrolls = column && column.scrollHeight > column.clientHeight + 8;
  const scroller = scrolls ? column : findScrollContainer(element);
  if (!scroller || scroller === document.scrollingElement) {
    element.scrollIntoView({ block: 'center', behavior: 'instant' });
    return;
  }
  const [own, pane] = [element.getBoundingClientRect(), scroller.getBoundingClientRect()];
  if (own.width === 0 || own.height === 0) return;
  const distance = (own.top + own.bottom - pane.top - pane.bottom) / 2;
  if (Math.abs(distance) >= 2) scroller.scrollTop += distance;
}
