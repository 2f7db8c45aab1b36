/**
 * Writes proposed changes into a transaction: words that only differ by letters keep the formats around them, Markdown
 * comes in as what it says, and new blocks stand between the others.
 */
import { Fragment, type Node, type ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import { noteTypes } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../markdown/empty-lines';
import { applyTextMinimally, fromLastToFirst } from './minimal-text-apply';
import { isInside, textOfPassage } from './passage';
import {
  holdsOnlyParagraphs,
  isPlainInline,
  isPlainParagraph,
  isRich,
  type ParseMarkdown,
  readLines,
  readMarkdown,
} from './proposal-markdown';
import type { ReviewHunk, ReviewInnerChange } from './review-model';

export interface WrittenHunk {
  readonly hunk: ReviewHunk;
  /** What must be found in the note now. */
  readonly text: string;
  /** The same with its formats, where it has any. */
  readonly content: Fragment | null;
  /** The steps that wrote it. */
  readonly firstStep: number;
  readonly endStep: number;
}

/** From the last to the first, so that none moves the place of another. Throws where a position is none. */
export function writeHunks(
  tr: Transaction,
  hunks: readonly ReviewHunk[],
  parse: ParseMarkdown | undefined,
): WrittenHunk[] {
  return fromLastToFirst(hunks).map((hunk) => {
    const firstStep = tr.steps.length;
    const text = proposedPassage(tr.doc, hunk);
    const content = writeHunk(tr, hunk, parse);
    return { hunk, text, content, firstStep, endStep: tr.steps.length };
  });
}

/** Answers what was written, where it is more than letters. */
export function writeHunk(tr: Transaction, hunk: ReviewHunk, parse: ParseMarkdown | undefined): Fragment | null {
  const { from, to, newText, replacement, innerChanges = [], documentInsertion } = hunk;
  if (!isInside(tr.doc, hunk)) throw new RangeError('hunk position is invalid');
  if (replacement) {
    tr.replace(from, to, replacement);
    return replacement.content;
  }
  if (innerChanges.length > 0) return writeInnerChanges(tr, hunk, innerChanges, parse);
  if (documentInsertion && from === to) return insertBlocks(tr, from, newText, documentInsertion, parse);
  return writeText(tr, hunk, newText, parse);
}

/** The passage as it shall read, its blocks in lines. */
function proposedPassage(document: Node, { from, to, newText, replacement, innerChanges = [] }: ReviewHunk): string {
  if (replacement) return textOfContent(replacement.content);
  return innerChanges.length > 0 ? withInnerChanges(document, { from, to }, innerChanges) : newText;
}

export function textOfContent(content: Fragment): string {
  return content.textBetween(0, content.size, '\n');
}

function withInnerChanges(document: Node, { from, to }: TextRange, changes: readonly ReviewInnerChange[]): string {
  let text = '';
  let at = from;
  for (const change of fromLastToFirst(changes).toReversed()) {
    text += (textOfPassage(document, { from: at, to: change.from }) ?? '') + change.newText;
    at = change.to;
  }
  return text + (textOfPassage(document, { from: at, to }) ?? '');
}

// Changed words

function writeInnerChanges(
  tr: Transaction,
  hunk: ReviewHunk,
  changes: readonly ReviewInnerChange[],
  parse: ParseMarkdown | undefined,
): Fragment | null {
  const passage = changes.some(({ newText }) => newText.includes('\n')) ? wholeBlocks(tr.doc, hunk) : hunk;
  const text = withInnerChanges(tr.doc, passage, changes);
  const document = readProposed(parse, text);
  if (document && saysMore(document, text) && canBeReadAnew(tr.doc, passage, document, parse)) {
    return writeDocument(tr, passage, text, document);
  }
  for (const change of fromLastToFirst(changes)) applyTextMinimally(tr, change);
  return null;
}

/** The content of the blocks in which the passage begins and ends, unless they stand inside others. */
function wholeBlocks(document: Node, { from, to }: TextRange): TextRange {
  const [$from, $to] = [document.resolve(from), document.resolve(to)];
  const isTopLevel = [$from, $to].every(({ depth, parent }) => depth === 1 && parent.isTextblock);
  return isTopLevel ? { from: $from.start(), to: $to.end() } : { from, to };
}

/**
 * Whether the passage can be written from its letters alone. It can't where a format or a picture would be lost, or where a
 * sign that is a letter now would become a format.
 */
function canBeReadAnew(document: Node, passage: TextRange, proposed: Node, parse: ParseMarkdown | undefined): boolean {
  const isLine = proposed.childCount === 1 && holdsOnlyParagraphs(proposed);
  let isPlain = true;
  document.nodesBetween(passage.from, passage.to, (node) => {
    if (node.isInline) isPlain &&= isPlainInline(node);
    else if (node.isTextblock) isPlain &&= isLine || isPlainParagraph(node);
    return isPlain;
  });
  const text = textOfPassage(document, passage) ?? '';
  const read = isPlain ? readProposed(parse, text) : null;
  return isPlain && (read === null || !saysMore(read, text));
}

// Markdown

/** Plain lines become paragraphs. */
function readProposed(parse: ParseMarkdown | undefined, text: string): Node | null {
  const document = readMarkdown(parse, text);
  return document && text.includes('\n') && holdsOnlyParagraphs(document) ? readLines(parse, text) : document;
}

/** Whether the text says anything else than its letters, such as a format or an escaped sign. */
function saysMore(document: Node, text: string): boolean {
  return isRich(document) || withoutBlanks(textOfContent(document.content)) !== withoutBlanks(text);
}

function withoutBlanks(text: string): string {
  return text.replace(/\s+/g, '');
}

function writeText(
  tr: Transaction,
  passage: TextRange,
  text: string,
  parse: ParseMarkdown | undefined,
): Fragment | null {
  const document = readProposed(parse, text);
  const isBetweenBlocks = !tr.doc.resolve(passage.from).parent.isTextblock;
  if (document && (isBetweenBlocks || text.includes('\n') || saysMore(document, text))) {
    return writeDocument(tr, passage, text, document);
  }
  applyTextMinimally(tr, { ...passage, newText: text });
  return null;
}

function writeDocument(tr: Transaction, { from, to }: TextRange, text: string, document: Node): Fragment {
  const { content } = document;
  const [$from, $to] = [tr.doc.resolve(from), tr.doc.resolve(to)];
  if (!$from.parent.isTextblock) {
    tr.replaceWith(from, to, content);
  } else if (holdsOnlyParagraphs(document)) {
    // The first and the last line go on in the paragraphs that are there, unless the text begins or ends a line.
    const slice = new Slice(content, text.startsWith('\n') ? 0 : 1, text.endsWith('\n') ? 0 : 1);
    tr.replace(from, to, slice);
  } else {
    const place = placeOfBlocks($from, $to);
    tr.replaceRange(place.from, place.to, new Slice(content, 0, 0));
  }
  return content;
}

/** New blocks take the place of those that the passage covers, or stand beside the one at whose edge it lies. */
function placeOfBlocks($from: ResolvedPos, $to: ResolvedPos): TextRange {
  const isAtStart = $from.parentOffset === 0;
  const isAtEnd = $to.parent.isTextblock && $to.parentOffset === $to.parent.content.size;
  const isEmpty = $from.pos === $to.pos;
  if (isAtStart && isAtEnd) return { from: $from.before(), to: $to.after() };
  if (isEmpty && isAtStart) return { from: $from.before(), to: $from.before() };
  if (isEmpty && isAtEnd) return { from: $to.after(), to: $to.after() };
  return { from: $from.pos, to: $to.pos };
}

/** In a block of their own before or behind the one at this place. An empty line there makes room. */
function insertBlocks(
  tr: Transaction,
  place: number,
  text: string,
  side: 'start' | 'end',
  parse: ParseMarkdown | undefined,
): Fragment {
  const own = side === 'start' ? text.replace(/\n$/, '') : text.replace(/^\n/, '');
  const { paragraph } = noteTypes(tr.doc.type);
  const content =
    readProposed(parse, own)?.content ?? Fragment.from(paragraph.create(null, tr.doc.type.schema.text(own)));
  const $place = tr.doc.resolve(place);
  const edge = $place.depth === 0 ? place : side === 'start' ? $place.before(1) : $place.after(1);
  const { nodeBefore, nodeAfter } = tr.doc.resolve(edge);
  if (side === 'end' && isTypingArea(nodeBefore)) tr.replaceWith(edge - 2, edge, content);
  else if (side === 'start' && tr.doc.childCount === 1 && isTypingArea(nodeAfter))
    tr.replaceWith(edge, edge + 2, content);
  else tr.insert(edge, content);
  return content;
}
