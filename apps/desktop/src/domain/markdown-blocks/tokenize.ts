/**
 * Cuts Markdown into the blocks by which the assistant speaks about a note: "after block 7". It looks at lines only, so
 * it is quick on long notes and knows nothing of nesting.
 */
import { linesOf, type TextLine } from '@quenvarlis/connector-core/notes/text-lines';

interface TokenSpan {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

export type TextKind = 'heading' | 'list_item' | 'paragraph';
export type TextToken = TokenSpan & { readonly kind: 'text'; readonly textKind: TextKind };
export type MarkdownToken = TextToken | (TokenSpan & { readonly kind: 'image' });

export function tokenizeMarkdownBlocks(markdown: string): MarkdownToken[] {
  const lines = linesOf(markdown).map((line) => ({ ...line, kind: lineKind(line.line) }));
  const tokens: MarkdownToken[] = [];
  for (let index = 0; index < lines.length;) {
    const first = lines[index];
    if (!first) break;
    let next = index + 1;
    while (next < lines.length && continues(first, lines[next])) next += 1;
    const end = lines[next - 1]?.end ?? first.end;
    const span = { start: first.start, end, text: markdown.slice(first.start, end).replace(/\n$/, '') };
    if (first.kind === 'image') tokens.push({ kind: 'image', ...span });
    else if (first.kind !== 'blank') tokens.push({ kind: 'text', textKind: first.kind, ...span });
    index = next;
  }
  return tokens;
}

type LineKind = 'blank' | 'image' | TextKind;
type KnownLine = TextLine & { readonly kind: LineKind };

function continues(first: KnownLine, line: KnownLine | undefined): boolean {
  switch (first.kind) {
    case 'blank':
    case 'heading':
      return false;
    case 'image':
      return line?.kind === 'image';
    case 'paragraph':
      return line?.kind === 'paragraph';
    case 'list_item':
      return line?.kind === 'paragraph' && indentOf(line.line) > indentOf(first.line);
  }
}

function indentOf(line: string): number {
  return line.length - line.replace(/^ +/, '').length;
}

function lineKind(line: string): LineKind {
  const text = line.trim();
  if (text === '') return 'blank';
  if (/!\[|<img/i.test(text) && withoutImages(text).trim() === '') return 'image';
  if (/^ {0,3}#{1,6}\s+\S/.test(line)) return 'heading';
  return /^\s*(?:[-*+]|\d+\.)\s/.test(line) ? 'list_item' : 'paragraph';
}

/** The classes leave out the characters that begin an image, so that hostile text can't make each start a long search. */
const IMAGES = /!\[(?:\\.|[^\\[\]])*\]\([^()]*(?:\([^()]*\)[^()]*)*\)|<img\b[^<>]*>/gi;

export function withoutImages(text: string): string {
  return text.replace(IMAGES, '');
}
