/** Grammar: the app asks for the selected text, or for all of it, and says what to mark. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { UnknownRecord } from '@/domain/unknown-value';
import { replaceWords } from '@/editor/document/words-in-place';
import { sendEditorEvent } from '../bridge/events';
import { appMarks, readRange } from './app-marks';
import { checkedBlocks } from './checked-text';

const MOST_CHARACTERS = 12_000;

export const grammarMarks = appMarks({
  event: 'grammar',
  words: 'find',
  className: 'qv-grammar',
  classOf: ({ kind }) => (kind === 'style' ? 'qv-grammar qv-grammar-style' : 'qv-grammar'),
});

export function sendGrammarText({ state: { doc, selection } }: EditorView): void {
  const range = selection.empty ? { from: 0, to: doc.content.size } : selection;
  sendEditorEvent('grammarText', {
    blocks: checkedBlocks(doc, range, MOST_CHARACTERS),
    selection: !selection.empty,
  });
}

/** The mark goes with its words, or because other words stand there by now. */
export function replaceGrammar(view: EditorView, command: UnknownRecord): void {
  if (replaceWords(view, readRange(command), String(command['find']), String(command['value']))) return;
  dropGrammar(view, command);
  sendEditorEvent('grammarStale');
}

export function dropGrammar(view: EditorView, { from, to }: UnknownRecord): void {
  grammarMarks.drop(view, (mark) => mark.from === from && mark.to === to);
}
