/** Finds the blocks of a note that hold very much text, and where that may be divided to be drawn in runs. */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { isList, isNode } from '@/text/note-schema/note-types';
import { changedRangesOfTransaction } from '../../document/changed-ranges';
import { bordersIn, isLongText, NODE_CHARS } from './text-runs';

const LONG = { isLong: true };
const BORDER = { isBorder: true };

/** The decorations change nothing that one could see. */
export function longTextsOf(doc: Node): DecorationSet {
  return withLongTexts(DecorationSet.empty, doc, { from: 0, to: doc.content.size });
}

export function followLongTexts(before: DecorationSet, transaction: Transaction): DecorationSet {
  if (!transaction.docChanged) return before;
  const { doc, mapping } = transaction;
  const moved = before === DecorationSet.empty ? before : before.map(mapping, doc);
  return changedRangesOfTransaction(transaction, doc).reduce((texts, range) => withLongTexts(texts, doc, range), moved);
}

/** Where the blocks begin that are drawn in runs, and long lists. */
export function longTextsIn(texts: DecorationSet): number[] {
  if (texts === DecorationSet.empty) return [];
  return texts.find(undefined, undefined, (spec) => spec === LONG).map(({ from }) => from);
}

function withLongTexts(texts: DecorationSet, doc: Node, { from, to }: TextRange): DecorationSet {
  const found: Decoration[] = [];
  doc.nodesBetween(from, to, (block, position) => {
    const name = longBlockClass(block);
    if (!name) return !block.isTextblock;
    const end = position + block.nodeSize;
    const isKnown = texts.find(position, position, (spec) => spec === LONG).some((known) => known.from === position);
    if (!isKnown) found.push(Decoration.node(position, end, { class: name }, LONG));
    if (!block.isTextblock) return true;
    found.push(...newBorders(texts, block, position + 1, isKnown ? { from, to } : { from: position, to: end }));
    return false;
  });
  return found.length > 0 ? texts.add(doc, found) : texts;
}

const LONG_BLOCK_CHILDREN = 100;

/** For the sheet. Empty for all other blocks, which are laid out as fast as they are. */
function longBlockClass(block: Node): string {
  if (block.isTextblock) return isLongText(block) ? 'qv-long-text' : '';
  if (block.childCount < LONG_BLOCK_CHILDREN) return '';
  if (isList(block)) return 'qv-long-list';
  return isNode(block, 'blockquote') ? 'qv-long-quote' : '';
}

/** What a person types at once is too little for another border. */
const SHORT_CHANGE = 200;

/** The new borders in a text, only where a change touched it. */
function newBorders(texts: DecorationSet, block: Node, start: number, { from, to }: TextRange): Decoration[] {
  const isCode = block.type.spec.code === true;
  const isTyped = to - from < SHORT_CHANGE;
  const above = isTyped ? undefined : texts.find(start, from, (spec) => spec === BORDER).at(-1);
  const found: Decoration[] = [];
  let size = isTyped ? 0 : from - (above?.to ?? start);
  block.nodesBetween(Math.max(0, from - start), Math.min(block.content.size, to - start), (child, offset) => {
    const at = start + offset;
    const known = child.isText ? texts.find(at, at + child.nodeSize, (spec) => spec === BORDER) : [];
    let begin = 0;
    for (const border of [...known, null]) {
      const text = (child.text ?? '').slice(begin, border ? border.from - at : undefined);
      const borders = bordersIn(text, isCode, { before: size, isTyped });
      for (const place of borders) {
        found.push(Decoration.inline(at + begin + place.from, at + begin + place.to, {}, BORDER));
      }
      const last = borders.at(-1);
      size = border ? 0 : (last ? text.length - last.to : size + text.length) + NODE_CHARS;
      begin = border ? border.to - at : begin;
    }
    return false;
  });
  return found;
}

const LONG_CUT_CHARS = 1_000;

/**
 * Lets the framework cut long texts quickly. It looks each piece up among all texts of the page, so that a letter that the
 * history keeps doesn't hold the whole text in memory; of a long text, drawn in hundreds of parts, that takes a second.
 */
export function cutLongTextsQuickly(schema: Schema): void {
  const text = Object.getPrototypeOf(schema.text(' ')) as CuttableText;
  const { cut } = text;
  if (cut.name === 'cutQuickly') return;
  text.cut = function cutQuickly(this: CuttableText, from = 0, to = this.text.length) {
    const length = to - from;
    if (length < LONG_CUT_CHARS || length === this.text.length) return cut.call(this, from, to);
    return this.withText(this.text.slice(from, to));
  };
}

interface CuttableText {
  readonly text: string;
  withText(text: string): Node;
  cut(from?: number, to?: number): Node;
}
