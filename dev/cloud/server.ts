/**
 * Stands in for the cloud: the REST API, and the reactive backend that pushes changes. The real client libraries drive it
 * over the wire. Everything is kept in memory; what goes wrong is ordered, and every request can be read afterwards.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type Account, createAccounts } from './accounts';
import { createAuth } from './auth';
import { answerFunction, readFunctionCall } from './backend/answer-backend';
import { createDatabase, type Database } from './backend/database';
import { createLiveLines } from './backend/live-lines';
import type { FunctionCall } from './backend/run-function';
import { answerStoredFile, FILES_PATH } from './backend/stored-files';
import type { Cloud, LoggedRequest } from './cloud';
import { createFaults, type Fault, readFault } from './faults';
import { createLiveSound, LIVE_PATH, readLiveOrder } from './live/live-sound';
import { answerRest } from './rest/answer-rest';
import { answerRecording, AUDIO_PATH } from './rest/transcribe';
import { pause, readRequest, sendResponse } from './web-http';

export interface CloudOptions {
  /** Any free one by default. */
  readonly port?: number;
}

/**
 * Resolves once the server accepts connections. Parts that need each other are joined by
 * callbacks, which read `cloud` and `lines` when called, not while both are still being built.
 */
export async function startCloud({ port = 0 }: CloudOptions = {}): Promise<Cloud> {
  const server = createServer();
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  // With port 0 the system picks the port, so it can be read only after "listening".
  const url = `http://cloud.localhost:${(server.address() as AddressInfo).port}`;

  // Milliseconds added to the real time. Accounts, auth and databases get the same `now`, so one
  // move of the clock shifts them together.
  let ahead = 0;
  const now = () => Date.now() + ahead;
  const faults = createFaults();
  const requests: LoggedRequest[] = [];
  const databases = new Map<string, Database>();
  const accounts = await createAccounts(now, url);
  const cloud: Cloud = {
    url,
    accounts,
    auth: createAuth(accounts, now),
    // Makes the database on an account's first use and keeps it, so later calls see the same rows.
    // The callback names `lines`, which is declared further down: it must not run before that line
    // has.
    databaseOf: ({ id }) => {
      const database = databases.get(id) ?? createDatabase(now, () => lines.refresh());
      databases.set(id, database);
      return database;
    },
    files: new Map(),
    requests,
    now,
    moveClock: (ms) => {
      ahead += ms;
    },
    order: faults.order,
    isOlder: false,
    liveSound: createLiveSound(() => cloud, receive),
    // The wait for "close" is set up before closing starts, so the event can't be missed. Node's
    // `close` waits for open connections, and `closeAllConnections` leaves upgraded sockets alone,
    // which is why the live lines and the live sound are closed by themselves.
    close: async () => {
      const closed = once(server, 'close');
      server.close();
      lines.close();
      cloud.liveSound.close();
      server.closeAllConnections();
      await closed;
    },
  };

  // Calls that come over a live line have no HTTP request of their own. They pass through
  // `receive` in the form of one, so they are logged and meet faults by function name as others
  // do.
  const lines = createLiveLines(cloud, ({ name, args }) =>
    receive({ method: 'LIVE', path: '/api/sync', call: name, headers: {}, body: JSON.stringify(args) }),
  );
  // Upgrades don't reach the "request" listener. Whatever doesn't begin with the path of live
  // sound goes to the live lines.
  server.on('upgrade', (request, socket, head) => {
    const target = request.url?.startsWith(LIVE_PATH) ? cloud.liveSound : lines;
    target.open(request, socket, head);
  });
  server.on('request', (incoming, outgoing) => {
    answer(incoming, outgoing).catch((error: unknown) => {
      // The client went away in the middle of its request.
      if (incoming.errored || outgoing.destroyed) return;
      // Any other failure is printed and answered with 500, so that the client isn't left waiting.
      console.error(error);
      outgoing.writeHead(500).end();
    });
  });
  return cloud;

  // The order matters: preflights and control calls are answered before `receive`, so they neither
  // appear in the log nor use up a fault meant for the app.
  async function answer(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const request = await readRequest(incoming);
    // Set ahead of any answer, because `writeHead` merges its headers with these. Ordered failures
    // and the 500 carry them too, and a page can read those errors.
    for (const [name, value] of Object.entries(CORS)) outgoing.setHeader(name, value);
    if (request.method === 'OPTIONS') return void outgoing.writeHead(204, { connection: 'close' }).end();
    const { pathname, search } = new URL(request.url);
    if (pathname.startsWith('/control/')) return sendResponse(outgoing, await answerControl(request, pathname));

    const functionCall = await readFunctionCall(request);
    // Logged before anything is answered, so a request that gets silence can still be read
    // afterwards. A fault matches the function's name, or the path where no function is called.
    const fault = receive({
      method: request.method,
      path: pathname,
      query: search,
      call: functionCall?.name ?? pathname,
      headers: Object.fromEntries(request.headers),
      body: await loggedBody(request),
    });
    // The response is left open on purpose: the client waits until it gives up or the cloud
    // closes.
    if (fault?.silent) return;
    if (fault?.delayMs) await pause(fault.delayMs);
    // Does the work once more and drops that answer. The clone has to be taken first, as a body
    // can be read only once. Alone, this does the work twice; with a status of 503, the work is
    // done once while the client is told it failed.
    if (fault?.doubled) await answerCall(request.clone(), functionCall);
    // A status replaces the work altogether. A fault without one lets the work be done and then
    // shapes how its answer is sent, such as cut after 3 bytes.
    await sendResponse(outgoing, fault?.status ? faultResponse(fault) : await answerCall(request, functionCall), fault);
  }

  // The one way into the log and the faults, for HTTP, live lines and live sound alike. Call it
  // once for a request, or a second fault is taken.
  function receive(request: LoggedRequest): Fault | undefined {
    requests.push(request);
    return faults.take(request.call);
  }

  // Function calls are recognised before any path is looked at, and REST gets what nobody else
  // claims.
  async function answerCall(request: Request, functionCall: FunctionCall | undefined): Promise<Response> {
    if (functionCall) return answerFunction(cloud, request, functionCall);
    const { pathname } = new URL(request.url);
    if (pathname === '/desktop-exchange') return cloud.auth.exchangeHandoffCode(request);
    if (pathname.startsWith(AUDIO_PATH)) return answerRecording(cloud, request);
    return pathname.startsWith(FILES_PATH) ? answerStoredFile(cloud, request) : answerRest(cloud, request);
  }

  // Lets another process do what a test in this one does on the object. The three lists answer to
  // any method, the rest needs POST. Orders without an answer of their own fall through to the 204
  // at the end.
  async function answerControl(request: Request, pathname: string): Promise<Response> {
    if (pathname === '/control/requests') return Response.json(requests);
    if (pathname === '/control/streams') return Response.json(cloud.liveSound.streams());
    if (pathname === '/control/mails') return Response.json(cloud.auth.mails);
    if (request.method !== 'POST') return new Response(null, { status: 404 });
    if (pathname === '/control/faults') faults.order(readFault(await request.json()));
    if (pathname === '/control/calm') faults.clear();
    if (pathname === '/control/live') cloud.liveSound.order(readLiveOrder(await request.json()));
    if (pathname === '/control/token') return new Response(await accounts.issueToken(await accountNamedIn(request)));
    if (pathname === '/control/database') {
      return Response.json(cloud.databaseOf(await accountNamedIn(request)).rows());
    }
    if (pathname === '/control/older') cloud.isOlder = (await request.text()) === 'true';
    // Milliseconds as plain text. Moves add up: 60000 sent twice puts the clock two minutes ahead.
    if (pathname === '/control/clock') cloud.moveClock(Number(await request.text()));
    if (pathname === '/control/handoff') {
      return new Response(cloud.auth.issueHandoffCode(await accountNamedIn(request)));
    }
    return new Response(null, { status: 204 });
  }

  /** The account of the address that the request brings; somebody new gets one. */
  async function accountNamedIn(request: Request): Promise<Account> {
    const email = await request.text();
    return accounts.byEmail(email) ?? accounts.add(email);
  }
}

/**
 * One MiB, or 1,048,576 bytes; a form of exactly that length is still logged.
 */
const MOST_LOGGED_BYTES = 2 ** 20;

/** Hours of sound come in long forms, which nobody reads again. */
async function loggedBody(request: Request): Promise<string> {
  // Both must hold for a body to be left out, so long JSON is kept. Without a content-length the
  // number is 0 and the body is logged. It is read from a clone, since the handler still needs the
  // original.
  const isForm = request.headers.get('content-type')?.startsWith('multipart/') === true;
  const isLong = Number(request.headers.get('content-length')) > MOST_LOGGED_BYTES;
  return isForm && isLong ? '' : request.clone().text();
}

/**
 * Text and null go out untouched, which allows bodies that aren't valid JSON. Anything else is
 * written as JSON, such as `{ detail: 'later' }`.
 */
function faultResponse({ status, body = null, headers }: Fault): Response {
  const isAsItIs = body === null || typeof body === 'string';
  return isAsItIs ? new Response(body, { status, headers }) : Response.json(body, { status, headers });
}

/** Pages of other origins may call it, and read the headers that tell of errors. */
const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': '*, authorization',
  'access-control-allow-methods': '*',
  'access-control-expose-headers': '*',
};
