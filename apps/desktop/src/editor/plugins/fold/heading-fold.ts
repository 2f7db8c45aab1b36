/**
 * Folds what a heading announces: the blocks below it, up to the next heading of its rank, stay in the note and are hidden.
 * What a fold covers is decided in `lib/heading-fold`, for everything that asks.
 */
import { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { clampSliceFoldSizes } from '@/text/heading-fold/sizes';
import { foldRevealPlugin } from './fold-reveal';
import { foldSheetView } from './fold-sheet';
import { FOLD_KEY, followChange, hideFolded } from './fold-state';
import { foldUpkeepPlugin } from './fold-upkeep';
import { headingView } from './heading-view';
import { lineStartKeysPlugin } from './line-start-keys';

let editors = 0;

export const headingFoldPlugin = [
  $prose(() => {
    editors += 1;
    const id = String(editors);
    return new Plugin({
      key: FOLD_KEY,
      state: { init: (_config, { doc }) => hideFolded(doc), apply: followChange },
      view: (view) => foldSheetView(view, id, (state) => FOLD_KEY.getState(state)?.sheet ?? []),
      props: {
        attributes: { 'data-qv-folds': id },
        decorations: (state) => FOLD_KEY.getState(state)?.decorations,
        nodeViews: { heading: headingView },
        transformPasted: clampSliceFoldSizes,
      },
    });
  }),
  $prose(foldUpkeepPlugin),
  $prose(foldRevealPlugin),
  lineStartKeysPlugin,
];
