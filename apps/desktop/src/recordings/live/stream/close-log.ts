/** Notes why a meeting's line closed, for those who build the app. What the person ended is no error. */
import { appendErrorLog } from '@/foundation/failures/error-log';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { LiveLine } from './live-line';
import type { CloseCause, Closing } from './live-protocol';

export function logClose(line: LiveLine, cause: CloseCause, { code, reason }: Closing, wasReady: boolean): void {
  const detail = [
    `cause=${cause}`,
    `code=${code ?? 'none'}`,
    `reason=${reason || 'none'}`,
    `afterMs=${Date.now() - line.openedAt()}`,
    `ready=${wasReady}`,
    `retries=${line.tries()}`,
  ].join(' ');
  const message = `Meeting connection closed: ${cause}`;
  if (!cause.startsWith('person_')) return appendErrorLog('live.stream.closed', message, detail);
  const tell = async () => getDesktopBridge()?.pushDiag?.({ message, detail, context: 'meeting', tone: 'info' });
  tell().catch(() => undefined);
}
