/** Draws what the app points to: what it found, and a ring around the block that it works on. */
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import type { DrawnMatches } from '@/editor/plugins/find/drawn-matches';

/** What the app found. How it is drawn is loaded with the first search. */
export interface FoundHits extends DrawnMatches {
  readonly query: string;
  /** The hits after a change of the note. */
  follow(transaction: Transaction): FoundHits;
}

interface FindAndRing {
  readonly hits: FoundHits | null;
  /** Position of a top-level block. */
  readonly ring: number | null;
  /** Fills the block instead of lining it out. */
  readonly bar: boolean;
}

const KEY = new PluginKey<FindAndRing>('qv-android-find-ring');
const NOTHING: FindAndRing = { hits: null, ring: null, bar: false };

export const findAndRingPlugin = () =>
  new Plugin<FindAndRing>({
    key: KEY,
    state: {
      init: () => NOTHING,
      apply: (transaction, before) => {
        const given: Partial<FindAndRing> | undefined = transaction.getMeta(KEY);
        const shown = transaction.docChanged ? moved(transaction, before) : before;
        return given ? { ...shown, ...given } : shown;
      },
    },
    props: { decorations: draw },
  });

/** Changes what is given and leaves the rest. */
export function setFindAndRing(view: EditorView, shown: Partial<FindAndRing>): void {
  view.dispatch(view.state.tr.setMeta(KEY, shown).setMeta('addToHistory', false));
}

export function findAndRingOf(state: EditorState): FindAndRing {
  return KEY.getState(state) ?? NOTHING;
}

function moved(transaction: Transaction, { hits, ring, bar }: FindAndRing): FindAndRing {
  return {
    hits: hits && hits.follow(transaction),
    ring: ring === null ? null : transaction.mapping.map(ring),
    bar,
  };
}

function draw(state: EditorState): DecorationSet {
  const { hits, ring, bar } = findAndRingOf(state);
  const drawing = hits?.drawing ?? DecorationSet.empty;
  const block = ring === null ? null : state.doc.nodeAt(ring);
  if (ring === null || !block) return drawing;
  const look = { class: bar ? 'qv-android-mark' : 'qv-android-ring' };
  return drawing.add(state.doc, [Decoration.node(ring, ring + block.nodeSize, look)]);
}
