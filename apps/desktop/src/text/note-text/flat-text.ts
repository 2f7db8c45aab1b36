/**
 * A note as the text that people read, with the way back: for each character the place in the document that it stands
 * for. Blocks are joined by line feeds.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { attributesOf, isNode } from '@/text/note-schema/note-types';

/** Character `k` stands for the stretch from `starts[k]` to `ends[k]`. */
export interface FlatText {
  readonly text: string;
  readonly starts: Int32Array;
  readonly ends: Int32Array;
}

export function flattenDocText(document: Node): FlatText {
  const draft = emptyDraft();
  document.descendants((node, position) => {
    if (!node.isTextblock) return true;
    if (draft.text !== '') addAsOne(draft, '\n', position, position);
    addTextblock(draft, node, position);
    return false;
  });
  return flatTextOf(draft);
}

/** The text of one block that stands at this position. */
export function flattenTextblock(block: Node, position: number): FlatText {
  const draft = emptyDraft();
  addTextblock(draft, block, position);
  return flatTextOf(draft);
}

/** The first character that ends behind this position, or the length of the text. */
export function textIndexAtDocPos({ ends }: FlatText, position: number): number {
  let [low, high] = [0, ends.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((ends[middle] ?? 0) > position) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** Null for a note without headings. */
export function topHeadingLevel(document: Node): number | null {
  let top: number | null = null;
  document.descendants((node) => {
    if (isNode(node, 'heading')) top = Math.min(top ?? Infinity, Number(node.attrs.level) || 1);
    return !node.isTextblock;
  });
  return top;
}

function addTextblock(draft: FlatTextDraft, block: Node, position: number): void {
  block.forEach((child, offset) => {
    const start = position + 1 + offset;
    if (child.isText) addText(draft, child.text ?? '', start);
    else addAsOne(draft, textOfInline(child), start, start + child.nodeSize);
  });
}

function textOfInline(node: Node): string {
  if (!isNode(node, 'wiki_link')) return node.isLeaf ? ' ' : node.textContent;
  const { label, target } = attributesOf(node, 'wiki_link');
  return String(label || target);
}

// Putting such a text together

export interface FlatTextDraft {
  text: string;
  readonly starts: number[];
  readonly ends: number[];
}

export function emptyDraft(): FlatTextDraft {
  return { text: '', starts: [], ends: [] };
}

/** Adds characters that all stand for the same stretch. */
export function addAsOne(draft: FlatTextDraft, text: string, start: number, end: number): void {
  draft.text += text;
  for (let count = text.length; count > 0; count -= 1) {
    draft.starts.push(start);
    draft.ends.push(end);
  }
}

function addText(draft: FlatTextDraft, text: string, start: number): void {
  draft.text += text;
  for (let index = 0; index < text.length; index += 1) {
    draft.starts.push(start + index);
    draft.ends.push(start + index + 1);
  }
}

export function flatTextOf({ text, starts, ends }: FlatTextDraft): FlatText {
  return { text, starts: Int32Array.from(starts), ends: Int32Array.from(ends) };
}
