/** What the parts of the live sound say to each other, and what tests order of them. */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import type { Account } from '../accounts';

/** What happens to every line that is open. */
export type LiveOrder =
  | { readonly kind: 'cut' | 'hush' | 'stopReading' | 'forget' }
  /** The service for dictations says no longer when it has written everything down, also on later lines. */
  | { readonly kind: 'growOld' }
  /** With a word before it. */
  | { readonly kind: 'handOver'; readonly retryAfterMs: number }
  | { readonly kind: 'refuse'; readonly code: string; readonly retryAfterMs?: number };

export interface LiveSound {
  open(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  order(order: LiveOrder): void;
  /** What came over the resumable streams, the latest last. */
  streams(): readonly StreamReport[];
  close(): void;
}

/** An open line, as the services behind it see it. */
export interface LiveLine {
  readonly socket: WebSocket;
  readonly query: URLSearchParams;
  readonly account: Account;
  /** Nothing, once the line was told to fall silent. */
  readonly send: (message: object) => void;
  readonly confirmsFinish: boolean;
  /** False where another device of the account records; the client has been told. */
  readonly mayBeHeard: () => boolean;
}

export interface StreamReport {
  readonly sessionId: string;
  readonly frames: number;
  /** Of all its sound. */
  readonly sha256: string;
  readonly texts: readonly string[];
}
