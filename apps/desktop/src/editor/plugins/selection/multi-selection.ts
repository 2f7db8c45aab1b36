/**
 * Several stretches of the note selected at once, by Ctrl (or Cmd) and the mouse. The editor's own selection is always one
 * of them, the last; this plugin keeps the others. Texts are read from all, formats apply to the last one alone.
 */
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { CellSelection } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import { clampRange } from '../../document/changed-ranges';

/** The stretches beside the editor's own selection. A transaction can set them by this key. */
const KEY = new PluginKey<readonly TextRange[]>('qv-multi-selection');

export const multiSelectionPlugin = $prose(
  () =>
    new Plugin<readonly TextRange[]>({
      key: KEY,
      state: { init: () => [], apply: follow },
      props: { handleDOMEvents: { mousedown: pressed }, handleClick: clicked },
    }),
);

export function getMultiSelectionRanges(state: EditorState): readonly TextRange[] {
  return KEY.getState(state) ?? [];
}

/** All that is selected, in the order of the note. */
export function getSelectedRanges(state: EditorState): TextRange[] {
  const others = getMultiSelectionRanges(state);
  const own = getPrimaryRanges(state);
  return others.length > 0 ? mergeRanges([...others, ...own]) : own;
}

/** The editor's own selection; none for a caret. Selected table cells have a range each. */
export function getPrimaryRanges({ selection }: EditorState): TextRange[] {
  return selection.ranges
    .map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos }))
    .filter(isFilled)
    .toSorted((a, b) => a.from - b.from);
}

function setMultiSelectionRanges(transaction: Transaction, ranges: readonly TextRange[]): Transaction {
  return transaction.setMeta(KEY, ranges).setMeta('addToHistory', false);
}

/** Follows the selected stretches through a change. What is typed at their edges doesn't belong to them. */
function follow(transaction: Transaction, ranges: readonly TextRange[]): readonly TextRange[] {
  const { doc, mapping, selection } = transaction;
  const given: readonly TextRange[] | undefined = transaction.getMeta(KEY);
  if (given) return given.map(({ from, to }) => clampRange(doc, from, to)).filter(isFilled);
  if (ranges.length === 0 || (selection.from === 0 && selection.to === doc.content.size)) return NONE;
  if (!transaction.docChanged) return ranges;
  return mergeRanges(
    ranges.map(({ from, to }) => ({ from: mapping.map(from, 1), to: mapping.map(to, -1) })).filter(isFilled),
  );
}

const NONE: readonly TextRange[] = [];

function isFilled({ from, to }: TextRange): boolean {
  return from < to;
}

/** True when the press is dealt with and the editor's own selection stays as it is set here. */
function pressed(view: EditorView, event: MouseEvent): boolean {
  const { state } = view;
  const isControl = event.target instanceof Element && event.target.closest(CONTROLS) !== null;
  const place = view.posAtCoords({ left: event.clientX, top: event.clientY });
  if (event.button !== 0 || isControl || !place || state.selection instanceof CellSelection) return false;

  const others = getMultiSelectionRanges(state);
  if (event.shiftKey) return others.length > 0 && extendNearest(view, event, place.pos);
  if (hasCommandModifier(event)) {
    if (!state.selection.empty) view.dispatch(setMultiSelectionRanges(state.tr, getSelectedRanges(state)));
  } else if (others.length > 0) {
    view.dispatch(setMultiSelectionRanges(state.tr, []));
  }
  return false;
}

const CONTROLS = 'button, .qv-image-handle, .qv-image-drag, .qv-image-move';

function extendNearest(view: EditorView, event: MouseEvent, position: number): boolean {
  const { state } = view;
  const ranges = getSelectedRanges(state);
  const [nearest] = ranges.toSorted((a, b) => distance(a, position) - distance(b, position));
  if (!nearest) return false;
  const [from, to] = [Math.min(nearest.from, position), Math.max(nearest.to, position)];
  const outside = ranges.filter((range) => range.to < from || range.from > to);
  const selection = TextSelection.between(state.doc.resolve(from), state.doc.resolve(to));
  view.dispatch(setMultiSelectionRanges(state.tr.setSelection(selection), outside));
  view.focus();
  event.preventDefault();
  return true;
}

function distance({ from, to }: TextRange, position: number): number {
  return Math.max(from - position, position - to, 0);
}

/** A click with Ctrl, not a drag: it puts the caret there, and takes a stretch under it out of the selection. */
function clicked(view: EditorView, position: number, event: MouseEvent): boolean {
  if (!hasCommandModifier(event) || event.shiftKey) return false;
  const { doc, tr } = view.state;
  const others = getMultiSelectionRanges(view.state);
  const under = others.find(({ from, to }) => from <= position && position <= to);
  // The framework would select the whole block.
  tr.setSelection(TextSelection.near(doc.resolve(position)));
  view.dispatch(setMultiSelectionRanges(tr, under ? others.filter((range) => range !== under) : others));
  return true;
}
