/**
 * `npm run dev`: like `npm start`, but pages follow each change of their sources at once. The workbench comes with it, and a
 * cloud for the workbench to talk to.
 */
import { readFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import { join } from 'node:path';
import { createServer } from 'vite';
import { startCloud } from '../dev/cloud/server';
import { runPhone } from '../dev/phone/run';
import type { EditorPage } from '../dev/phone/server';
import { workbenchWithCloud } from '../dev/workbench/server';
import { EDITOR_PAGE } from './build';

export default async function dev(options: string[]): Promise<void> {
  await runPhone(options, async () => serveSources);
  const cloud = await startCloud();
  console.log(`Cloud: ${cloud.url}`);
  const workbench = await createServer({ ...workbenchWithCloud(cloud.url), logLevel: 'error' });
  await workbench.listen();
  console.log(`Workbench: ${workbench.resolvedUrls?.local[0]}`);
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
