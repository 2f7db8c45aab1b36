/**
 * Tells where a block of a note ends, so that something can be put behind it: lists with all that is nested in them, code, tables, and
 * the HTML in which the editor keeps transcripts and folds. The text is read once, line by line.
 */
import { linesOf, type TextLine } from '@quenvarlis/connector-core/notes/text-lines';
import { VOID_ELEMENTS } from '@/domain/void-elements';
import { AssistantNoteImageError } from './image-error';

type Role = 'text' | 'fenceStart' | 'code' | 'fenceEnd' | 'html';

interface KnownLine extends TextLine {
  readonly role: Role;
  /** The line in which its HTML ends; for all others the line itself. */
  readonly last: number;
  readonly isInList: boolean;
}

export interface MarkdownLines {
  readonly lines: readonly KnownLine[];
  /** What hasn't ended where the text ends. */
  readonly open: 'code' | 'html' | null;
}

export function readMarkdownLines(text: string): MarkdownLines {
  const given = linesOf(text).map((line) => ({ ...line, line: line.line.replace(/\r$/, '') }));
  const lines: KnownLine[] = [];
  let fence: string | null = null;
  let isInList = false;
  let isBehindBlank = true;
  let isOpenHtml = false;
  const add = (role: Role, last = lines.length) => {
    const line = given[lines.length];
    if (line) lines.push({ ...line, role, last, isInList });
  };
  while (lines.length < given.length) {
    const { line = '' } = given[lines.length] ?? {};
    const [, mark = ''] = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/.exec(line) ?? [];
    if (fence !== null) {
      const isEnd = mark.startsWith(fence) && line.trim() === mark;
      add(isEnd ? 'fenceEnd' : 'code');
      if (isEnd) fence = null;
      isBehindBlank = false;
      continue;
    }
    if (mark !== '') {
      fence = mark;
      add('fenceStart');
      continue;
    }
    if (line.trim() === '') {
      add('text');
      isBehindBlank = true;
      continue;
    }
    const indent = indentOf(line);
    const htmlEnd = indent < 4 ? endOfHtml(given, lines.length) : null;
    if (htmlEnd !== null) {
      isOpenHtml = htmlEnd === given.length;
      const last = Math.min(htmlEnd, given.length - 1);
      while (lines.length <= last) add('html', last);
      isBehindBlank = false;
      continue;
    }
    if (indent < 4 && LIST_ITEM.test(line)) isInList = true;
    else if (indent === 0) isInList = false;
    const isCode = indent >= 4 && !isInList && (isBehindBlank || lines.at(-1)?.role === 'code');
    add(isCode ? 'code' : 'text');
    isBehindBlank = false;
  }
  return { lines, open: fence === null ? (isOpenHtml ? 'html' : null) : 'code' };
}

const LIST_ITEM = /^\s*(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/;

function indentOf(line: string): number {
  let indent = 0;
  for (const sign of line) {
    if (sign === ' ') indent += 1;
    else if (sign === '\t') indent += 4 - (indent % 4);
    else break;
  }
  return indent;
}

/** The line in which the HTML that begins in this one ends: the number of lines when it never does, null when none begins. */
function endOfHtml(lines: readonly TextLine[], from: number): number | null {
  const { line = '' } = lines[from] ?? {};
  const [, isComment, name = ''] = /^ {0,3}<(?:(!--)|([a-z][a-z\d-]*)(?=[\s/>]|$))/i.exec(line) ?? [];
  if (isComment) {
    let [end, rest] = [from, line.slice(line.indexOf('<!--') + 4)];
    while (end < lines.length && !rest.includes('-->')) {
      end += 1;
      rest = lines[end]?.line ?? '';
    }
    return end;
  }
  if (name === '' || VOID_ELEMENTS.has(name.toLowerCase()) || line.endsWith('/>')) return null;
  const tags = new RegExp(`<(/?)${name}(?=[\\s/>]|$)`, 'gi');
  let depth = 0;
  for (let index = from; index < lines.length; index += 1) {
    for (const [, closes] of (lines[index]?.line ?? '').matchAll(tags)) depth += closes ? -1 : 1;
    if (depth <= 0) return index;
  }
  return lines.length;
}

/** The place behind the whole block that holds this character. Throws where nothing can be put. */
export function endOfBlockAt({ lines, open }: MarkdownLines, at: number): number {
  let index = Math.max(
    0,
    lines.findLastIndex(({ start }) => start <= at),
  );
  const first = lines[index];
  if (!first) return 0;
  if (first.role === 'code' || first.role === 'fenceStart') throw new AssistantNoteImageError('anchorInCode');
  index = first.last;
  for (let next = nextOfBlock(lines, index); next !== null; next = nextOfBlock(lines, index)) index = next;
  if (index === lines.length - 1) requireEnd(open);
  return lines[index]?.end ?? 0;
}

/** Throws for a text that ends in code or HTML: whatever stands behind it belongs to that. */
export function requireEnd(open: MarkdownLines['open']): void {
  if (open !== null) throw new AssistantNoteImageError(open === 'code' ? 'anchorInCode' : 'anchorInContainer');
}

/** The next line that belongs to the block, or null at its end. */
function nextOfBlock(lines: readonly KnownLine[], index: number): number | null {
  let next = index + 1;
  while (lines[next]?.role === 'text' && lines[next]?.line.trim() === '') next += 1;
  const [line, before] = [lines[next], lines[index]];
  if (!line || !before) return null;
  const { role, last, isInList } = line;
  const isIndented = /^[ \t]/.test(line.line);
  // A fence that stands by itself may be indented, too.
  if (role === 'code' || role === 'fenceEnd' || (isIndented && (role !== 'fenceStart' || isInList))) return last;
  const goesOn = next === index + 1 && role === 'text' && before.role === 'text' && !HEADING.test(before.line);
  return goesOn && !BEGINS_BLOCK.test(line.line) ? next : null;
}

const HEADING = /^ {0,3}#{1,6}(?:\s|$)/;
/** A list item, a quote, a heading, a dividing line or a row of a table. */
const BEGINS_BLOCK = /^ {0,3}(?:(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)|>|#{1,6}(?:\s|$)|([-*_])(?:[ \t]*\1){2,}[ \t]*$|\|)/;
