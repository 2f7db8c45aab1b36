/** Dims the block that is being dragged. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

/** The state is where the dragged block begins. */
const KEY = new PluginKey<number | null>('qv-block-drag-source');

/**
 * showDragSource puts a position into a transaction's meta, the state keeps it in step with edits,
 * and the decoration is worked out from it for each new state.
 */
export const blockDragSourcePlugin = $prose(
  () =>
    new Plugin<number | null>({
      key: KEY,
      state: {
        init: () => null,
        apply: (tr, start) => {
          const given = tr.getMeta(KEY) as number | null | undefined;
          // Null is an answer here, the end of the drag. Only undefined means that the transaction
          // says nothing about it.
          if (given !== undefined) return given;
          // Edits during the drag shift the block: three characters inserted before a block at 10
          // take it to 13.
          return start === null ? null : tr.mapping.map(start);
        },
      },
      props: {
        decorations: (state) => {
          const start = KEY.getState(state) ?? null;
          const block = start === null ? null : state.doc.nodeAt(start);
          // After an edit, no node may begin at the kept position; then nothing is dimmed.
          if (start === null || !block) return null;
          const dimmed = Decoration.node(start, start + block.nodeSize, { class: 'qv-block-drag-source' });
          return DecorationSet.create(state.doc, [dimmed]);
        },
      },
    }),
);

/** Null when the drag is over. */
export function showDragSource(view: EditorView, start: number | null): void {
  // A drag can end after its view is destroyed, and such a view takes no transaction. Kept out of
  // the history, the dimming is nothing that undo would step through.
  if (!view.isDestroyed) view.dispatch(view.state.tr.setMeta(KEY, start).setMeta('addToHistory', false));
}
