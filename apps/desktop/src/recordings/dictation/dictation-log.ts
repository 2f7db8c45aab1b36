/** Lines of the host's diagnostics about dictation; without a host they are dropped. */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

type Tone = 'info' | 'warning' | 'error';

export function logDictationEvent(message: string, detail: string, tone: Tone = 'info'): void {
  const log = async () => getDesktopBridge()?.pushDiag?.({ message, detail, context: 'dictation', tone });
  log().catch(() => undefined);
}
