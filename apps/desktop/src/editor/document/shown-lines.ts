/**
 * Keeps lines as they are on screen when their text comes back from a file. No file holds the blanks and line breaks at the ends
 * of a line or the format of a blank, and an address is a link only when it is read: but the next word belongs right there.
 */
import { Fragment, type Node, type ResolvedPos } from '@milkdown/kit/prose/model';
import { type EditorState, type Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { Transform } from '@milkdown/kit/prose/transform';
import { isMark, isNode } from '@/text/note-schema/note-types';
import { isAutolink } from '../markdown/syntax/conventions';
import { isTypingArea } from '../markdown/empty-lines';
import { lettersOf } from '../markdown/in-place/in-place-words';
import { endsInKeptParagraph } from '../markdown/note-end';
import { sameObjects } from '../markdown/source-record';
import { withoutConventionMarks } from '../schema/markdown-convention';
import { gapBefore, placedText, replaceDocument } from './replace-document';

/** The document that was read, with those lines of the shown one that are written alike. */
export function withShownLines(read: Node, shown: Node): Node {
  const lines = new Map<string, Node[]>();
  shown.descendants((node) => {
    if (!node.isTextblock) return true;
    const letters = lettersOf(node);
    const alike = lines.get(letters);
    if (alike) alike.push(node);
    else lines.set(letters, [node]);
    return false;
  });
  const adopt = (node: Node): Node => {
    if (node.isTextblock) {
      const line = lines.get(lettersOf(node))?.shift();
      return line && !line.eq(node) && areWrittenAlike(line, node) ? line : node;
    }
    const children = node.children.map(adopt);
    return sameObjects(children, node.children) ? node : node.copy(Fragment.from(children));
  };
  const adopted = adopt(read);
  // The last line is in no file, either, before there are words in it.
  const isBegun = emptyLinesAtEnd(shown) === emptyLinesAtEnd(read) + 1 && !endsInKeptParagraph(shown);
  return isBegun ? adopted.copy(adopted.content.append(Fragment.from(shown.lastChild))) : adopted;
}

/** The document that was read, with a gap for the word that somebody is about to write in a line that others changed. */
export function withShownGap(read: Node, { tr, selection }: EditorState): Node {
  const { $head } = replaceDocument(tr, read).selection;
  if (!lacksGap(selection, $head)) return read;
  return new Transform(read).insert($head.pos, read.type.schema.text(' ', $head.marks())).doc;
}

/** Makes the same gap around the caret after a change; `shown` is the selection before it. */
export function keepGap(change: Transaction, shown: Selection): Transaction {
  const { $head, head } = change.selection;
  if (!lacksGap(shown, $head)) return change;
  const isBehindBlank = /\s$/.test(placedText($head.parent.content).slice(0, $head.parentOffset));
  change.insertText(' ', head);
  return change.setSelection(TextSelection.create(change.doc, isBehindBlank ? head : head + 1));
}

function lacksGap({ $head: $shown, empty }: Selection, $now: ResolvedPos): boolean {
  const [before, now] = [$shown, $now].map(({ parent, parentOffset }) => {
    const line = placedText(parent.content);
    return parent.type.spec.code || line.trim() === '' ? null : gapBefore(line, parentOffset);
  });
  return empty && before !== 0 && before !== null && now === 0;
}

function emptyLinesAtEnd({ children }: Node): number {
  return children.length - 1 - children.findLastIndex((block) => !isTypingArea(block));
}

function areWrittenAlike(one: Node, other: Node): boolean {
  return !one.type.spec.code && one.sameMarkup(other) && wordsOf(one).eq(wordsOf(other));
}

function wordsOf(line: Node): Fragment {
  const pieces = line.children.flatMap(piecesOf);
  const isEdge = (piece: Node | undefined) => !piece || isNode(piece, 'hardbreak');
  const words = pieces.filter(
    (piece, index) => !isBlank(piece) || !(isEdge(pieces[index - 1]) || isEdge(pieces[index + 1])),
  );
  const [first, last] = [words.findIndex((word) => !isEdge(word)), words.findLastIndex((word) => !isEdge(word))];
  return Fragment.from(words.slice(Math.max(0, first), last + 1));
}

/** Words and the blanks between them. */
function piecesOf(node: Node): Node[] {
  if (!node.isText) return [node.mark(withoutConventionMarks(node.marks))];
  return (node.text?.match(/\s+|\S+/g) ?? []).map((text) => {
    const marks = withoutConventionMarks(node.marks).filter(
      (mark) => text.trim() !== '' && !(isMark(mark, 'link') && isAutolink(mark.attrs.href, text)),
    );
    return node.type.schema.text(text, marks);
  });
}

function isBlank({ text }: Node): boolean {
  return text?.trim() === '';
}
