/** Sends sound to a player of the page, which asks for parts of it to get to a moment. */
import type { IncomingMessage, ServerResponse } from 'node:http';

export async function sendSound(
  { headers }: IncomingMessage,
  response: ServerResponse,
  read: () => Promise<Uint8Array>,
): Promise<void> {
  const bytes = await read().catch(() => null);
  if (!bytes) return void response.writeHead(404).end();
  const [, first = '0', last = ''] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? '') ?? [];
  const from = Number(first);
  const to = Math.min(last === '' ? Infinity : Number(last) + 1, bytes.length);
  response.writeHead(headers.range ? 206 : 200, {
    'accept-ranges': 'bytes',
    'content-type': 'audio/wav',
    'content-length': to - from,
    ...(headers.range && { 'content-range': `bytes ${from}-${to - 1}/${bytes.length}` }),
  });
  response.end(bytes.subarray(from, to));
}
