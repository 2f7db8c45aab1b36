/** `npm run dev`: like `npm start`, but the page follows each change of its sources at once. */
import { readFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import { join } from 'node:path';
import { createServer } from 'vite';
import { runPhone } from '../dev/phone/run';
import type { EditorPage } from '../dev/phone/server';
import { EDITOR_PAGE } from './build';

export default function dev(options: string[]): Promise<void> {
  return runPhone(options, async () => serveSources);
}

async function serveSources(server: Server): Promise<EditorPage> {
  // Through the page's own server, because its content policy lets it connect nowhere else.
  const vite = await createServer({
    ...EDITOR_PAGE,
    appType: 'custom',
    server: { middlewareMode: true, hmr: { server } },
  });
  return {
    html: async () => vite.transformIndexHtml('/', await readFile(join(vite.config.root, 'index.html'), 'utf8')),
    sendFile: (request, response) => {
      vite.middlewares(request, response, () => response.writeHead(404).end());
    },
  };
}
