/** Draws what the app points to: a ring around the block that it works on. */
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';

export interface FindAndRing {
  /** Position of a top-level block. */
  readonly ring: number | null;
  /** Fills the block instead of lining it out. */
  readonly bar: boolean;
}

const KEY = new PluginKey<FindAndRing>('qv-android-find-ring');

export const findAndRingPlugin = () =>
  new Plugin<FindAndRing>({
    key: KEY,
    state: {
      init: () => ({ ring: null, bar: false }),
      apply: (transaction, shown) => {
        const { docChanged, mapping } = transaction;
        const ring = shown.ring !== null && docChanged ? mapping.map(shown.ring) : shown.ring;
        const given: Partial<FindAndRing> | undefined = transaction.getMeta(KEY);
        return ring === shown.ring && !given ? shown : { ...shown, ring, ...given };
      },
    },
    props: { decorations: drawRing },
  });

/** Changes what is given and leaves the rest. */
export function setFindAndRing(view: EditorView, shown: Partial<FindAndRing>): void {
  view.dispatch(view.state.tr.setMeta(KEY, shown).setMeta('addToHistory', false));
}

function drawRing(state: EditorState): DecorationSet | null {
  const { ring = null, bar } = KEY.getState(state) ?? {};
  const block = ring === null ? null : state.doc.nodeAt(ring);
  if (ring === null || !block) return null;
  const look = { class: bar ? 'qv-android-mark' : 'qv-android-ring' };
  return DecorationSet.create(state.doc, [Decoration.node(ring, ring + block.nodeSize, look)]);
}
