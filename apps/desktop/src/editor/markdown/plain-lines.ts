/**
 * A file of plain text as the document of the editor and back: each line is a paragraph, and every sign is itself. Such files end
 * their lines in more than one way, also within one file. A line keeps its own end, whatever is typed into it; a new one ends as
 * the line before it. The phone has no such files, and its page nothing of this.
 */
import { splitPlainText } from '@host-shared/document-text';
import { Fragment, type Node, type Schema } from '@milkdown/kit/prose/model';
import type { PlainFile } from '../document/note-head';
import { linesToDocument } from './lines-to-document';

export const plainFile: PlainFile = {
  readNote: (text) => ({ text, ...splitPlainText(text), isPlainText: true, lockedText: null, plainFile }),
  read: readLines,
  write: writeLines,
  writeAlike: (document) => document.children.filter(isLine).map(textOf).join('\n'),
  takeOver: takeOverLineEnds,
  cut: cutLines,
};

/** Where a paragraph stood in the text that was read or written last. */
interface Place {
  /** How the lines of that text end, one after the other. Behind the last one stands nothing. */
  readonly ends: readonly string[];
  readonly index: number;
}

const places = new WeakMap<Node, Place>();
/** Of that text, for when no line of it is left. `usual` is how the first line ended when the text came. */
const lastEnds = new WeakMap<Schema, { readonly ends: Place['ends']; readonly usual: string }>();

/** An 'insertion' is written with the line ends of the text that it joins. */
function readLines(schema: Schema, text: string, as: 'note' | 'insertion'): Node {
  const document = linesToDocument(schema, text);
  const ends = text.match(/\r\n|\n|\r/g) ?? [];
  if (as === 'note') register(schema, document.children, [...ends, ''], ends[0] ?? '\n');
  return document;
}

function register(schema: Schema, lines: readonly Node[], ends: Place['ends'], usual: string): void {
  lines.forEach((line, index) => places.set(line, { ends, index }));
  lastEnds.set(schema, { ends, usual });
}

function writeLines(document: Node): string {
  const lines = document.children.filter(isLine);
  const { schema } = document.type;
  const last = lastEnds.get(schema) ?? { ends: [''], usual: '\n' };
  const ends = lineEnds(lines, last);
  // From now on each line has its own end: the fewer edits there are between two looks, the surer is which line is which.
  if (!lines.every((line) => places.has(line))) register(schema, lines, ends, last.usual);
  return lines.map((line, index) => textOf(line) + (ends[index] ?? '')).join('');
}

/** Lines that stand in both documents end from now on as in the one that was read just now: nothing else may be new in it. */
function takeOverLineEnds(document: Node, read: Node): void {
  const takeOver = (own: Node | null, other: Node | null) => {
    const place = other && places.get(other);
    if (!own || !place || !own.eq(other)) return false;
    places.set(own, place);
    return true;
  };
  let above = 0;
  while (takeOver(document.maybeChild(above), read.maybeChild(above))) above += 1;
  let below = 1;
  const most = Math.min(document.childCount, read.childCount) - above;
  while (below <= most && takeOver(document.child(document.childCount - below), read.child(read.childCount - below))) {
    below += 1;
  }
}

/** Blocks of running processes stand between the lines, and are no text. */
function isLine(block: Node): boolean {
  return block.isTextblock || block.textContent !== '';
}

function textOf(line: Node): string {
  const { firstChild, childCount, content } = line;
  return childCount === 1 && firstChild?.isText
    ? (firstChild.text ?? '')
    : content.textBetween(0, content.size, '\n', '\n');
}

/**
 * The line end behind each line. A changed line takes that of the line which stood there, between those that stayed the
 * same.
 */
function lineEnds(lines: readonly Node[], last: { readonly ends: Place['ends']; readonly usual: string }): string[] {
  let before: Place = { ends: last.ends, index: -1 };
  const meant = lines.map((line) => (before = places.get(line) ?? { ends: before.ends, index: before.index + 1 }));
  // Fewer or more lines may stand there now than did. The last of them goes on to the end that stood there.
  let next: Place | undefined;
  let isLast = false;
  for (let index = lines.length - 1; index >= 0; index -= 1) {
    const [line, place] = [lines[index], meant[index]];
    const known = line && places.get(line);
    if (known) next = known;
    else if (place && next?.ends === place.ends && (isLast || place.index >= next.index)) {
      meant[index] = { ends: place.ends, index: next.index - 1 };
    }
    isLast = known !== undefined;
  }
  let end = last.usual;
  return meant.map(({ ends, index }, line) => {
    const own = ends[index] || end;
    // Right behind "\r" it would make one line end of two.
    const isPart = line > 0 && end === '\r' && own.startsWith('\n') && lines[line]?.childCount === 0;
    if (!isPart) end = own;
    return line < lines.length - 1 ? end : '';
  });
}

/** The browser takes as long over these lines as over others: the first of them, and the rest in pieces of so many letters. */
function cutLines(document: Node, letters: number): readonly [Node, ...(readonly Node[])[]] {
  const pieces: Node[][] = [[]];
  let size = 0;
  for (const line of document.children) {
    if (size > letters) {
      pieces.push([]);
      size = 0;
    }
    pieces.at(-1)?.push(line);
    size += line.nodeSize;
  }
  const [first, ...rest] = pieces;
  return [document.copy(Fragment.from(first)), ...rest];
}
