/** Tells the app when text is selected, so that it can offer what to do with it. */
import { sendEditorEvent } from '../bridge/events';

export function reportSelection(editor: HTMLElement): void {
  editor.addEventListener('input', () => {
    if (document.getSelection()?.toString()) sendEditorEvent('selection');
  });

  let lastRange: boolean | undefined;
  document.addEventListener('selectionchange', () => {
    const range = document.getSelection()?.isCollapsed === false;
    if (range !== lastRange) sendEditorEvent('range', { range });
    lastRange = range;
  });
}
