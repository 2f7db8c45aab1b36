/** Long notes, and long blocks in them, lay out and paint only what is near the screen. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { type BlockRuns, blocks, gatherRuns } from './block-runs';
import { cutLongTextsQuickly, followLongTexts, longTextsIn, longTextsOf } from './long-texts';
import { codeText, flowingText } from './text-runs';

/** Fewer blocks are laid out as fast as they are. */
const LONG_NOTE_BLOCKS = 100;

/** Of the text, selected. Less is laid out in no time. */
const MUCH = 50_000;

/** Of the note itself, and of the blocks in it that are long themselves. */
const runsOf = new WeakMap<EditorView, Set<BlockRuns>>();

const KEY = new PluginKey<DecorationSet>('qv-lazy-blocks');

export const lazyBlocksPlugin = $prose(
  () =>
    new Plugin<DecorationSet>({
      key: KEY,
      state: {
        init: (_config, { doc }) => longTextsOf(doc),
        apply: (transaction, texts) => followLongTexts(texts, transaction),
      },
      props: { decorations: (state) => KEY.getState(state) },
      view: (view) => {
        const known = new WeakSet<Element>();
        cutLongTextsQuickly(view.state.schema);
        const { dom } = view;
        let noteRuns: BlockRuns | undefined;
        let isMuchSelected = false;
        const update = () => {
          if (!noteRuns && dom.childElementCount >= LONG_NOTE_BLOCKS) {
            noteRuns = gatherRuns(dom);
            keepLazy(view, noteRuns);
          }
          for (const position of longTextsIn(KEY.getState(view.state) ?? DecorationSet.empty)) {
            const block = view.nodeDOM(position);
            if (!(block instanceof HTMLElement) || known.has(block) || block.matches('ul, ol')) continue;
            known.add(block);
            const code = block.querySelector<HTMLElement>(':scope .qv-code-lines');
            const rule = block.matches('.qv-long-quote') ? blocks : flowingText;
            keepLazy(view, code && rule !== blocks ? gatherRuns(code, codeText) : gatherRuns(block, rule));
          }
          for (const runs of runsOf.get(view) ?? []) runs.update();
        };
        update();
        const stopPreparing = prepareSelection(view, () => {
          const { from, to, head } = view.state.selection;
          for (const runs of runsOf.get(view) ?? []) runs.prepare(() => view.domAtPos(head).node);
          if (to - from > MUCH === isMuchSelected) return;
          isMuchSelected = !isMuchSelected;
          noteRuns?.selectMuch(isMuchSelected);
        });
        const destroy = () => {
          stopPreparing();
          for (const runs of runsOf.get(view) ?? []) runs.stop();
        };
        return { update, destroy };
      },
    }),
);

/** Keeps these runs in step with the note and its selection. Answers how to end that. */
export function keepLazy(view: EditorView, runs: BlockRuns): () => void {
  const all = runsOf.get(view) ?? new Set();
  runsOf.set(view, all.add(runs));
  return () => {
    runs.stop();
    all.delete(runs);
  };
}

/**
 * Calls `prepare` after the blocks changed and before the caret moves: there the view asks whether it has the focus. The
 * browser takes long to put a caret into blocks that no run shows yet. Answers how to stop it.
 */
function prepareSelection(view: EditorView, prepare: () => void): () => void {
  const { hasFocus } = view;
  view.hasFocus = () => {
    prepare();
    return hasFocus.call(view);
  };
  return () => void (view.hasFocus = hasFocus);
}
