/**
 * Writes what ships into `dist`: `editor`, the page of the phone app, and `meeting`, the add-on. The page is served
 * from `/` of an origin of its own.
 */
import { resolve } from 'node:path';
import { build, type InlineConfig } from 'vite';
import { buildMeeting } from './build-meeting';
import { iconFont } from './icon-font';

export const EDITOR_FOLDER = 'dist/editor';

export const EDITOR_PAGE: InlineConfig = {
  configFile: false,
  root: 'apps/android/editor-probe',
  publicDir: false,
  logLevel: 'warn',
  resolve: { tsconfigPaths: true },
  plugins: [iconFont()],
};

export default async function buildAll(): Promise<void> {
  await Promise.all([buildEditorPage(), buildMeeting()]);
}

export async function buildEditorPage(): Promise<void> {
  // Loading this script through Vite has set it to "development", and React would ship its slow half.
  process.env['NODE_ENV'] = 'production';
  await build({
    ...EDITOR_PAGE,
    build: {
      outDir: resolve(EDITOR_FOLDER),
      emptyOutDir: true,
      target: 'es2023',
      cssCodeSplit: false,
      // The page's content policy takes fonts from files only.
      assetsInlineLimit: 0,
      assetsDir: '',
      chunkSizeWarningLimit: Infinity,
    },
  });
}
