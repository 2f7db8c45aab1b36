/**
 * Writes proposed changes into a transaction: words that only differ by letters keep the formats around them, Markdown
 * comes in as what it says, and new blocks stand between the others.
 */
import { Fragment, type Node, type ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import type { TextRange } from '@/domain/text-ranges';
import { noteTypes } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../../markdown/empty-lines';
import { applyTextMinimally, fromLastToFirst } from './minimal-text-apply';
import { isInside, textOfPassage } from '../passage';
import {
  holdsOnlyParagraphs,
  isPlainInline,
  isPlainParagraph,
  isRich,
  type ParseMarkdown,
  readLines,
  readMarkdown,
} from './proposal-markdown';
import type { ReviewHunk, ReviewInnerChange } from '../review-model';

/** What came into the note. */
interface Written {
  /** What it took the place of, in the document before. */
  readonly passage: TextRange;
  readonly text: string;
  /** With its formats, where it has any. */
  readonly content: Fragment | null;
}

export interface WrittenHunk extends Written {
  readonly hunk: ReviewHunk;
  readonly before: Node;
  readonly after: Node;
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
    const [before, firstStep] = [tr.doc, tr.steps.length];
    const written = writeHunk(tr, hunk, parse);
    return { ...written, hunk, before, after: tr.doc, firstStep, endStep: tr.steps.length };
  });
}

export function writeHunk(tr: Transaction, hunk: ReviewHunk, parse: ParseMarkdown | undefined): Written {
  const { from, to, newText, replacement, innerChanges = [], documentInsertion } = hunk;
  if (!isInside(tr.doc, hunk)) throw new RangeError('hunk position is invalid');
  if (replacement) {
    tr.replace(from, to, replacement);
    return withContent({ from, to }, replacement.content);
  }
  const isCode = tr.doc.resolve(from).parent.type.spec.code === true;
  if (isCode || innerChanges.length > 0) return writeWords(tr, hunk, isCode ? undefined : parse);
  if (documentInsertion && from === to) return insertBlocks(tr, from, newText, documentInsertion, parse);
  return writeText(tr, hunk, parse);
}

function withContent(passage: TextRange, content: Fragment): Written {
  return { passage, text: textOfContent(content), content };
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

function writeWords(tr: Transaction, hunk: ReviewHunk, parse: ParseMarkdown | undefined): Written {
  const changes = hunk.innerChanges?.length ? hunk.innerChanges : [hunk];
  const passage = changes.some(({ newText }) => newText.includes('\n')) ? wholeBlocks(tr.doc, hunk) : hunk;
  const text = withInnerChanges(tr.doc, passage, changes);
  const document = readProposed(parse, text);
  if (document && saysMore(document, text) && canBeReadAnew(tr.doc, passage, document, parse)) {
    return writeDocument(tr, passage, text, document);
  }
  for (const change of fromLastToFirst(changes)) applyTextMinimally(tr, change);
  return { passage, text, content: null };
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

export function withoutBlanks(text: string): string {
  return text.replace(/\s+/g, '');
}

function writeText(tr: Transaction, hunk: ReviewHunk, parse: ParseMarkdown | undefined): Written {
  const { newText: text, from } = hunk;
  const document = readProposed(parse, text);
  const isBetweenBlocks = !tr.doc.resolve(from).parent.isTextblock;
  if (document && (isBetweenBlocks || text.includes('\n') || saysMore(document, text))) {
    return writeDocument(tr, hunk, text, document);
  }
  applyTextMinimally(tr, hunk);
  return { passage: hunk, text, content: null };
}

function writeDocument(tr: Transaction, passage: TextRange, text: string, document: Node): Written {
  const { from, to } = passage;
  const { content } = document;
  const [$from, $to] = [tr.doc.resolve(from), tr.doc.resolve(to)];
  if (!$from.parent.isTextblock) {
    placeBlocks(tr, passage, content);
  } else if (holdsOnlyParagraphs(document) && !isLineBeside($from, $to, text)) {
    // The first and the last line go on in the paragraphs that are there, unless the text begins or ends a line.
    tr.replace(from, to, new Slice(content, text.startsWith('\n') ? 0 : 1, text.endsWith('\n') ? 0 : 1));
  } else {
    const place = placeOfBlocks($from, $to);
    tr.replaceRange(place.from, place.to, new Slice(content, 0, 0));
  }
  return withContent(passage, content);
}

/** Whether whole lines come before or behind a block, whose format isn't theirs. */
function isLineBeside($from: ResolvedPos, $to: ResolvedPos, text: string): boolean {
  if ($from.pos !== $to.pos || $from.parent.content.size === 0) return false;
  const isAtEnd = $from.parentOffset === $from.parent.content.size;
  return ($from.parentOffset === 0 && text.endsWith('\n')) || (isAtEnd && text.startsWith('\n'));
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

/** Inserts a text as blocks of its own, before or behind the block at this place. */
function insertBlocks(
  tr: Transaction,
  place: number,
  text: string,
  side: 'start' | 'end',
  parse: ParseMarkdown | undefined,
): Written {
  const own = side === 'start' ? text.replace(/\n$/, '') : text.replace(/^\n/, '');
  const { paragraph } = noteTypes(tr.doc.type);
  const content =
    readProposed(parse, own)?.content ?? Fragment.from(paragraph.create(null, tr.doc.type.schema.text(own)));
  const $place = tr.doc.resolve(place);
  const edge = $place.depth === 0 ? place : side === 'start' ? $place.before(1) : $place.after(1);
  placeBlocks(tr, { from: edge, to: edge }, content);
  return withContent({ from: edge, to: edge }, content);
}

/** The empty line at a note's end is no text: it makes room for what comes behind the last block, or into an empty note. */
function placeBlocks(tr: Transaction, { from, to }: TextRange, content: Fragment): void {
  const { lastChild, childCount, content: all } = tr.doc;
  const makesRoom = from === to && isTypingArea(lastChild) && (to === all.size || childCount === 1);
  tr.replaceWith(makesRoom ? all.size - 2 : from, makesRoom ? all.size : to, content);
}
