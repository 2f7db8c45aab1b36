/**
 * Lets dictated words appear one after another. They are ordinary text of the note from the start: only decorations hide those
 * that aren't to be seen yet, and whatever the person does ends that.
 */
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { originOf } from '../../document/edit-origin';
import { perView } from '../../document/per-view';

interface DictationReveal {
  /** The places of the words, in their order. */
  readonly words: readonly TextRange[];
  /** How many of them can be seen. */
  readonly shown: number;
}

const KEY = new PluginKey<DecorationSet>('qv-dictation-reveal');

/** Whoever reveals words in an editor leaves here what stops it. Called when the person takes over, or the editor closes. */
export const dictationRevealRuns = perView<() => void>();

export const dictationRevealPlugin = $prose(
  () =>
    new Plugin<DecorationSet>({
      key: KEY,
      state: { init: () => DecorationSet.empty, apply: followReveal },
      props: { decorations: (state) => KEY.getState(state) },
      view: (editor) => ({
        update: () => {
          if (!isRevealing(editor.state)) stopRun(editor);
        },
        destroy: () => stopRun(editor),
      }),
    }),
);

/** Marks the transaction, which may bring the words in, too. Null shows all that is still hidden. */
export function withDictationReveal(tr: Transaction, reveal: DictationReveal | null): Transaction {
  return tr.setMeta(KEY, reveal);
}

export function isRevealing(state: EditorState): boolean {
  return KEY.getState(state) !== DecorationSet.empty;
}

function followReveal(tr: Transaction, words: DecorationSet): DecorationSet {
  const reveal: DictationReveal | null | undefined = tr.getMeta(KEY);
  if (reveal === null) return DecorationSet.empty;
  if (reveal)
    return DecorationSet.create(
      tr.doc,
      reveal.words.map((word, index) => markWord(word, index < reveal.shown)),
    );
  if (words === DecorationSet.empty || !(tr.docChanged || tr.selectionSet)) return words;
  // What a plugin adds to the new words is no act of the person.
  return originOf(tr).getMeta(KEY) ? words.map(tr.mapping, tr.doc) : DecorationSet.empty;
}

function markWord({ from, to }: TextRange, isShown: boolean): Decoration {
  return Decoration.inline(from, to, { class: isShown ? 'qv-reveal qv-reveal-shown' : 'qv-reveal' });
}

function stopRun(editor: EditorView): void {
  const stop = dictationRevealRuns.get(editor);
  dictationRevealRuns.set(editor, null);
  stop?.();
}
