/** What the menu for Telegram does: it copies the note in the forms that Telegram reads, and pastes Telegram's Markdown. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { plainText } from '@/foundation/failures/technical-text';
import { translateNow } from '@/foundation/i18n/translate';
import { buildTelegramExport, type TelegramExport } from '@/text/export/telegram-entities';
import { telegramToMarkdownStrike } from '@/text/export/telegram-md';
import { copyTextWithNotice } from '@/workspace/clipboard-history/clipboard-utils';
import type { EditorHandle } from '../handle/editor-handle';

/**
 * Taken from the store once, when the module loads, because the functions below are no components
 * and can't use a hook.
 */
const { push } = useNotificationsStore.getState();

/** Copies the note for Telegram: as Markdown, or as a message's text with its entities, in JSON. */
export async function runTelegramExport(mode: 'markdown' | 'entities', handle: EditorHandle | null): Promise<void> {
  // Without an editor there is nothing to copy, and no notice either.
  if (!handle) return;
  let note: TelegramExport;
  try {
    // Both forms are built before the mode is looked at, so a failure in either one ends the
    // action before the clipboard is touched.
    note = buildTelegramExport(handle.view.state.doc, handle.getBodyMarkdown());
  } catch (failure) {
    push({ message: translateNow('editor.tg.exportFailed'), detail: plainText(failure) }, 'error');
    return;
  }
  const { text, entities, markdownV2, entitiesSummary } = note;
  // Text of nothing but blanks counts as empty, in both modes.
  if (text.trim() === '') {
    push(translateNow('editor.tg.empty'), 'info');
  } else if (mode === 'markdown') {
    // The notice is handed to the copying function here. The other mode pushes its own, once the
    // copy has succeeded, because that one names the entities.
    await copyTextWithNotice(markdownV2, translateNow('editor.tg.copiedMarkdown'));
  } else if (await copyTextWithNotice(JSON.stringify({ text, entities }, null, 2))) {
    push(translateNow('editor.tg.copiedEntities', { summary: entitiesSummary }), 'success');
  }
}

/**
 * Turns Telegram's strikethrough, such as "~that~", into the note's "~~that~~" and inserts the
 * result as Markdown. A refused clipboard and a failing insertion end in the same error notice.
 */
export async function pasteTelegramMarkdown(handle: EditorHandle | null): Promise<void> {
  if (!handle) return;
  try {
    const text = await navigator.clipboard.readText();
    // An empty clipboard changes nothing and reports nothing.
    if (text === '') return;
    handle.insertMarkdown(telegramToMarkdownStrike(text));
    handle.focus();
    push(translateNow('editor.tg.pasted'), 'success');
  } catch (failure) {
    push(`Telegram paste failed: ${plainText(failure)}`, 'error');
  }
}
