/** How the workbench is served: `createServer(workbenchConfig)`, or `workbenchWithCloud(url)` to have people signed in. */
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import type { InlineConfig } from 'vite';
import { ocrLanguages } from '../../scripts/ocr-languages.ts';

const pathOf = (relative: string): string => fileURLToPath(new URL(relative, import.meta.url));

export const workbenchConfig: InlineConfig = {
  configFile: false,
  root: pathOf('.'),
  // Of its own, because other servers of this repository run beside it.
  cacheDir: pathOf('../../node_modules/.vite/workbench'),
  resolve: { tsconfigPaths: true },
  plugins: [react(), ocrLanguages()],
};

export function workbenchWithCloud(url: string): InlineConfig {
  const define = {
    'import.meta.env.VITE_API_URL': JSON.stringify(url),
    'import.meta.env.VITE_BACKEND_URL': JSON.stringify(url),
    'import.meta.env.VITE_BACKEND_HTTP_URL': JSON.stringify(url),
  };
  return { ...workbenchConfig, define };
}
