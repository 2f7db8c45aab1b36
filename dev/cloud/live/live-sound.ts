/**
 * The sockets that take sound while it is recorded and send back what is said: "/v1/live/stream" and "/v1/live/realtime". The token
 * comes as a second subprotocol, so it stands in no address and in no list of requests. What befalls open lines is ordered here; how
 * the next ones open is a fault of their path, as with every call.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { fieldsOf } from '../../../apps/desktop/src/domain/unknown-value';
import type { Account } from '../accounts';
import { leaseOf } from '../backend/functions/capture-leases';
import type { Cloud, LoggedRequest } from '../cloud';
import type { Fault } from '../faults';
import { pause } from '../web-http';
import type { LiveLine, LiveOrder, LiveSound } from './live-line';
import { serveRealtime } from './realtime';
import { createResumableStreams } from './resumable-stream';

export const LIVE_PATH = '/v1/live/';

const SUBPROTOCOL = 'quenvarlis.v1';
const AUTH_PREFIX = 'quenvarlis.auth.';

/**
 * Checks the kind alone, and only that it is a text; the other fields are passed on as they came.
 */
export function readLiveOrder(value: unknown): LiveOrder {
  if (typeof fieldsOf(value)['kind'] !== 'string') throw new Error('A live order has a "kind".');
  return value as LiveOrder;
}

/**
 * `cloudOf` is a function because the cloud holds this very object: it is asked for on each
 * connection, not while both are being built. `receive` logs the request and hands back the fault
 * that it meets, if any.
 */
export function createLiveSound(
  cloudOf: () => Cloud,
  receive: (request: LoggedRequest) => Fault | undefined,
): LiveSound {
  // Has no server of its own and takes over connections that `open` passes in. It answers with the
  // plain subprotocol, so the one that carries the token isn't sent back.
  const sockets = new WebSocketServer({ noServer: true, handleProtocols: () => SUBPROTOCOL });
  const streams = createResumableStreams();
  // Connections that a silent fault left hanging. They never became WebSockets, so `close` has to
  // end them separately.
  const unanswered = new Set<Duplex>();
  // Once "growOld" has turned this off, nothing here turns it on again.
  let confirmsFinish = true;
  const lines = new Set<LiveLine & { readonly hush: () => void }>();

  // Faults come first, while the connection is still plain HTTP: silence, then a delay, then a
  // refusal with a status. Only then is the token looked up and the line upgraded.
  const open = async (request: IncomingMessage, connection: Duplex, head: Buffer) => {
    const { pathname, search, searchParams: query } = new URL(request.url ?? '', 'http://cloud');
    // Takes the subprotocols out of the headers before they are logged, since the token is among
    // them.
    const { 'sec-websocket-protocol': protocols = '', ...headers } = request.headers;
    const logged = Object.entries(headers).map(([name, value]) => [name, String(value)]);
    const entry = { method: 'LIVE', path: pathname, query: search, call: pathname, body: '' };
    const fault = receive({ ...entry, headers: Object.fromEntries(logged) });
    if (fault?.silent) return void unanswered.add(connection);
    if (fault?.delayMs) await pause(fault.delayMs);
    if (fault?.status) return void connection.end(`HTTP/1.1 ${fault.status} Refused\r\n\r\n`);

    const cloud = cloudOf();
    const token = protocols.split(/, */).find((name) => name.startsWith(AUTH_PREFIX));
    const account = await cloud.accounts.byToken(token?.slice(AUTH_PREFIX.length) ?? '');
    // A stranger is upgraded too, because the reason for the refusal is sent as a message over the
    // socket.
    sockets.handleUpgrade(request, connection, head, (socket) => {
      const send = (message: object) => {
        if (!isHushed && socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
      };
      // Has to stand before the check of the account: `refuseStranger` sends at once, and `send`
      // reads this variable.
      let isHushed = false;
      // Returns before the line joins `lines`, so no order reaches a stranger.
      if (!account) return refuseStranger(socket, send, token !== undefined);
      const line = {
        confirmsFinish,
        socket,
        query,
        account,
        send,
        mayBeHeard: leaseCheck(cloud, account, query.get('capture_lease_id'), send),
        // The socket stays open and what comes in is still worked on; only the answers stop.
        hush: () => {
          isHushed = true;
        },
      };
      lines.add(line);
      socket.on('close', () => lines.delete(line));
      if (pathname.endsWith('/realtime')) serveRealtime(line);
      else streams.serve(line);
    });
  };

  return {
    open: (request, connection, head) => {
      // A socket that emits "error" without a listener would bring down the whole process.
      connection.on('error', () => undefined);
      open(request, connection, head).catch((error: unknown) => {
        console.error(error);
        connection.destroy();
      });
    },
    // "forget" and "growOld" change state that the lines share, so they are handled before the
    // loop and do nothing in it.
    order(order) {
      if (order.kind === 'forget') streams.forget();
      if (order.kind === 'growOld') confirmsFinish = false;
      for (const { socket, send, hush } of lines) {
        switch (order.kind) {
          case 'cut':
            // Ends the line without a closing handshake, as a lost network would.
            socket.terminate();
            break;
          case 'hush':
            hush();
            break;
          case 'stopReading':
            socket.pause();
            break;
          case 'refuse':
            // Without a `retryAfterMs` the key is undefined, and JSON leaves it out.
            send({ type: 'error', code: order.code, message: 'As ordered.', retry_after_ms: order.retryAfterMs });
            break;
          case 'handOver':
            // The word has to go out before the close, because `send` drops everything once the
            // socket is closing. A realtime line has no stream here, so it is closed without it.
            streams.announceHandOver(socket, order.retryAfterMs);
            socket.close(1012);
            break;
          case 'forget':
          case 'growOld':
        }
      }
    },
    streams: streams.reports,
    close() {
      for (const connection of unanswered) connection.destroy();
      for (const socket of sockets.clients) socket.terminate();
    },
  };
}

/** As for a token that has expired: the client hears why, and has a moment to come back with another. */
function refuseStranger(socket: WebSocket, send: (message: object) => void, hasToken: boolean): void {
  send({ type: 'error', code: hasToken ? 'AUTH_INVALID' : 'AUTH_REQUIRED', message: 'Sign in first.' });
  // Gives the message half a second to be read before the line closes.
  setTimeout(() => socket.close(3000), 500);
}

/**
 * Makes the check that a line runs on the sound it gets. With no lease held by anybody, every line
 * may be heard; otherwise only the one that came with the id of that lease.
 */
function leaseCheck(cloud: Cloud, account: Account, leaseId: string | null, send: (message: object) => void) {
  // Stays true for the life of the line: the client is told once, and isn't heard again even if
  // the lease becomes free.
  let isRefused = false;
  return () => {
    const held = leaseOf(cloud, account);
    if (isRefused || !held || held._id === leaseId) return !isRefused;
    isRefused = true;
    // Somebody who came with a lease has lost it; somebody without one meets a recording under way
    // elsewhere.
    const code = leaseId ? 'CAPTURE_REVOKED' : 'CAPTURE_CONFLICT';
    send({ type: 'error', code, message: 'Another device records.' });
    return false;
  };
}
