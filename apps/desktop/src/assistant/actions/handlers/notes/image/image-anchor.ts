/**
 * Where in a note's text a picture goes. What stands before the body, such as front matter, never counts: a picture above the line with
 * the reading preferences would take their meaning away.
 */
import { documentBodyText, splitDocumentText } from '@host-shared/document-text';
import { fieldsOf } from '@/domain/unknown-value';
import { withoutImages } from '@/domain/markdown-blocks/tokenize';
import { findNoteBlockRanges } from '@/text/note-text/note-blocks';
import { AssistantNoteImageError } from './image-error';
import { endOfBlockAt, type MarkdownLines, readMarkdownLines, requireEnd } from './markdown-lines';

export type NoteImageAnchor =
  | { readonly afterBlock: number }
  | { readonly afterText: string }
  | { readonly position: 'start' | 'end' };

export function readImageAnchor(value: unknown): NoteImageAnchor {
  const { afterBlock, afterText, position } = fieldsOf(value);
  if (typeof afterBlock === 'number') return { afterBlock: Math.trunc(afterBlock) };
  if (typeof afterText === 'string' && afterText !== '') return { afterText };
  return { position: position === 'start' ? 'start' : 'end' };
}

interface ResolvedImageAnchor {
  readonly at: number;
  /** "start", "end" or "afterBlock:3", as the model counts the blocks. */
  readonly label: string;
  /** Of the block that the anchor numbers. */
  readonly fingerprint: string | null;
}

/** Throws where the picture can't go, or where another text than the one with this fingerprint stands by now. */
export function resolveNoteImageAnchor(
  text: string,
  anchor: NoteImageAnchor,
  fingerprint: string | null = null,
): ResolvedImageAnchor {
  // What follows an opening that never ends may be front matter or the note: nobody can tell.
  if (splitDocumentText(text).envelope.state === 'unterminated') throw new AssistantNoteImageError('anchorInContainer');
  const body = documentBodyText(text);
  const bodyStart = text.length - body.length;
  if ('position' in anchor) {
    const { position } = anchor;
    if (position === 'end') requireEnd(readMarkdownLines(body).open);
    return { at: position === 'start' ? bodyStart : text.length, label: position, fingerprint: null };
  }
  const blocks = findNoteBlockRanges(body);
  const found = 'afterBlock' in anchor ? blockNumber(body, blocks, anchor.afterBlock) : null;
  if (found && fingerprint !== null && found.fingerprint !== fingerprint) {
    throw new AssistantNoteImageError('anchorChanged');
  }
  const lines = readMarkdownLines(body);
  const last = found?.last ?? ('afterText' in anchor ? lastOfPassage(body, blocks, lines, anchor.afterText) : 0);
  const at = endOfBlockAt(lines, last);
  const above = blocks.findIndex(({ end }) => end > at);
  const count = above < 0 ? blocks.length : above;
  const label = count === 0 ? 'start' : `afterBlock:${count}`;
  return { at: bodyStart + at, label, fingerprint: found?.fingerprint ?? null };
}

/** The words of the block that the anchor numbers. Null for other anchors, and where there is no such block. */
export function noteImageAnchorFingerprint(text: string, anchor: NoteImageAnchor): string | null {
  if (!('afterBlock' in anchor)) return null;
  const body = documentBodyText(text);
  const block = findNoteBlockRanges(body)[anchor.afterBlock - 1];
  return block ? wordsOf(body, block) : null;
}

type Range = ReturnType<typeof findNoteBlockRanges>[number];

/** The words of a block without its pictures: another one may have come behind it a moment before. */
function wordsOf(body: string, { start, end }: Range): string {
  const block = body.slice(start, end);
  const [words, all] = [withoutImages(block), block].map((text) => text.replace(/\s+/g, ' ').trim());
  return words || all || '';
}

function blockNumber(body: string, blocks: readonly Range[], number: number) {
  const block = blocks[number - 1];
  if (!block) throw new AssistantNoteImageError('blockOutOfRange');
  return { last: block.end - 1, fingerprint: wordsOf(body, block) };
}

/** No tag goes on over the beginning of another, so that each character is read once. */
const MARKUP = /<!--(?:(?!-->|<!--)[^])*-->|<\/?[a-z][^<>]*>/gi;

/** The last character of the block in which the passage ends. What stands in a tag isn't read by anybody. */
function lastOfPassage(body: string, blocks: readonly Range[], lines: MarkdownLines, passage: string): number {
  const tags = Array.from(body.matchAll(MARKUP), ({ index, 0: tag }) => ({ start: index, end: index + tag.length }));
  const ends: number[] = [];
  for (let at = body.indexOf(passage); at >= 0; at = body.indexOf(passage, at + passage.length)) {
    const end = at + passage.length;
    if (tags.every((tag) => tag.end <= at || end <= tag.start)) ends.push(end - 1);
    if (ends.length > 1) throw new AssistantNoteImageError('anchorAmbiguous');
  }
  const [last] = ends;
  if (last === undefined) throw new AssistantNoteImageError('anchorNotFound');
  // Code is no place for it, wherever its block ends.
  endOfBlockAt(lines, last);
  return (blocks.find(({ start, end }) => start <= last && last < end)?.end ?? last + 1) - 1;
}

// Putting it there

export interface ImageInsertion {
  readonly next: string;
  readonly at: number;
  /** The picture with the line breaks around it. */
  readonly insertion: string;
}

/** With one empty line on each side. Every other character stays as it is. */
export function insertImageAtAnchor(text: string, at: number, imageMarkdown: string): ImageInsertion {
  const lineBreak = text.includes('\r\n') ? '\r\n' : '\n';
  const [before, after] = [text.slice(0, at), text.slice(at)];
  const [textBefore, textAfter] = [before.trimEnd(), after.trimStart()];
  const gapBefore = textBefore === '' ? 0 : 2 - feedsIn(before.slice(textBefore.length));
  const gapAfter = textAfter === '' ? 0 : 2 - feedsIn(after.slice(0, after.length - textAfter.length));
  // Blanks at the end of the text would indent the picture.
  const isIndented = /[ \t]$/.test(before);
  const above = lineBreak.repeat(Math.max(gapBefore, isIndented ? 1 : 0));
  const insertion = above + imageMarkdown + lineBreak.repeat(Math.max(0, gapAfter));
  return { next: before + insertion + after, at, insertion };
}

const feedsIn = (blanks: string) => blanks.split('\n').length - 1;

export function insertionOnlyAdds(
  before: string,
  after: string,
  { at, insertion }: Pick<ImageInsertion, 'at' | 'insertion'>,
): boolean {
  return after === before.slice(0, at) + insertion + before.slice(at);
}
