/** The page can't write to the phone's clipboard, so it hands the app what belongs there: the selection, or else all. */
import { AllSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { serializeForOthers } from '@/editor/plugins/clipboard/portable-clipboard';
import { markSliceCut, shareClipboardSlice } from '@/text/clipboard/slice-store';
import { sendEditorEvent } from '../bridge/events';

interface Wanted {
  /** The app then answers with the command that takes the selection out of the note. */
  readonly isCut?: boolean;
  readonly isPlain?: boolean;
}

export function sendClipboard(view: EditorView, { isCut = false, isPlain = false }: Wanted = {}): void {
  const { doc, selection } = view.state;
  const copied = selection.empty ? new AllSelection(doc) : selection;
  const text = doc.textBetween(copied.from, copied.to, '\n\n');
  const { html, id } = isPlain ? { html: '', id: '' } : serializeForOthers(view, copied.content());
  shareClipboardSlice(id);
  if (isCut) markSliceCut(id);
  sendEditorEvent('clipboard', { text, html, cut: isCut, from: selection.from, to: selection.to });
}
