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
  readonly payload: Readonly<Record<string, unknown>>;
  /** Names the receipt that a compaction waits for. */
  readonly requestId?: number;
}

let revision = 0;

/** The highest revision that the app has named; it never goes down. */
export function raiseRevision(named: number): void {
  revision = Math.max(revision, named);
}

export function envelopeOf(
  kind: EditorBridgeEnvelope['kind'],
  payload: EditorBridgeEnvelope['payload'],
  requestId?: number,
): string {
  const envelope: EditorBridgeEnvelope = {
    version: 1,
    documentId: page.note?.documentId,
    revision,
    kind,
    payload,
    ...(requestId !== undefined && { requestId }),
  };
  return JSON.stringify(envelope);
}

export function postToApp(message: string): void {
  window.QuenvarEditor?.postMessage(message);
}
