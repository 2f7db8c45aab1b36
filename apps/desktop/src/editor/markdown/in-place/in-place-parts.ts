/**
 * Writes a long text after an edit. It was read in parts, and only those that changed are written and read again: a paragraph
 * may be as long as a whole note.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { indentLike, type InPlaceTools, lettersOf, type Replacement } from './in-place-words';
import { openStretches } from '../cutting/open-signs';
import { STAND_IN } from '../cutting/own-text';
import { partsOf, placeOf, type SourceRecord } from '../source-record';

/** A text as it was written last, part by part. */
interface WrittenText {
  readonly node: Node;
  readonly parts: readonly WrittenPart[];
}

interface WrittenPart {
  /** In the document. */
  readonly size: number;
  /** With the line break or blank before it. */
  readonly text: string;
}

/** By the text as it was opened. */
const latest = new WeakMap<Node, WrittenText>();

/** Null for a text that was read at once, and for an edit that its parts can't take by themselves. */
export function writeInParts(
  old: Node,
  now: Node,
  text: string,
  record: SourceRecord,
  tools: InPlaceTools,
): Replacement | null {
  const place = placeOf(old);
  const before = latest.get(old) ?? openedText(old, text);
  if (!place || !before) return null;
  const written = before.node === now ? before : writeChanged(before, now, text, place.start, record, tools);
  if (!written) return null;
  latest.set(old, written);
  return { ...place, text: written.parts.map((part) => part.text).join('') };
}

function openedText(old: Node, text: string): WrittenText | null {
  let end = placeOf(old)?.start ?? 0;
  const parts = partsOf(old)?.map((part, index) => {
    const start = end;
    end = placeOf(part)?.end ?? end;
    return { size: part.content.size - (index > 0 ? STAND_IN.length : 0), text: text.slice(start, end) };
  });
  return parts && old.type.name === 'paragraph' ? { node: old, parts } : null;
}

function writeChanged(
  { node, parts }: WrittenText,
  now: Node,
  text: string,
  start: number,
  record: SourceRecord,
  tools: InPlaceTools,
): WrittenText | null {
  const from = node.content.findDiffStart(now.content);
  const end = node.content.findDiffEnd(now.content);
  if (from === null || !end) return null;
  const grown = now.content.size - node.content.size;
  // What stands at the edge of a part belongs to the next one, too: a blank there is the end of a line.
  const [first, contentStart] = partAt(parts, from - 1);
  const [last, lastStart] = partAt(parts, Math.max(from, end.a) + 1);
  const contentEnd = lastStart + (parts[last]?.size ?? 0) + grown;

  const opening = first > 0 ? STAND_IN : '';
  const { schema } = now.type;
  const changed = now.content.cut(contentStart, contentEnd);
  const words = schema.node('paragraph', null, opening ? changed.addToStart(schema.text(opening)) : changed);
  const written = tools.write([words], record);
  const read = tools.read(written, record);
  if (!written.startsWith(opening) || read?.length !== 1 || !read[0] || lettersOf(read[0]) !== lettersOf(words))
    return null;

  const signs = text.slice(text.lastIndexOf('\n', start - 1) + 1, start);
  const old = parts.slice(first, last + 1).map((part) => part.text);
  const own = indentLike(old.join(''), written.slice(opening.length), signs);
  const next = parts.toSpliced(first, last - first + 1, { size: contentEnd - contentStart, text: own });
  return isClosedAround(next, first) ? { node: now, parts: next } : null;
}

/** The part that holds a place, and where it begins. */
function partAt(parts: readonly WrittenPart[], place: number): readonly [index: number, start: number] {
  let start = 0;
  for (const [index, { size }] of parts.entries()) {
    if (place < start + size || index === parts.length - 1) return [index, start];
    start += size;
  }
  return [0, 0];
}

/** A new star may have found a partner in another part. */
function isClosedAround(parts: readonly WrittenPart[], index: number): boolean {
  const start = parts.slice(0, index).reduce((length, { text }) => length + text.length, 0);
  const end = start + (parts[index]?.text.length ?? 0);
  const open = openStretches(parts.map(({ text }) => text).join(''));
  return [start, end].every((border) => !open.some(({ from, to }) => from < border && border < to));
}
