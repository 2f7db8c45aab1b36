/** Stands in for dictation: puts a sentence at the caret at once, and lets its words be seen one after another. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { dictationRevealRuns, withDictationReveal } from '@/editor/plugins/dictation/dictation-reveal';

const SENTENCE = 'The quick brown fox jumps over the lazy dog. ';
const WORD_MS = 250;

export function revealWords(view: EditorView): void {
  const { from } = view.state.selection;
  const words = [...SENTENCE.matchAll(/\S+/g)].map(({ 0: word, index }) => ({
    from: from + index,
    to: from + index + word.length,
  }));
  let shown = 0;
  const step = () => {
    shown += 1;
    const isOver = shown > words.length;
    view.dispatch(withDictationReveal(view.state.tr, isOver ? null : { words, shown }).setMeta('addToHistory', false));
  };
  view.dispatch(withDictationReveal(view.state.tr.insertText(SENTENCE), { words, shown }));
  const timer = setInterval(step, WORD_MS);
  dictationRevealRuns.set(view, () => clearInterval(timer));
  view.focus();
}
