/**
 * What a person keeps of a preview, to speak about it: passages that they select, and blocks and pictures that they press;
 * several with Ctrl or Cmd held. The kept text is one for the page, and a panel quotes it.
 */
import type { TextRange } from '@/domain/text-ranges';
import { joinTextAndImageMarkdown } from '../../../markdown/image-markdown';
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import { renderedImageMarkdown } from '../view/rendered-text';
import { reviewEvent } from '../review-events';
import { textNodes, unwrap, wrapText } from './marked-text';

const TEXT_BLOCKS = 'p, li, h1, h2, h3, h4, h5, h6, blockquote, figure';
const IMAGE_BLOCKS = 'img, .qv-image-wrapper, figure';
const KEPT_CLASS = 'qv-review-kept-selection';
const KEPT_TEXT = 'mark[data-review-kept-selection]';
const KEPT = `${KEPT_TEXT}, .${KEPT_CLASS}`;

/** Tells the kept text whenever it changes. */
export const keptTextChanged = reviewEvent<string>();

let keptText = '';

/** The kept text, for the panel that quotes it. It outlives the preview that it was kept from. */
export function keptSelectionText(): string {
  return keptText;
}

export function installKeptSelectionHandlers(preview: HTMLElement): void {
  preview.addEventListener('mousedown', (event) => {
    if (hasCommandModifier(event)) return;
    releaseAll(preview);
    // A press inside the old selection would find it again.
    getSelection()?.removeAllRanges();
  });
  for (const type of ['mouseup', 'keyup'] as const) {
    preview.addEventListener(type, (event) => {
      if (isTextSelectedIn(preview)) keepSelection(preview, hasCommandModifier(event));
    });
  }
  preview.addEventListener('click', (event) => {
    const { target } = event;
    if (!(target instanceof Element) || target.closest('button')) return;
    const isAdditive = hasCommandModifier(event);
    if (isAdditive) event.preventDefault();
    if (isTextSelectedIn(preview)) {
      keepSelection(preview, isAdditive);
      return;
    }
    if (!isAdditive) releaseAll(preview);
    toggleBlock(target, isAdditive);
    publishKeptSelection(preview);
  });
}

export function publishKeptSelection(root: Element): void {
  const images = [...root.querySelectorAll(`.${KEPT_CLASS}`)].flatMap((kept) => renderedImageMarkdown(kept) ?? []);
  const text = [collectKeptPreviewText(root), joinTextAndImageMarkdown('', images)].join('\n').trim();
  if (text === keptText) return;
  keptText = text;
  keptTextChanged.send(text);
}

/** One line for each passage or block, in the order of the preview. */
export function collectKeptPreviewText(root: Element): string {
  const lines: string[] = [];
  let last: Element | null = null;
  for (const kept of root.querySelectorAll(KEPT)) {
    const isPicture = isImageOnly(kept) || kept.closest(IMAGE_BLOCKS) !== null;
    if (isPicture || (!kept.matches(KEPT_TEXT) && kept.querySelector(KEPT_TEXT))) continue;
    const text = kept.textContent ?? '';
    // A format inside a passage parts it.
    if (last && isSameLine(last, kept)) lines.push((lines.pop() ?? '') + text);
    else lines.push(text);
    last = kept;
  }
  return [...new Set(lines.map((line) => line.replace(/\s+/g, ' ').trim()))].filter(Boolean).join('\n');
}

function isSameLine(before: Element, after: Element): boolean {
  const between = document.createRange();
  between.setStartAfter(before);
  between.setEndBefore(after);
  return between.toString() === '' && before.closest(TEXT_BLOCKS) === after.closest(TEXT_BLOCKS);
}

function isTextSelectedIn(preview: Element): boolean {
  const selection = getSelection();
  return selection !== null && preview.contains(selection.anchorNode) && selection.toString().trim() !== '';
}

function keepSelection(preview: Element, isAdditive: boolean): void {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  if (!selection || !range || range.collapsed || !preview.contains(range.commonAncestorContainer)) return;
  const pictures = [...preview.querySelectorAll(IMAGE_BLOCKS)].filter((picture) => range.intersectsNode(picture));
  // Marks come and go inside the range, which would lose its ends.
  const selected = offsetsOf(preview, range);
  if (!isAdditive) releaseAll(preview);
  keepText(preview, selected);
  for (const picture of pictures) keepPicture(picture);
  const { startContainer, startOffset, endContainer, endOffset } = rangeAt(preview, selected);
  selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  publishKeptSelection(preview);
}

function keepText(root: Element, { from, to }: TextRange): void {
  let end = 0;
  const parts = textNodes(root).map((text) => {
    const start = end;
    end += text.length;
    return { text, start: Math.max(0, from - start), end: Math.min(text.length, to - start) };
  });
  for (const part of parts) {
    if (part.start >= part.end || part.text.parentElement?.closest(KEPT_TEXT)) continue;
    const mark = document.createElement('mark');
    mark.dataset['reviewKeptSelection'] = 'true';
    wrapText(part.text, part, mark);
  }
}

/** Counted in the letters of the root, which stay the same when some of them are marked. */
function offsetsOf(root: Element, range: Range): TextRange {
  const before = document.createRange();
  before.selectNodeContents(root);
  before.setEnd(range.startContainer, range.startOffset);
  const from = before.toString().length;
  return { from, to: from + range.toString().length };
}

function rangeAt(root: Element, { from, to }: TextRange): Range {
  const range = document.createRange();
  range.selectNodeContents(root);
  let start = 0;
  for (const text of textNodes(root)) {
    const end = start + text.length;
    if (start <= from && from < end) range.setStart(text, from - start);
    if (start < to && to <= end) range.setEnd(text, to - start);
    start = end;
  }
  return range;
}

function toggleBlock(target: Element, isAdditive: boolean): void {
  const picture = target.closest(IMAGE_BLOCKS);
  const block = target.closest(TEXT_BLOCKS);
  const toggled = picture ? keptElementOf(picture) : block;
  if (!toggled) return;
  if (isAdditive && (toggled.closest(KEPT) || toggled.querySelector(KEPT))) {
    release(toggled);
    if (block) release(block);
  } else if (picture) {
    keepPicture(picture);
  } else if ((toggled.textContent ?? '').trim() !== '' || toggled.querySelector(IMAGE_BLOCKS)) {
    toggled.classList.add(KEPT_CLASS);
  }
}

function keepPicture(picture: Element): void {
  const kept = keptElementOf(picture);
  kept.classList.add(KEPT_CLASS);
  const block = kept.closest(TEXT_BLOCKS);
  if (block && isImageOnly(block)) block.classList.add(KEPT_CLASS);
}

/** The element that is marked as kept, for a picture or for what holds one. */
function keptElementOf(element: Element): Element {
  const own = element.closest('.qv-image-wrapper') ?? (element.matches('img') ? element : null);
  return own ?? element.querySelector('.qv-image-wrapper, img') ?? element;
}

function isImageOnly(element: Element): boolean {
  const hasPicture = element.matches(IMAGE_BLOCKS) || element.querySelector(IMAGE_BLOCKS) !== null;
  return hasPicture && (element.textContent ?? '').trim() === '';
}

function releaseAll(preview: Element): void {
  for (const kept of preview.querySelectorAll(KEPT)) releaseOne(kept);
}

/** Takes the mark of being kept from an element, from all in it and from all around it. */
function release(element: Element): void {
  const inside = [...element.querySelectorAll(KEPT)];
  for (let at = element.closest(KEPT); at; at = at.parentElement?.closest(KEPT) ?? null) inside.push(at);
  inside.forEach(releaseOne);
}

function releaseOne(kept: Element): void {
  if (kept.matches(KEPT_TEXT)) unwrap(kept);
  else kept.classList.remove(KEPT_CLASS);
}
