/**
 * How the workbench is served: `createServer(workbenchConfig)`, or `workbenchWithCloud(url)` to have people signed in, with
 * vaults when a process for them runs.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { fileURLToPath } from 'node:url';
import type { InlineConfig, Plugin } from 'vite';
import type { HostProcess } from '../host/server.ts';
import { drawPicture } from '../phone/picture.ts';
import { desktopClient } from '../../scripts/desktop-client.ts';

const pathOf = (relative: string): string => fileURLToPath(new URL(relative, import.meta.url));

export const workbenchConfig: InlineConfig = {
  configFile: false,
  root: pathOf('.'),
  // Of its own, because other servers of this repository run beside it.
  cacheDir: pathOf('../../node_modules/.vite/workbench'),
  resolve: { tsconfigPaths: true },
  plugins: [desktopClient(), picturesFromWeb()],
};

/** Answers `/media?u=` with a picture for any address, as the phone's stand-in does. */
function picturesFromWeb(): Plugin {
  return {
    name: 'pictures-from-web',
    configureServer: ({ middlewares }) => {
      middlewares.use('/media', answerWithPicture);
    },
  };
}

export function answerWithPicture({ url = '' }: IncomingMessage, response: ServerResponse): void {
  const address = new URL(url, 'http://workbench').searchParams.get('u') ?? '';
  response.setHeader('Content-Type', 'image/png');
  response.end(URL.canParse(address) ? drawPicture(new URL(address)) : undefined);
}

export function workbenchWithCloud(url: string, hostProcess?: HostProcess): InlineConfig {
  const define = {
    'import.meta.env.VITE_API_URL': JSON.stringify(url),
    'import.meta.env.VITE_BACKEND_URL': JSON.stringify(url),
    'import.meta.env.VITE_BACKEND_HTTP_URL': JSON.stringify(url),
    'import.meta.env.VITE_REALTIME_STREAM': JSON.stringify('true'),
    ...(hostProcess && {
      'import.meta.env.VITE_HOST_PROCESS': JSON.stringify(hostProcess.url),
      'import.meta.env.VITE_VAULT_FOLDER': JSON.stringify(hostProcess.folder),
    }),
  };
  return { ...workbenchConfig, define };
}
