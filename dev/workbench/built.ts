/**
 * The workbench in one piece, as end-to-end tests open it: five times as quickly as from its sources. So is the page of the walks. They
 * are built once for all tests, so what differs, the cloud and the host's process, stands in a script that each server writes itself.
 */
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type Plugin, preview, type PreviewServer } from 'vite';
import type { HostProcess } from '../host/server.ts';
import { answerWithPicture, workbenchConfig } from './server.ts';

type BuiltPage = 'workbench' | 'walk';

const folderOf = (page: BuiltPage) => resolve(`node_modules/.vite/${page}-built`);
const rootOf = (page: BuiltPage) => fileURLToPath(new URL(`../${page}`, import.meta.url));
const PLACE = '/place.js';

/** The settings of the page that differ, by the names that stand for them in what is built. */
const SETTINGS = {
  VITE_API_URL: 'workbenchCloud',
  VITE_BACKEND_URL: 'workbenchCloud',
  VITE_BACKEND_HTTP_URL: 'workbenchCloud',
  VITE_HOST_PROCESS: 'workbenchHost',
  VITE_VAULT_FOLDER: 'workbenchVaults',
  VITE_PERSON: 'workbenchPerson',
};

export async function buildWorkbench(): Promise<void> {
  await Promise.all([buildPage('workbench'), buildPage('walk')]);
}

export async function buildPage(page: BuiltPage): Promise<void> {
  const named = Object.entries(SETTINGS).map(([setting, name]) => [`import.meta.env.${setting}`, name]);
  await build({
    ...workbenchConfig,
    root: rootOf(page),
    logLevel: 'error',
    plugins: [workbenchConfig.plugins, scriptOfPlace()],
    define: { ...Object.fromEntries(named), 'import.meta.env.VITE_REALTIME_STREAM': '"true"' },
    build: {
      outDir: folderOf(page),
      emptyOutDir: true,
      target: 'es2023',
      minify: false,
      chunkSizeWarningLimit: Infinity,
    },
  });
}

/** Before all modules. */
function scriptOfPlace(): Plugin {
  const tag = { tag: 'script', attrs: { src: PLACE }, injectTo: 'head-prepend' } as const;
  return { name: 'script-of-place', transformIndexHtml: { order: 'post', handler: () => [tag] } };
}

interface Place {
  /** Without one nobody can be signed in. */
  readonly cloudUrl?: string;
  /** Without it there are no vaults. */
  readonly hostProcess?: HostProcess;
  /** Is signed in from the start. */
  readonly email?: string;
  readonly page?: BuiltPage;
}

export async function serveBuilt({ cloudUrl, hostProcess, email, page = 'workbench' }: Place): Promise<PreviewServer> {
  const place = {
    workbenchCloud: cloudUrl,
    workbenchHost: hostProcess?.url,
    workbenchVaults: hostProcess?.folder,
    workbenchPerson: email,
  };
  const script = Object.entries(place).map(([name, value]) => `var ${name} = ${JSON.stringify(value)};`);
  const answers: Plugin = {
    name: 'workbench-answers',
    configurePreviewServer({ middlewares }) {
      middlewares.use(PLACE, (_, response) => {
        response.writeHead(200, { 'Content-Type': 'text/javascript', 'Cache-Control': 'no-store' });
        response.end(script.join('\n'));
      });
      middlewares.use('/media', answerWithPicture);
    },
  };
  const server = await preview({
    configFile: false,
    root: rootOf(page),
    logLevel: 'error',
    plugins: [answers],
    build: { outDir: folderOf(page) },
    preview: { port: 0, headers: { 'Cache-Control': 'max-age=86400, immutable' } },
  });
  hostProcess?.admit(new URL(addressOf(server)).origin);
  return server;
}

export function addressOf({ resolvedUrls }: Pick<PreviewServer, 'resolvedUrls'>): string {
  return resolvedUrls?.local[0] ?? '';
}
