/** Serves the stand-in pages on this machine alone; the browser is told to find every host name here. */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { transformWithOxc } from 'vite';
import { numbersRecording } from '../sound/recording';
import type { Identity } from './certificate';

interface PageServer {
  readonly port: number;
  close(): void;
}

const PAGES = 'dev/meeting-pages/pages';
const SCRIPT = 'meeting-page';

export async function servePages(identity: Identity): Promise<PageServer> {
  const source = await readFile(join(PAGES, `${SCRIPT}.ts`), 'utf8');
  const [{ code }, meet, zoom] = await Promise.all([
    transformWithOxc(source, `${SCRIPT}.ts`),
    readFile(join(PAGES, 'meet.html')),
    readFile(join(PAGES, 'zoom.html')),
  ]);

  // Looked up by the exact address, query included. Whatever isn't listed gets a page, so a
  // meeting's path can be anything.
  const files = new Map<string | undefined, readonly [type: string, content: string | Uint8Array]>([
    [`/${SCRIPT}.js`, ['text/javascript', code]],
    ['/numbers.wav', ['audio/wav', numbersRecording({ seconds: 4, first: 8 })]],
  ]);

  const server = createServer({ key: identity.key, cert: identity.cert }, ({ url, headers }, response) => {
    // The host name alone decides: one with "meet" in it gets the first page, any other or none
    // the second.
    const page = headers.host?.includes('meet') ? meet : zoom;
    const [type, content] = files.get(url) ?? ['text/html; charset=utf-8', page];
    response.setHeader('content-type', type);
    response.end(content);
  });
  // Port 0 lets the system choose a free one, which address() can tell only once the server
  // listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  return {
    port,
    close() {
      server.close();
      // close() alone takes no new connections but leaves busy ones open, and those would keep the
      // server from ending.
      server.closeAllConnections();
    },
  };
}
