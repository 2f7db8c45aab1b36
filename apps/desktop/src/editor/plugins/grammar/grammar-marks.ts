/**
 * What a grammar check found, drawn under the words that it found fault with. The check itself happens elsewhere and hands
 * its results over; whoever shows a menu for them hears from here which one was clicked.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { wordsStandThere } from '../../document/words-in-place';
import { followWords } from '../word-marks';
import { forgetGrammarIssueOf, onGrammarCheckDisabled, publishGrammarIssue, setGrammarPhase } from './grammar-check';

export interface GrammarMark extends TextRange {
  readonly id: string;
  /** The words that the mark is about, as `wordsBetween` reads them. */
  readonly find: string;
  readonly replace: string;
  /** "grammar"; anything else is a matter of style. */
  readonly kind: string;
  /** Tells the person why. */
  readonly note: string;
}

export type GrammarChange =
  | { readonly kind: 'set'; readonly marks: readonly GrammarMark[] }
  | { readonly kind: 'clear' }
  /** The person has dealt with that one. */
  | { readonly kind: 'resolve'; readonly id: string };

const KEY = new PluginKey<DecorationSet>('qv-grammar-check');

export function grammarMarksPlugin(): Plugin<DecorationSet> {
  return new Plugin<DecorationSet>({
    key: KEY,
    state: {
      init: () => DecorationSet.empty,
      apply: (transaction, before) => {
        const change: GrammarChange | undefined = transaction.getMeta(KEY);
        if (change?.kind === 'set') return drawMarks(transaction.doc, change.marks);
        if (change?.kind === 'clear') return DecorationSet.empty;
        const drawn = change
          ? before.remove(before.find(undefined, undefined, ({ mark }) => mark.id === change.id))
          : before;
        return transaction.docChanged ? followWords(drawn, transaction, (one) => markOf(one).find) : drawn;
      },
    },
    props: {
      decorations: (state) => KEY.getState(state),
      handleDOMEvents: {
        contextmenu: (view, event) => {
          const place = view.posAtCoords({ left: event.clientX, top: event.clientY });
          if (place) publishIssueAt(view, place.pos);
          // The page's menu opens, or the browser's.
          return false;
        },
      },
    },
    view: (view) => {
      const stop = onGrammarCheckDisabled(() => {
        setGrammarPhase('idle');
        if (!view.isDestroyed) clearGrammarMarks(view);
      });
      return {
        destroy: () => {
          stop();
          forgetGrammarIssueOf(view);
        },
      };
    },
  });
}

export function changeGrammarMarks(view: EditorView, change: GrammarChange): void {
  view.dispatch(view.state.tr.setMeta(KEY, change).setMeta('addToHistory', false));
}

export function clearGrammarMarks(view: EditorView): void {
  changeGrammarMarks(view, { kind: 'clear' });
}

/** The first of the list that stands at or beside a position. */
export function grammarMarkAt(state: EditorState, position: number): GrammarMark | undefined {
  return KEY.getState(state)
    ?.find(position, position)
    .toSorted((one, other) => one.spec.order - other.spec.order)
    .map(markOf)[0];
}

/** Leaves out those whose words have changed since they were checked. */
function drawMarks(doc: Node, marks: readonly GrammarMark[]): DecorationSet {
  const drawn = marks.flatMap((mark, order) => {
    if (!wordsStandThere(doc, mark, mark.find)) return [];
    const look = { class: mark.kind === 'grammar' ? 'qv-grammar-issue' : 'qv-style-issue' };
    return [Decoration.inline(mark.from, mark.to, look, { key: mark.id, mark, order })];
  });
  return DecorationSet.create(doc, drawn);
}

function markOf({ from, to, spec }: Decoration): GrammarMark {
  return { ...spec.mark, from, to };
}

function publishIssueAt(view: EditorView, position: number): void {
  const mark = grammarMarkAt(view.state, position);
  if (!mark) return;
  const { id: issueId, from, to, replace, kind, note } = mark;
  const original = view.state.doc.textBetween(from, to, ' ', ' ');
  publishGrammarIssue({ issueId, from, to, original, replace, kind, note, view });
}
