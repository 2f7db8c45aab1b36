/**
 * The system's clipboard as the pretended host sees it: all windows of this browser have it in common, and it survives a reload.
 * It knows what is copied on the workbench, and what "other programs" put there.
 */
import { fieldsOf, parseRecord, textOrNull, trimmedText } from '@/domain/unknown-value';
import type { RecordingHost } from '../host/recording-host';

const KEY = 'workbench.system-clipboard';

/** Texts with this word are what password managers mark as secret. */
const SECRET = /\bsecret\b/i;
/** Texts with this one were copied in a program that the person has excluded. */
const PRIVATE = /\bprivate\b/i;

export function copyInOtherProgram(text: string, sourceApp: string): void {
  localStorage.setItem(KEY, JSON.stringify({ text, sourceApp, version: crypto.randomUUID() }));
}

export function answerForClipboard({ answers }: RecordingHost): void {
  const read = () => parseRecord(localStorage.getItem(KEY) ?? '') ?? {};
  answers.set('readClipboard', () => read()['text']);
  answers.set('readClipboardChange', (known: unknown) => {
    const { text, version = '' } = read();
    return { version, text: version === known ? null : text };
  });
  answers.set('writeClipboard', async (text: string) => {
    copyInOtherProgram(text, '');
    // Refused while the person is in another window; the pretended clipboard has it all the same.
    await navigator.clipboard.writeText(text).catch(() => undefined);
  });
  answers.set('clipboardSourceApp', () => textOrNull(read()['sourceApp']));
  answers.set(
    'clipboardHistoryExcluded',
    (text: string, options: unknown) =>
      SECRET.test(text) || (fieldsOf(options)['secretOnly'] !== true && PRIVATE.test(text)),
  );

  for (const event of ['copy', 'cut'] as const) window.addEventListener(event, keepCopied);
}

/** Comes after the editor's own handlers, which say what is copied instead of the selection. */
function keepCopied({ clipboardData }: ClipboardEvent): void {
  const text = clipboardData?.getData('text/plain') || selectedText();
  if (trimmedText(text) !== '') copyInOtherProgram(text, '');
}

function selectedText(): string {
  const field = document.activeElement;
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  if (!isField) return String(getSelection());
  return field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0);
}
