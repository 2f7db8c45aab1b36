/** Reads the system's clipboard through the desktop host. Elsewhere no page may do so unasked. */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { clipboardEntryText } from './clipboard-entries';

export function canReadClipboard(): boolean {
  const host = getDesktopBridge();
  return Boolean(host?.readClipboardChange ?? host?.readClipboard);
}

/** Gives a function that reads it anew at each call. A host that knows of changes hands over each text only once. */
export function clipboardReader(): () => Promise<string> {
  let version: unknown = null;
  let lastText = '';
  return async () => {
    const host = getDesktopBridge();
    if (!host?.readClipboardChange) return clipboardEntryText(await host?.readClipboard?.());
    const change = fieldsOf(await host.readClipboardChange(version));
    const text = textOrNull(change['text']);
    if (text !== null) lastText = clipboardEntryText(text);
    version = change['version'] ?? null;
    return lastText;
  };
}
