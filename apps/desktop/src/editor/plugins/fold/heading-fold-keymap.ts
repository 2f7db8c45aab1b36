/**
 * Keys around folded headings: heading and hidden blocks act as one closed block. No key leads into it, splits it or joins
 * anything with text that can't be seen.
 */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import {
  type Command,
  type EditorState,
  Plugin,
  PluginKey,
  Selection,
  TextSelection,
  type Transaction,
} from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import {
  foldedChildIndexes,
  foldedRanges,
  foldHolds,
  type FoldRange,
  foldRangeAt,
  holdsLiveCaptureBlock,
} from '@/text/heading-fold/ranges';
import { syncFoldSize } from '@/text/heading-fold/sizes';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../markdown/empty-lines';
import { hasFolds } from './fold-state';

export const headingFoldKeymapPlugin = $prose(() => {
  // A command that returns false leaves the key to later handlers and the browser; true ends its
  // handling, even when nothing was changed.
  const handleKeys = keydownHandler({
    Enter: foldEnter,
    ArrowDown: foldArrowForward('down'),
    ArrowRight: foldArrowForward('right'),
    ArrowUp: foldArrowBack('up'),
    ArrowLeft: foldArrowBack('left'),
    Backspace: foldBackspace,
    Delete: foldDelete,
  });
  // The cheap count in `hasFolds` comes first, so a note without folds never pays for the lookups
  // in the commands.
  return new Plugin({
    key: new PluginKey('qv-heading-fold-keymap'),
    props: { handleKeyDown: (view, event) => hasFolds(view.state) && handleKeys(view, event) },
  });
});

/** Opens a line behind the hidden blocks. */
const foldEnter: Command = ({ doc, selection, tr }, dispatch) => {
  // Unlike the arrows and Delete, this also takes a selection inside the heading, as long as it
  // reaches the end of the text.
  const fold = foldAround(doc, selection);
  if (!fold || !isAtEnd(selection.$to)) return false;
  if (!selection.empty) tr.deleteSelection();
  // Deleting text inside the heading leaves `fold.pos` valid but not `fold.to`, so only the
  // position is handed on.
  dispatch?.(openLineAfterFold(tr, fold.pos));
  return true;
};

function foldArrowForward(direction: 'down' | 'right'): Command {
  return ({ doc, selection, tr }, dispatch, view) => {
    const fold = foldAtCaret(doc, selection);
    // In a heading that wraps over several lines, ArrowDown has to move between these first.
    // `endOfTextblock` needs the view, so without one the command declines.
    if (!fold || (direction === 'right' && !isAtEnd(selection.$to)) || !view?.endOfTextblock(direction)) return false;
    const place = skipFoldedSelection(doc, fold.to, 1);
    if (place) dispatch?.(tr.setSelection(place).scrollIntoView());
    else if (direction === 'down') dispatch?.(openLineAfterFold(tr, fold.pos));
    // True even for ArrowRight with nothing visible behind the fold: the key is swallowed, or the
    // browser might move the caret into hidden text.
    return true;
  };
}

function foldArrowBack(direction: 'up' | 'left'): Command {
  return ({ doc, selection, tr }, dispatch, view) => {
    const { $from, empty } = selection;
    if (!empty || !$from.parent.isTextblock || (direction === 'left' && $from.parentOffset > 0)) return false;
    const start = $from.before();
    // Where the caret would land by itself. The command steps in only if a fold holds that place,
    // so other blocks keep their usual arrows.
    const next = Selection.findFrom(doc.resolve(start), -1);
    if (!next || !foldedRanges(doc).some((fold) => foldHolds(fold, next)) || !view?.endOfTextblock(direction))
      return false;
    const place = skipFoldedSelection(doc, start, -1);
    if (place) dispatch?.(tr.setSelection(place).scrollIntoView());
    return true;
  };
}

const foldBackspace: Command = (state, dispatch) => {
  const { $from, empty } = state.selection;
  const found = empty ? foldedBlockBefore($from) : null;
  // Without `dispatch` the command only tells whether it applies.
  if (found) dispatch?.(joinIntoFoldedHeading(state, found));
  return found !== null;
};

const foldDelete: Command = (state, dispatch) => {
  const { doc, selection } = state;
  const fold = foldAtCaret(doc, selection);
  if (!fold || !isAtEnd(selection.$to)) return false;
  const place = skipFoldedSelection(doc, fold.to, 1);
  const found = place && foldedBlockBefore(place.$from);
  // The next visible text may belong to something other than the block right behind this fold.
  // Then nothing is joined, but the key still counts as handled, so no default deletion reaches
  // the hidden blocks.
  if (found?.headingPos === fold.pos) dispatch?.(joinIntoFoldedHeading(state, found));
  return true;
};

/** The fold of the heading whose text holds the selection. */
function foldAround(doc: Node, selection: Selection): FoldRange | null {
  // `before()` throws at the top of the note, so the test for a text selection has to come first.
  const { $from, $to } = selection;
  return selection instanceof TextSelection && $from.sameParent($to) ? foldRangeAt(doc, $from.before()) : null;
}

function foldAtCaret(doc: Node, selection: Selection): FoldRange | null {
  const fold = selection.empty ? foldAround(doc, selection) : null;
  // A folded heading with nothing behind it hides nothing, and its keys work as in any other
  // heading.
  return fold && fold.from < fold.to ? fold : null;
}

function isAtEnd({ parent, parentOffset }: ResolvedPos): boolean {
  return parentOffset === parent.content.size;
}

/** The nearest place for the caret that no fold hides. */
export function skipFoldedSelection(doc: Node, start: number, direction: 1 | -1): Selection | null {
  // With a heading at 0 to 3 and hidden blocks up to 13, a search back from 13 first lands in the
  // last hidden block, goes on from 3 and ends at 2, behind the heading's text.
  const folds = foldedRanges(doc);
  let from = start;
  // The search moves in one direction and leaves a fold for good once it has skipped it, so one
  // try more than there are folds is enough.
  for (let tries = 0; tries <= folds.length; tries += 1) {
    const place = Selection.findFrom(doc.resolve(from), direction);
    const fold = place && folds.find((each) => foldHolds(each, place));
    if (!fold) return place;
    from = direction > 0 ? fold.to : fold.from;
  }
  return null;
}

function openLineAfterFold(tr: Transaction, heading: number): Transaction {
  syncFoldSize(tr, heading);
  // Read from `tr.doc`, because the caller may have deleted text in the heading and the old end
  // would be too far back.
  const end = foldRangeAt(tr.doc, heading)?.to ?? heading;
  const { paragraph } = noteTypes(tr.doc.type);
  // A typing area that already stands there is used again, so no second one piles up behind the
  // fold.
  if (!isTypingArea(tr.doc.resolve(end).nodeAfter)) tr.insert(end, paragraph.create());
  return tr.setSelection(TextSelection.create(tr.doc, end + 1)).scrollIntoView();
}

/** A block right behind the hidden blocks of a fold. */
interface BlockBehindFold {
  readonly headingPos: number;
  readonly blockPos: number;
  /** False when the caret's text only begins the block, as the first item begins a list. */
  readonly isText: boolean;
}

function foldedBlockBefore($start: ResolvedPos): BlockBehindFold | null {
  if (!$start.parent.isTextblock || $start.parentOffset > 0) return null;
  let { depth } = $start;
  // Climbs to the outermost block that the caret's text begins. For the first paragraph of a
  // list's first item this goes from depth 3 to 1, the list itself, and `isText` becomes false.
  while (depth > 0 && $start.index(depth - 1) === 0) depth -= 1;
  if (depth === 0) return null;
  const parent = $start.node(depth - 1);
  const hidden = foldedChildIndexes(parent);
  let index = $start.index(depth - 1) - 1;
  // A running recording stays in sight even within a fold, so a block behind it has a visible
  // neighbour.
  if (!hidden.has(index) || holdsLiveCaptureBlock(parent.child(index))) return null;
  // Hidden headings are passed over too, so this stops at the visible heading that hides the whole
  // run.
  while (hidden.has(index)) index -= 1;
  return {
    headingPos: $start.posAtIndex(index, depth - 1),
    blockPos: $start.before(depth),
    isText: depth === $start.depth,
  };
}

/** Joins a paragraph to the folded heading before it. Any other block stays, and only the caret goes to the heading. */
function joinIntoFoldedHeading(
  { doc, tr }: EditorState,
  { headingPos, blockPos, isText }: BlockBehindFold,
): Transaction {
  const [heading, block] = [doc.nodeAt(headingPos), doc.nodeAt(blockPos)];
  if (!heading || !block) return tr;
  // The end of the heading's text, inside its closing edge: a heading at 0 with size 3 gives 2.
  const joint = headingPos + heading.nodeSize - 1;
  const isParagraph = isText && isNode(block, 'paragraph');
  // An empty last line stays where it is, and only the caret leaves it.
  const isEmptyEnd = isTypingArea(block) && block === doc.lastChild;
  // The heading must accept the joined content as a whole; otherwise the paragraph stays and only
  // the caret moves.
  if (isParagraph && !isEmptyEnd && heading.type.validContent(heading.content.append(block.content))) {
    // The block stands behind the joint, so deleting it first leaves `joint` valid. The other way
    // round, `blockPos` would be out of date.
    tr.delete(blockPos, blockPos + block.nodeSize).insert(joint, block.content);
  }
  // The caret comes to stand between the old text and the joined text.
  return tr.setSelection(TextSelection.create(tr.doc, joint)).scrollIntoView();
}
