/** The page can't write to the phone's clipboard, so it hands the app what belongs there: the selection, or else all. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { sendEditorEvent } from '../bridge/events';

interface Wanted {
  /** The app then answers with the command that takes the selection out of the note. */
  readonly isCut?: boolean;
  readonly isPlain?: boolean;
}

export function sendClipboard(view: EditorView, { isCut = false, isPlain = false }: Wanted = {}): void {
  const { doc, selection } = view.state;
  const { from, to, empty } = selection;
  const slice = empty ? doc.slice(0) : selection.content();
  const text = empty ? doc.textBetween(0, doc.content.size, '\n\n') : doc.textBetween(from, to, '\n\n');
  const html = isPlain ? '' : view.serializeForClipboard(slice).dom.innerHTML;
  sendEditorEvent('clipboard', { text, html, cut: isCut, from, to });
}
