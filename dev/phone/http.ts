/** What the phone's server needs of HTTP: who is asking, answers in a few forms, and failures with a status. */
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname } from 'node:path';

export class HttpError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/**
 * The key of the note whose origin was asked, or `screen`. Any other name is refused: with a name of its own that
 * leads to this machine, a page from elsewhere would count as the same origin.
 */
export function readHost(host: string | undefined, ownPort: number): string {
  const { own, key, port = '80' } = HOST.exec(host ?? '')?.groups ?? {};
  if (!(own || key) || Number(port) !== ownPort) throw new HttpError(403, 'This address is not served here.');
  return key ?? 'screen';
}

const HOST = /^(?:(?<own>localhost|127\.0\.0\.1)|(?<key>[0-9a-f]{16})\.localhost)(?::(?<port>\d+))?$/;

/** Browsers say which page a request comes from; only pages of the asked origin may read or change notes. */
export function refuseOtherOrigins({ headers }: IncomingMessage): void {
  const site = headers['sec-fetch-site'];
  const isOwn =
    (headers.origin === undefined || headers.origin === `http://${headers.host}`) &&
    (site === undefined || site === 'same-origin' || site === 'none');
  if (!isOwn) throw new HttpError(403, 'Pages of other origins may not ask this.');
}

/** Browsers say what they ask for: a script's own request, or something that a note could name, such as a picture. */
export function refusePicturesAndLinks({ headers }: IncomingMessage): void {
  const { 'sec-fetch-dest': wanted = 'empty' } = headers;
  if (wanted !== 'empty') throw new HttpError(403, 'Only scripts may ask this.');
}

export async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString('utf8');
}

export function send(response: ServerResponse, type: string, content: string | Buffer, status = 200): void {
  response.writeHead(status, {
    'content-type': type,
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
  });
  response.end(content);
}

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  send(response, 'application/json', JSON.stringify(value), status);
}

export async function sendFile(response: ServerResponse, file: string): Promise<void> {
  const content = await readFile(file).catch(() => {
    throw new HttpError(404, 'There is no such file.');
  });
  send(response, TYPES.get(extname(file)) ?? 'application/octet-stream', content);
}

const TYPES: ReadonlyMap<string, string> = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.json', 'application/json'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.woff2', 'font/woff2'],
  ['.woff', 'font/woff'],
  ['.ttf', 'font/ttf'],
  ['.wasm', 'application/wasm'],
]);
