/** Gets ready, while somebody begins to speak, what their words will need. */
import { fieldsOf } from '@/domain/unknown-value';
import { pingApiHealth } from '@/foundation/cloud/api/api';
import { renewSessionBeforeCapture } from '@/foundation/cloud/api/session-renewal';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { prewarmTrimming } from '@/recordings/audio/speech/trim-silence';

/** Prepares for a dictation. With `isLocalOnly` no server is asked. */
export function prewarmDictation(isLocalOnly = false): void {
  prewarmTrimming();
  if (isLocalOnly) return;
  pingApiHealth();
  void renewSessionBeforeCapture();
}

/** For a backend on this computer, which the host starts when it is needed. */
export async function ensureBackendReady(): Promise<void> {
  const { ok, message } = fieldsOf(await getDesktopBridge()?.backend?.ensureReady?.());
  if (ok === false) throw new Error(`Backend unavailable: ${String(message)}`);
}
