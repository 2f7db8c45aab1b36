/**
 * `npm run dev`: like `npm start`, but pages follow each change of their sources at once. The workbench comes with it, and a
 * cloud for the workbench to talk to and vaults in the folder "dev-vaults". Assistants of any kind can work in Ana's account there.
 */
import { cpSync, existsSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import { join, resolve } from 'node:path';
import { ACTION_SCOPES } from '@quenvarlis/action-registry';
import { createServer } from 'vite';
import type { Cloud } from '../dev/cloud/cloud';
import { startCloud } from '../dev/cloud/server';
import { startHostProcess } from '../dev/host/server';
import { startMcpServer } from '../dev/mcp/server';
import { runPhone } from '../dev/phone/run';
import type { EditorPage } from '../dev/phone/server';
import { workbenchWithCloud } from '../dev/workbench/server';
import { EDITOR_PAGE } from './build';

export default async function dev(options: string[]): Promise<void> {
  await runPhone(options, async () => serveSources);
  const cloud = await startCloud();
  console.log(`Cloud: ${cloud.url}`);
  const hostProcess = await startHostProcess(sampleVaults());
  const workbench = await createServer({ ...workbenchWithCloud(cloud.url, hostProcess), logLevel: 'error' });
  await workbench.listen();
  const address = workbench.resolvedUrls?.local[0] ?? '';
  hostProcess.admit(new URL(address).origin);
  console.log(`Workbench: ${address}`);
  await admitAssistants(cloud);
}

/** Whoever speaks the Model Context Protocol comes in with this address and token. */
async function admitAssistants({ accounts, url }: Cloud): Promise<void> {
  const ana = accounts.byEmail('ana@example.org') ?? accounts.add('ana@example.org');
  // Node knows no names below "localhost".
  const server = await startMcpServer(url.replace('cloud.localhost', '127.0.0.1'));
  const token = server.tokens.grant(() => accounts.issueToken(ana), ACTION_SCOPES);
  console.log(`Model Context Protocol, for Ana's notes: ${server.url} with the token ${token}`);
}

/** Made once; afterwards it is the developer's own. */
function sampleVaults(): string {
  const folder = resolve('dev-vaults');
  if (existsSync(folder)) return folder;
  cpSync('dev/phone/sample-notes', join(folder, 'Notes'), { recursive: true });
  for (const name of ['Report.docx', 'Locked report.docx']) writeFileSync(join(folder, 'Notes', name), name);
  return folder;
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
