/**
 * The desktop host's error log. Whatever is written there passes through here, because people send the log along with
 * their feedback: tokens and signed addresses are hidden. Without a host the line is dropped.
 */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { redactSecrets } from './technical-text';

export function appendErrorLog(context: string, message: string, detail = ''): void {
  const call = async () =>
    getDesktopBridge()?.logs?.appendErrorLog?.(context, redactSecrets(message), redactSecrets(detail));
  // A log that can't be written must not become a failure of its own.
  call().catch(() => undefined);
}
