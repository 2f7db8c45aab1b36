/**
 * Keeps a way out of a transcript: a paragraph always follows it. Enter in an empty last line leaves it, and Backspace
 * in an empty turn takes the turn away.
 */
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey, Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { withNextNode } from '../../document/changed-ranges';
import { depthAround } from '../../document/depth-around';
import { isTypingArea } from '../../markdown/empty-lines';
import { isPersonsEdit } from '../../document/edit-origin';
import { upkeepPlugin } from '../upkeep-plugin';

const KEY = new PluginKey('qv-transcript-editable-tail');

export const transcriptEditableTailPlugin = $prose(() => {
  const upkeep = upkeepPlugin(
    KEY,
    ({ ranges, transactions, state: { doc, tr } }) => {
      if (!transactions.every(isPersonsEdit)) return null;
      const ends = new Set<number>();
      for (const { from, to } of withNextNode(doc, ranges)) {
        doc.nodesBetween(from, to, (node, position) => {
          if (isNode(node, 'transcription_block')) ends.add(position + node.nodeSize);
          return !node.isTextblock;
        });
      }
      // The last one first, so that the places before it stay where they are.
      for (const end of [...ends].sort((a, b) => b - a)) ensureParagraph(tr, end);
      return tr;
    },
    { words: ({ selection }) => depthAround(selection.$head, (node) => isNode(node, 'transcription_block')) > 0 },
  );
  return new Plugin({
    ...upkeep.spec,
    props: {
      handleKeyDown: (view, { key }) => {
        const change = key === 'Enter' ? leaveTranscript : key === 'Backspace' ? deleteTurn : null;
        const line = change && view.editable ? emptyLineOf(view.state.selection) : null;
        const tr = line && change?.(view.state.tr, line);
        if (!tr) return false;
        view.dispatch(tr.scrollIntoView());
        return true;
      },
    },
  });
});

/** An empty paragraph with the caret in it, and the depths of the turn and the section around it. */
interface EmptyLine {
  readonly $caret: ResolvedPos;
  readonly turn: number;
  readonly section: number;
}

function emptyLineOf(selection: Selection): EmptyLine | null {
  const { $from: $caret } = selection;
  if (!(selection instanceof TextSelection) || !selection.empty || !isTypingArea($caret.parent)) return null;
  let turn = 0;
  for (let depth = $caret.depth - 1; depth > 0; depth -= 1) {
    const node = $caret.node(depth);
    if (isNode(node, 'transcript_turn') && turn === 0) turn = depth;
    if (isNode(node, 'transcription_block')) return turn > 0 ? { $caret, turn, section: depth } : null;
  }
  return null;
}

function leaveTranscript(tr: Transaction, { $caret, turn, section }: EmptyLine): Transaction | null {
  const isLastLine = $caret.depth === turn + 1 && isLastChild($caret, turn) && isLastChild($caret, section);
  if (!isLastLine) return null;
  const place = ensureParagraph(tr, $caret.after(section));
  return tr.setSelection(TextSelection.create(tr.doc, place + 1));
}

function deleteTurn(tr: Transaction, { $caret, turn, section }: EmptyLine): Transaction | null {
  const { attrs, childCount, children } = $caret.node(turn);
  // One with a translation has two texts, and is empty when both are.
  const isEmpty = childCount === 1 || (attrs['bilingual'] === true && childCount === 2 && children.every(isTypingArea));
  if ($caret.depth !== turn + 1 || !isEmpty) return null;
  const isOnlyTurn = turn === section + 1 && $caret.node(section).childCount === 1;
  const depth = isOnlyTurn ? section : turn;
  const [from, to] = [$caret.before(depth), $caret.after(depth)];
  if (from === 0 && to === tr.doc.content.size) tr.replaceWith(from, to, $caret.parent);
  else tr.delete(from, to);
  return tr.setSelection(Selection.near(tr.doc.resolve(Math.min(from, tr.doc.content.size)), -1));
}

function isLastChild($place: ResolvedPos, depth: number): boolean {
  return $place.indexAfter(depth) === $place.node(depth).childCount;
}

/** Answers where the paragraph stands. Comments show nowhere, so one below them follows as well. */
function ensureParagraph(tr: Transaction, position: number): number {
  const { paragraph } = noteTypes(tr.doc.type);
  let place = position;
  let next = tr.doc.resolve(place).nodeAfter;
  while (next && (isNode(next, 'html_comment') || isLiveCaptureBlock(next))) {
    place += next.nodeSize;
    next = tr.doc.resolve(place).nodeAfter;
  }
  if (next?.type !== paragraph) tr.insert(place, paragraph.create());
  return place;
}
