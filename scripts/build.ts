/**
 * Writes what ships into `dist`: `editor`, the page of the phone app, and `meeting`, the add-on. The page is served
 * from `/` of an origin of its own.
 */
import { copyFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { build, type InlineConfig } from 'vite';
import { buildWorkbench } from '../dev/workbench/built';
import { buildMeeting } from './build-meeting';
import { compileHints } from './compile-hints';
import { entrySize } from './entry-size';
import { iconFont } from './icon-font';
import { licences } from './licences';
import { whiteboard } from './whiteboard';

export const EDITOR_FOLDER = 'dist/editor';
const MENU_FUNCTIONS = 'editor-functions.json';

const MARKDOWN_READER =
  /node_modules\/(?:micromark|mdast-util-(?:from-markdown|gfm|find|to-string)|unist|unified|trough|vfile|remark)/;

export const EDITOR_PAGE: InlineConfig = {
  configFile: false,
  root: 'apps/android/editor-probe',
  logLevel: 'warn',
  resolve: { tsconfigPaths: true },
  plugins: [
    iconFont(),
    whiteboard(),
    licences(),
    compileHints(['note-model', 'note-reader', 'note-libraries']),
    entrySize(),
  ],
};

/** `--workbench` also builds that one, for the end-to-end tests. */
export default async function buildAll(options: readonly string[] = []): Promise<void> {
  await Promise.all([buildEditorPage(), buildMeeting(), options.includes('--workbench') && buildWorkbench()]);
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
      rolldownOptions: {
        // Packages with components mark them for servers, which says nothing about a page.
        checks: { moduleLevelDirective: false },
        output: {
          codeSplitting: {
            groups: [
              // This package looks at a stack trace as it loads. For that the browser parses the whole script around it anew,
              // which took a sixth of the time until the note appeared.
              { name: 'note-model', test: /node_modules\/prosemirror-model\// },
              // Scripts of like size are read side by side. Nearly all of the first runs for any note.
              { name: 'note-reader', test: MARKDOWN_READER, tags: ['$initial'] },
              { name: 'note-libraries', test: /node_modules\//, tags: ['$initial'] },
              // By themselves these would be some sixty files, and a phone takes its time for each.
              { name: 'note', tags: ['$initial'] },
              { name: 'transcripts', test: /transcript\/transcript-looks\.ts$/ },
              { name: 'editing', test: /editor-probe\/page\/ready\.ts$/ },
            ],
          },
        },
      },
    },
  });
  // The page never reads it: the app makes its menus of it.
  await copyFile(join('apps/android/editor-probe', MENU_FUNCTIONS), join(EDITOR_FOLDER, MENU_FUNCTIONS));
}
