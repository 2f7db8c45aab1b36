/** Serves the stand-in pages on this machine alone; the browser is told to find every host name here. */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { transformWithOxc } from 'vite';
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

  const server = createServer({ key: identity.key, cert: identity.cert }, (request, response) => {
    const isScript = request.url === `/${SCRIPT}.js`;
    response.setHeader('content-type', isScript ? 'text/javascript' : 'text/html; charset=utf-8');
    response.end(isScript ? code : request.headers.host?.includes('meet') ? meet : zoom);
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  return {
    port,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
