/**
 * Everything that the page says to the app travels in one envelope, as one string. The app's native part puts
 * `QuenvarEditor` into the page before any script runs.
 */
import { page } from '../page/state';

declare global {
  interface Window {
    readonly QuenvarEditor?: {
      postMessage(message: string): void;
      onmessage?: ((message: { readonly data: string }) => void) | null;
    };
  }
}

export interface EditorBridgeEnvelope {
  readonly version: 1;
  /** Missing while no note is loaded. */
  readonly documentId: string | undefined;
  readonly revision: number;
  readonly kind: 'event' | 'compact' | 'append';
  readonly payload: object;
  /** Names the receipt that a compaction waits for. */
  readonly requestId?: number;
}

export function envelopeOf(kind: EditorBridgeEnvelope['kind'], payload: object, requestId?: number): string {
  const envelope: EditorBridgeEnvelope = {
    version: 1,
    documentId: page.documentId,
    revision: page.durable.revision,
    kind,
    payload,
    ...(requestId !== undefined && { requestId }),
  };
  return JSON.stringify(envelope);
}

export function postToApp(message: string): void {
  window.QuenvarEditor?.postMessage(message);
}
