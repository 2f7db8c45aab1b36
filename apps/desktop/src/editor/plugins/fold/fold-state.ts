/**
 * The blocks that folded headings hide. Blocks that show a running recording are never among them. They are looked up anew
 * when blocks come or go; typing only moves the marks along.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { mergeRanges, type TextRange } from '@/domain/text-ranges';
import { foldedSectionEnd, holdsFoldable, holdsLiveCaptureBlock, isCollapsedHeading } from '@/text/heading-fold/ranges';
import { stepsStayInTextblocks } from '../../document/changed-ranges';

export interface FoldState {
  readonly decorations: DecorationSet;
  /** How many headings are folded. */
  readonly collapsed: number;
  /** Of long folds the hidden blocks, by their index in the note: `to` is behind the last one. A style sheet hides them. */
  readonly sheet: readonly TextRange[];
}

export const FOLD_KEY = new PluginKey<FoldState>('qv-heading-fold');

/** From so many blocks on, one rule of a style sheet is quicker than a mark on each block. */
const LONG_FOLD = 100;
const canHideBySheet = globalThis.CSS?.supports('selector(:nth-child(1 of div))') ?? false;

const HIDDEN = { isHidden: true };

export function hideFolded(doc: Node): FoldState {
  const decorations: Decoration[] = [];
  const sheet: TextRange[] = [];
  let collapsed = 0;

  const hide = (parent: Node, heading: number, start: number) => {
    const end = foldedSectionEnd(parent, heading);
    const isLong = canHideBySheet && parent === doc && end - heading > LONG_FOLD;
    let pos = start;
    for (let index = heading + 1; index < end; index += 1) {
      const block = parent.child(index);
      const to = pos + block.nodeSize;
      if (holdsLiveCaptureBlock(block)) {
        // It stays in sight.
      } else if (isLong) sheet.push({ from: index, to: index + 1 });
      else decorations.push(Decoration.node(pos, to, { class: 'qv-folded' }, HIDDEN));
      pos = to;
    }
  };
  doc.descendants((node, pos, parent, index) => {
    if (parent && isCollapsedHeading(node)) {
      collapsed += 1;
      hide(parent, index, pos + node.nodeSize);
    }
    return holdsFoldable(node);
  });
  return { decorations: DecorationSet.create(doc, decorations), collapsed, sheet: mergeRanges(sheet) };
}

export function followChange(transaction: Transaction, folds: FoldState): FoldState {
  if (!transaction.docChanged) return folds;
  const { doc, mapping } = transaction;
  if (!stepsStayInTextblocks(transaction)) return hideFolded(doc);
  const decorations = folds.decorations.map(mapping, doc);
  return decorations === folds.decorations ? folds : { ...folds, decorations };
}

/** Tells without a walk through the note whether any heading is folded. */
export function hasFolds(state: EditorState): boolean {
  return (FOLD_KEY.getState(state)?.collapsed ?? 0) > 0;
}

/** The same for the selection: false when no fold can hide any of it. */
export function mayHideSelection(state: EditorState): boolean {
  const folds = FOLD_KEY.getState(state);
  if (!folds || folds.collapsed === 0) return false;
  const { $from, $to, from, to } = state.selection;
  const [first, last] = [$from.index(0), $to.indexAfter(0)];
  return (
    folds.sheet.some((range) => first < range.to && range.from <= last) ||
    folds.decorations.find(from, to, (spec) => spec === HIDDEN).length > 0
  );
}
