/**
 * Opens the lines over which a capture is sent while it is recorded, one after the other:
 *
 *   none
 *     │ connect
 *   opening <──────────────────────────────┐
 *     │ the service takes sound            │ after a while, or as soon as there is a network
 *   ready ── the line breaks ──> waiting ──┘
 *     │ the sound ends, or pauses
 *   ending ── the last text is there ──> none
 *
 * A line may also break while it opens. What is sent, and which text a broken line costs, is for the client to know.
 */
import type { UnknownRecord } from '@/domain/unknown-value';
import { openApiWebSocket } from '@/foundation/cloud/api/api-websocket';
import { abortableDelay } from '@/foundation/failures/abort';
import { type Closing, closingFor, readServerMessage } from './live-protocol';

type LineState =
  | { readonly kind: 'none' }
  | { readonly kind: 'opening'; readonly socket: WebSocket }
  | { readonly kind: 'ready'; readonly socket: WebSocket; readonly since: number }
  | { readonly kind: 'ending'; readonly socket: WebSocket; readonly mode: 'stop' | 'pause' }
  | { readonly kind: 'waiting'; readonly timer: ReturnType<typeof setTimeout> };

/** A state in which there is a line. */
export type OpenLine = Extract<LineState, { readonly socket: WebSocket }>;

export interface LineOptions {
  /** Read for each line, so that a renewed token goes with the next one. */
  readonly url: string | (() => string);
  /** A line that was ready for so long was a good one: the waits begin anew. */
  readonly stableMs: number;
  /** False while nothing is to be sent. */
  readonly isWanted: () => boolean;
  readonly onConnect: () => void;
  /** The address with what this one line asks for. */
  readonly addressFor?: (address: string) => string;
  readonly onOpen?: () => void;
  readonly onMessage: (message: UnknownRecord) => void;
  readonly onError: () => void;
  /** No other line follows, unless the client calls `tryAgain`. */
  readonly onLost: (closing: Closing, line: OpenLine) => void;
}

const RENEWAL_MS = 10_000;

export type LiveLine = ReturnType<typeof createLiveLine>;

export function createLiveLine(options: LineOptions) {
  const { url, stableMs, isWanted, onConnect, addressFor, onOpen, onMessage, onError, onLost } = options;
  let state: LineState = { kind: 'none' };
  /** Of the latest line. */
  let address = '';
  let openedAt = 0;
  /** Lines that broke, since the last good one. */
  let tries = 0;
  let renewal: Promise<unknown> | undefined;

  const addressNow = () => (typeof url === 'function' ? url() : url);
  const lineNow = (): OpenLine | undefined => ('socket' in state ? state : undefined);
  const enter = (next: LineState) => {
    if (state.kind === 'waiting') clearTimeout(state.timer);
    if (state.kind === 'ready' && Date.now() - state.since >= stableMs) tries = 0;
    state = next;
  };

  const lose = (closing: Closing) => {
    const line = lineNow();
    enter({ kind: 'none' });
    if (line) onLost(closing, line);
  };
  /** Closes the line without waiting for the other side, which may be gone. */
  const abandon = (closing: Closing) => {
    lineNow()?.socket.close(closing.code, closing.reason);
    lose(closing);
  };

  const connect = () => {
    enter({ kind: 'none' });
    if (!isWanted()) return;
    address = addressNow();
    onConnect();
    const socket = openApiWebSocket(addressFor?.(address) ?? address);
    openedAt = Date.now();
    enter({ kind: 'opening', socket });
    const listen = <Type extends keyof WebSocketEventMap>(type: Type, hear: (event: WebSocketEventMap[Type]) => void) =>
      socket.addEventListener(type, (event) => {
        if (lineNow()?.socket === socket) hear(event);
      });
    listen('open', () => onOpen?.());
    listen('message', ({ data }) => {
      const message = readServerMessage(data);
      if (message) onMessage(message);
    });
    listen('error', onError);
    listen('close', lose);
  };

  return {
    connect,
    abandon,
    now: lineNow,
    /** The latest address, for a log that leaves its token out. */
    address: () => address,
    /** Whether the next line would have another address, as with a new token or lease. */
    isOutdated: () => addressNow() !== address,
    openedAt: () => openedAt,
    tries: () => tries,

    /** Notes that the service takes sound from now on. */
    beReady(): void {
      const line = lineNow();
      if (line?.kind === 'opening') enter({ kind: 'ready', socket: line.socket, since: Date.now() });
    },

    /** Opens the next line after a while, which may depend on how many have broken. */
    tryAgain(waitOf: (tries: number) => number): { readonly attempt: number; readonly waitMs: number } {
      tries += 1;
      const waitMs = waitOf(tries);
      const timer = setTimeout(async () => {
        await renewal;
        if (state.kind === 'waiting' && state.timer === timer) connect();
      }, waitMs);
      enter({ kind: 'waiting', timer });
      return { attempt: tries, waitMs };
    },
    stopWaiting(): void {
      if (state.kind === 'waiting') enter({ kind: 'none' });
    },
    /** Tries again at once, as the network is back. After a sleep (`woke`) it also replaces an open line, which may be dead by now. */
    reconnectNow(woke: boolean): void {
      if (renewal || !isWanted()) return;
      if (state.kind === 'waiting') connect();
      else if (woke && lineNow()?.socket.readyState === WebSocket.OPEN) abandon(closingFor('app_wake'));
    },
    /** Makes the next line wait for a new token, but not for long. */
    awaitToken(renewed: Promise<unknown>): void {
      renewal = Promise.race([renewed, abortableDelay(undefined, RENEWAL_MS)]).finally(() => {
        renewal = undefined;
      });
    },

    /** Ends the sound of the line and gives its socket, over which the last text still comes. */
    end(mode: 'stop' | 'pause'): WebSocket | undefined {
      const socket = lineNow()?.socket;
      if (socket) enter({ kind: 'ending', socket, mode });
      return socket;
    },
    /** Forgets the line and gives its socket, which stays open. */
    letGo(): WebSocket | undefined {
      const socket = lineNow()?.socket;
      if (socket) enter({ kind: 'none' });
      return socket;
    },
  };
}
