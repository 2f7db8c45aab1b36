/** Commands over the note as a whole, and those by which the app's clipboard and assistant work with it. */
import { fieldsOf, numberFrom } from '@/domain/unknown-value';
import { isTooLargeToPaste } from '@/editor/plugins/clipboard/paste-limit';
import { readableHtml } from '@/text/clipboard/foreign-html';
import { partSignature } from '@/text/note-text/mail-signature';
import { settleAssistantCall } from '../bridge/assistant-relay';
import { flushDurableNote } from '../bridge/durability';
import { codeOf, sendEditorEvent } from '../bridge/events';
import { sendClipboard } from '../page/clipboard-event';
import { textForEditor } from '../page/note-text';
import type { CommandTable } from './command-table';

/**
 * Each command that needs the editor works through the session handle it is given. Results go back
 * as editor events, while a command that can't be carried out throws an error with a short code.
 * Only flush turns its own failure into an event. Where text is replaced, storing it durably is
 * the last step.
 */
export const noteCommands: CommandTable = {
  flush: async () => {
    try {
      await flushDurableNote();
      sendEditorEvent('flushed');
    } catch (failure) {
      sendEditorEvent('flushed', { error: codeOf(failure, 'flush_failed') });
    }
  },
  // The title is sent before the text is awaited, and a failure in taking or storing the text
  // rejects the whole command.
  content: async ({ value, hasValue, title, metadata }, handle) => {
    // An empty note in place of a missing one would be stored over the one that is there.
    if (typeof value !== 'string' || hasValue !== true) throw new Error('note_text_missing');
    if (title != null) sendEditorEvent('restoreTitle', { title, metadata: fieldsOf(metadata) });
    await handle.takeText(textForEditor(value));
    await flushDurableNote();
  },
  compare: async ({ value }, handle) => {
    const { compareWithVersion } = await import('../version-comparison');
    sendEditorEvent('diff', { ...compareWithVersion(handle, String(value)) });
  },
  assistantResult: settleAssistantCall,
  paste: ({ html, value }, handle) => {
    const [text, markup] = [String(value), typeof html === 'string' ? html : ''];
    // Checked before either way of inserting, so a refused paste leaves the note as it was.
    if (isTooLargeToPaste(text, markup)) throw new Error('paste_too_large');
    if (markup === '') handle.insertMarkdown(partSignature(text));
    else handle.insertHtmlAtCursor(readableHtml(markup, text));
  },
  cutCommitted: ({ from, to }, handle) => {
    const { selection } = handle.view.state;
    // Nothing is deleted unless the selection is still the range named: for 5 to 9, a selection
    // that now reaches 12 throws.
    if (numberFrom(from) !== selection.from || numberFrom(to) !== selection.to) throw new Error('selection_changed');
    handle.deleteSelection();
  },
  copyAll: (_command, handle) => {
    // sendClipboard gets only the view, so the whole note must be selected first.
    handle.selectAll();
    sendClipboard(handle.view);
  },
};
