/**
 * Corrections of words in a note: somebody looked at them, and by the time of the answer other words may stand there. Then
 * nothing changes.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { wordRangeAt } from '@/text/spellcheck/misspelled-word';
import { applyAsOwnStep } from './changes';

/** One character for each position: line breaks between blocks, and U+FFFC for each image or chip. */
export function wordsBetween(doc: Node, { from, to }: TextRange): string {
  return doc.textBetween(from, to, '\n', '\ufffc');
}

export function wordsStandThere(doc: Node, range: TextRange, words: unknown): boolean {
  const { from, to } = range;
  return from >= 0 && from < to && to <= doc.content.size && wordsBetween(doc, range) === words;
}

/** The new words have the format that the old ones began with. Answers false when other words stand there. */
export function replaceWords(view: EditorView, range: TextRange, words: string, replacement: string): boolean {
  return applyAsOwnStep(view, ({ doc, tr, schema }) => {
    if (!wordsStandThere(doc, range, words)) return null;
    const { from, to } = range;
    if (replacement === '') return tr.delete(from, to).scrollIntoView();
    tr.replaceWith(from, to, schema.text(replacement, doc.nodeAt(from)?.marks));
    return tr.setSelection(TextSelection.create(tr.doc, from + replacement.length)).scrollIntoView();
  });
}

/** Corrects the word at a position of `doc`, the document that the person clicked in. */
export function replaceMisspellingInEditor(
  view: EditorView,
  position: number | null,
  word: string,
  replacement: string,
  doc: Node,
): boolean {
  if (!view.editable || view.state.doc !== doc || position === null || replacement === '') return false;
  const place = doc.resolve(position);
  const block = { from: place.start(), to: place.end() };
  const found = place.parent.isTextblock && wordRangeAt(wordsBetween(doc, block), word, position - block.from);
  if (!found) return false;
  const range = { from: block.from + found.start, to: block.from + found.end };
  return replaceWords(view, range, word, replacement);
}
