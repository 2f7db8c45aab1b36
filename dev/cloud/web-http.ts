/** Node's requests and responses in the web's own forms, so that handlers read forms and write streams as pages do. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import type { Fault } from './faults';

/** Without its body, which may be long and may never come. */
export function readHead({ method = 'GET', url = '/', headers }: IncomingMessage): Request {
  const pairs = Object.entries(headers).flatMap(([name, value]) => [value ?? []].flat().map((one) => [name, one]));
  return new Request(new URL(url, `http://${headers.host}`), { method, headers: pairs as [string, string][] });
}

export async function readRequest(request: IncomingMessage): Promise<Request> {
  const head = readHead(request);
  const chunks: Buffer[] = [];
  for await (const chunk of Readable.from(request)) chunks.push(chunk as Buffer);
  const { method } = head;
  const hasBody = method !== 'GET' && method !== 'HEAD' && chunks.length > 0;
  return hasBody ? new Request(head, { method, body: Buffer.concat(chunks) }) : head;
}

/** Empty when the request carries none. */
export function bearerToken(request: Request): string {
  return /^Bearer (.+)$/.exec(request.headers.get('authorization') ?? '')?.[1] ?? '';
}

/**
 * Sends the answer as the fault has it. The line closes after each, because browsers repeat what a reused one lost. One that
 * is to be cut doesn't announce it: Node's client would take what came for the whole answer.
 */
export async function sendResponse(to: ServerResponse, answer: Response, fault: Fault = { call: '' }): Promise<void> {
  const { cutAfterBytes = Infinity, pauseMs } = fault;
  const isCut = cutAfterBytes < Infinity;
  to.writeHead(answer.status, { ...Object.fromEntries(answer.headers), ...(!isCut && { connection: 'close' }) });
  to.flushHeaders();
  let left = cutAfterBytes;
  for await (const chunk of answer.body ?? []) {
    for (const piece of pauseMs === undefined ? [chunk] : bytesOf(chunk)) {
      if (to.destroyed || left <= 0) break;
      to.write(piece.subarray(0, left));
      left -= piece.length;
      if (pauseMs !== undefined) await pause(pauseMs);
    }
  }
  if (isCut) to.socket?.destroySoon();
  else to.end();
}

function bytesOf(chunk: Uint8Array): Uint8Array[] {
  return Array.from(chunk, (_, index) => chunk.subarray(index, index + 1));
}

/** On the page's clock where a test runs both in one process and moves that clock. */
export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
