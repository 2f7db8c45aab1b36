/** Copies plain text, on every kind of host, and says whether it worked. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/workspace/translate';

/** Copies a text and tells the person so. With a label they read what was copied. */
export async function copyTextWithNotice(text: string, label?: string): Promise<boolean> {
  if (text === '') return false;
  const { ok, error } = await writeClipboardText(text);
  const { push, pushError } = useNotificationsStore.getState();
  if (ok) {
    remember(text);
    push(label ? `Copied: ${label}` : 'Copied to clipboard', 'success');
  } else {
    pushError(translateNow('errors.clipboard'), error);
  }
  return ok;
}

let remember = (_text: string): void => {};

/** For the clipboard history alone: it is told what the program copies. */
export function registerCopyHistory(add: (text: string) => void): void {
  remember = add;
}

interface WrittenText {
  readonly ok: boolean;
  /** Why the last way failed. */
  readonly error?: unknown;
}

/** The host's clipboard, the browser's, and the way of old pages, until one takes the text. */
export async function writeClipboardText(text: string): Promise<WrittenText> {
  const host = getDesktopBridge()?.writeClipboard;
  const ways = [
    host && (() => host(text)),
    navigator.clipboard?.writeText && (() => navigator.clipboard.writeText(text)),
    () => copyFromPage(text),
  ];
  let error: unknown;
  for (const write of ways) {
    if (!write) continue;
    try {
      await write();
      return { ok: true };
    } catch (failure) {
      error = failure;
    }
  }
  return { ok: false, error };
}

function copyFromPage(text: string): void {
  const focused = document.activeElement;
  const area = document.createElement('textarea');
  area.value = text;
  Object.assign(area.style, {
    position: 'fixed',
    insetBlockStart: '-9999px',
    insetInlineStart: '-9999px',
    opacity: '0',
  });
  document.body.append(area);
  area.select();
  const isCopied = document.execCommand('copy');
  area.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  if (!isCopied) throw new Error('The page may not copy.');
}
