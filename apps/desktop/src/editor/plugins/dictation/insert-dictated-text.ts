/** Puts dictated text into a note so that it reads as if it had been typed there: with the blanks that its neighbours lack. */
import { Fragment, type Node, type ResolvedPos, Slice } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { clamp } from '@/domain/numbers';
import type { TextRange } from '@/domain/text-ranges';
import { isNode, noteTypes } from '@/text/note-schema/note-types';

export interface InsertedDictation {
  readonly tr: Transaction;
  /** The places of its words, for those who let them appear one after another. */
  readonly words: readonly TextRange[];
}

/** Empty lines part paragraphs; other white space counts as a blank. Null for a text without words. */
export function insertDictatedText(state: EditorState, position: number, text: string): InsertedDictation | null {
  const paragraphs = text
    .split(/\n\s*\n/)
    .map((paragraph) => paragraph.replace(/\s+/g, ' ').trim())
    .filter(Boolean);
  const [first, ...others] = paragraphs;
  if (first === undefined) return null;
  const { tr, schema } = state;
  const place = tr.doc.resolve(textPlace(tr.doc, position));
  const before = liveTextSeparator(place, first);
  const after = needsBlankAfter(place) ? ' ' : '';
  const { paragraph } = noteTypes(state);
  if (others.length === 0 || place.parent.type.spec.code) {
    tr.insertText(before + paragraphs.join('\n\n') + after, place.pos);
  } else {
    const last = others.length - 1;
    const lines = [before + first, ...others.map((line, at) => (at === last ? line + after : line))];
    const marks = place.marks();
    const content = Fragment.from(lines.map((line) => paragraph.create(null, schema.text(line, marks))));
    tr.replace(place.pos, place.pos, new Slice(content, 1, 1));
  }
  return { tr, words: wordsIn(tr.doc, { from: place.pos, to: tr.mapping.map(place.pos, 1) }) };
}

/** A place in a line: that one, or the line beside it, or the end of the note. */
function textPlace(doc: Node, position: number): number {
  const place = doc.resolve(clamp(position, 0, doc.content.size));
  if (place.parent.isTextblock) return place.pos;
  if (place.nodeAfter?.isTextblock) return place.pos + 1;
  if (place.nodeBefore?.isTextblock) return place.pos - 1;
  return findTextInsertEnd(doc);
}

export function findTextInsertEnd(doc: Node): number {
  let end = doc.content.size;
  doc.descendants((node, position) => {
    if (node.isTextblock) end = position + 1 + node.content.size;
    return !node.isTextblock;
  });
  return end;
}

function liveTextSeparator({ parent, parentOffset }: ResolvedPos, text: string): string {
  const before = parent.textBetween(Math.max(0, parentOffset - 1), parentOffset, undefined, leafText);
  return /[^\s([{¿¡«“‘]/.test(before) && !/^[,.;:!?)]/.test(text) ? ' ' : '';
}

function needsBlankAfter({ parent, parentOffset }: ResolvedPos): boolean {
  const after = parent.textBetween(parentOffset, Math.min(parentOffset + 1, parent.content.size), undefined, leafText);
  return /[\p{L}\p{N}\ufffc]/u.test(after);
}

/** A picture gets a line of its own; a link to another note is a word among others. */
const leafText = (leaf: Node) => (isNode(leaf, 'image') ? ' ' : '\ufffc');

function wordsIn(doc: Node, { from, to }: TextRange): TextRange[] {
  const words: TextRange[] = [];
  doc.nodesBetween(from, to, ({ text }, position) => {
    for (const { 0: word, index } of text?.matchAll(/\S+/g) ?? []) {
      const start = position + index;
      const own = { from: Math.max(from, start), to: Math.min(to, start + word.length) };
      if (own.from < own.to) words.push(own);
    }
  });
  return words;
}
