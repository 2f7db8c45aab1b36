/**
 * The live lines of the reactive backend. Over one, a client names the queries that it watches; their results come at once,
 * and again after each change. Sign-in actions take this line, too. Mutations come over HTTP alone.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { JSONValue } from 'convex/values';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Account } from '../accounts';
import type { Cloud } from '../cloud';
import type { Fault } from '../faults';
import { pause } from '../web-http';
import { type FunctionCall, type Outcome, runFunction } from './run-function';

type ClientMessage =
  | { readonly type: 'Connect' | 'Event' }
  | { readonly type: 'Authenticate'; readonly value?: string; readonly baseVersion: number }
  | { readonly type: 'ModifyQuerySet'; readonly newVersion: number; readonly modifications: readonly WatchChange[] }
  | { readonly type: 'Action'; readonly requestId: number; readonly udfPath: string; readonly args: JSONValue[] };

type WatchChange =
  | { readonly type: 'Add'; readonly queryId: number; readonly udfPath: string; readonly args: JSONValue[] }
  | { readonly type: 'Remove'; readonly queryId: number };

export interface LiveLines {
  /** Takes a request to open one. */
  open(request: IncomingMessage, socket: Duplex, head: Buffer): void;
  /** Answers every watched query anew whose result is another one now. */
  refresh(): void;
  close(): void;
}

/** The client takes a line that is silent for a minute for a dead one. */
const PING_MS = 15_000;

/** Takes down a call, and gives what was ordered to go wrong with it. */
type Receive = (call: FunctionCall) => Fault | undefined;

export function createLiveLines(cloud: Cloud, receive: Receive): LiveLines {
  const sockets = new WebSocketServer({ noServer: true });
  const refreshes = new Set<() => void>();
  return {
    open: (request, line, head) =>
      sockets.handleUpgrade(request, line, head, (socket) => {
        const refresh = serveLine(socket, request, cloud, receive);
        refreshes.add(refresh);
        socket.on('close', () => refreshes.delete(refresh));
      }),
    refresh: () => refreshes.forEach((refresh) => refresh()),
    close: () => sockets.clients.forEach((socket) => socket.terminate()),
  };
}

/** Gives the function that answers anew what is watched over this line. */
function serveLine(socket: WebSocket, request: IncomingMessage, cloud: Cloud, receive: Receive): () => void {
  const origin = `http://${request.headers.host}`;
  const watched = new Map<number, { readonly call: FunctionCall; sent?: string }>();
  let account: Account | undefined;
  let version = { querySet: 0, identity: 0, ts: timestamp(0) };

  const send = (message: object) => socket.send(JSON.stringify(message));
  const ping = setInterval(() => send({ type: 'Ping' }), PING_MS);
  socket.on('close', () => clearInterval(ping));

  // One after another, because each transition begins at the version where the one before ended.
  let steps = Promise.resolve();
  const next = (step: () => Promise<void>) => {
    steps = steps.then(step).catch((error: unknown) => {
      console.error(error);
      socket.terminate();
    });
  };
  socket.on('message', (data) => {
    const message = JSON.parse((data as Buffer).toString()) as ClientMessage;
    next(() => take(message));
  });
  return () => next(() => transition());

  async function take(message: ClientMessage): Promise<void> {
    switch (message.type) {
      case 'Connect':
      case 'Event':
        return;
      case 'Authenticate':
        return authenticate(message.value, message.baseVersion);
      case 'ModifyQuerySet':
        return watch(message.modifications, message.newVersion);
      case 'Action':
        // Nobody waits for it, because it may take long.
        return void act(message.requestId, { kind: 'action', name: message.udfPath, args: message.args[0] ?? {} });
      default:
        throw new Error(`The live line carries no ${JSON.stringify(message)}.`);
    }
  }

  function watch(changes: readonly WatchChange[], querySet: number): Promise<void> {
    for (const change of changes) {
      if (change.type === 'Remove') watched.delete(change.queryId);
      else watched.set(change.queryId, { call: { kind: 'query', name: change.udfPath, args: change.args[0] ?? {} } });
    }
    const removed = changes.filter(({ type }) => type === 'Remove');
    return transition(
      { querySet },
      removed.map(({ queryId }) => ({ type: 'QueryRemoved', queryId })),
    );
  }

  async function authenticate(token: string | undefined, baseVersion: number): Promise<void> {
    account = token === undefined ? undefined : await cloud.accounts.byToken(token);
    if (account || token === undefined) return transition({ identity: baseVersion + 1 });
    send({ type: 'AuthError', error: 'Could not verify OIDC token claim', baseVersion, authUpdateAttempted: true });
  }

  async function act(requestId: number, call: FunctionCall): Promise<void> {
    const outcome = await answer(call);
    if (!outcome) return;
    const result = outcome.ok ? outcome.value : outcome.message;
    const errorData = outcome.ok ? undefined : outcome.data;
    send({ type: 'ActionResponse', requestId, success: outcome.ok, result, errorData, logLines: [] });
  }

  async function transition(changes: Partial<typeof version> = {}, modifications: object[] = []): Promise<void> {
    for (const [queryId, query] of watched) {
      const outcome = await answer(query.call);
      const text = JSON.stringify(outcome);
      if (!outcome || text === query.sent) continue;
      query.sent = text;
      const told = { queryId, logLines: [], journal: null };
      modifications.push(
        outcome.ok
          ? { type: 'QueryUpdated', value: outcome.value, ...told }
          : { type: 'QueryFailed', errorMessage: outcome.message, errorData: outcome.data, ...told },
      );
    }
    const endVersion = { ...version, ts: timestamp(Date.now()), ...changes };
    send({ type: 'Transition', startVersion: version, endVersion, modifications });
    version = endVersion;
  }

  /** Undefined when nothing comes back. */
  async function answer(call: FunctionCall): Promise<Outcome | undefined> {
    const fault = receive(call);
    if (fault?.cutAfterBytes !== undefined) socket.terminate();
    if (fault?.silent || socket.readyState !== socket.OPEN) return undefined;
    if (fault?.delayMs) await pause(fault.delayMs);
    if (fault?.status) return { ok: false, message: JSON.stringify(fault.body) };
    return runFunction(call, { cloud, account, origin });
  }
}

/** As the client reads it: 64 bits, the lowest byte first. */
function timestamp(ms: number): string {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64LE(BigInt(ms));
  return bytes.toString('base64');
}
