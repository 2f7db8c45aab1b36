/*
 * Tries the build's plugins. For `licences` and `entrySize` it builds a tiny project with Vite,
 * written into a fresh temporary folder before each test and removed after it, so a test may
 * change packages freely. The whiteboard's plugin is asked directly, with the real package's
 * files.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { build, type Plugin } from 'vite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { entrySize } from './entry-size';
import { UI_LOCALE_META } from '../apps/desktop/src/foundation/i18n/ui-locale-meta';
import { licences } from './licences';
import { whiteboard } from './whiteboard';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'build-'));
  write('index.html', '<script type="module" src="/main.js"></script>');
  write('main.js', "import './main.css'; import { used } from 'used'; console.log(used);");
  write('main.css', "@font-face { font-family: F; src: url('@fonts/f/f.woff2'); }");
  // The page never imports `more`, so `unused` drops out of the bundle. It has no licence, and the
  // build must succeed all the same.
  writePackage('used', "import { unused } from 'unused'; export const used = 'used'; export const more = unused;");
  writePackage('unused', 'export const unused = 1;');
  writePackage('@fonts/f', '');
  write('node_modules/@fonts/f/f.woff2', 'font');
});
afterEach(() => rmSync(folder, { recursive: true }));

function write(name: string, text: string): void {
  mkdirSync(dirname(join(folder, name)), { recursive: true });
  writeFileSync(join(folder, name), text);
}

function writePackage(name: string, code: string): void {
  // `sideEffects: false` lets the bundler leave out a module whose exports nobody uses.
  const fields = { name, version: '1.0.0', type: 'module', main: 'index.js', sideEffects: false };
  write(`node_modules/${name}/package.json`, JSON.stringify(fields));
  write(`node_modules/${name}/index.js`, code);
}

/**
 * With a limit of 0 even the four bytes of the font become a file of their own instead of a data
 * URL in the style sheet.
 */
const buildWith = (plugin: Plugin) =>
  build({
    configFile: false,
    root: folder,
    logLevel: 'silent',
    plugins: [plugin],
    build: { assetsInlineLimit: 0 },
  });

test('what others made goes out with its licence, or not at all', async () => {
  // Now only the font lacks a licence, so the refusal must name it. The file names differ in case
  // and ending on purpose: all must be found.
  write('node_modules/used/license', 'Use it.');
  await expect(buildWith(licences())).rejects.toThrow('"@fonts/f" is shipped');
  write('node_modules/@fonts/f/LICENSE.md', 'Write with it.');
  write('node_modules/@fonts/f/NOTICE', 'By F.');
  await buildWith(licences());
  expect(readFileSync(join(folder, 'dist/licences.txt'), 'utf8').split(/\n+/)).toEqual([
    '==== @fonts/f 1.0.0',
    'Write with it.',
    'By F.',
    '==== used 1.0.0',
    'Use it.',
    '',
  ]);
});

test('a first script that outgrows its limit is refused with the names of what grew', async () => {
  const record = join(folder, 'size.json');
  // The first build finds no record; the second, unchanged, must pass beside what the first left.
  await buildWith(entrySize(record));
  await buildWith(entrySize(record));
  // Five characters a thousand times are 5000 bytes, hence the 5 kB in the message.
  writePackage('used', `export const used = '${'long '.repeat(1000)}';`);
  await expect(buildWith(entrySize(record))).rejects.toThrow(/6 kB, and 1 are allowed\. Grown:\n {2}\S+used \+5 kB$/m);
});

test('the whiteboard has its texts in each language of the interface, and in no other', () => {
  const folder = 'node_modules/@excalidraw/excalidraw/dist/prod';
  const resolveId = whiteboard().resolveId as (id: string, from: string) => string | undefined;
  // A file for which the plugin answers nothing keeps its usual path, so it counts as kept.
  const kept = readdirSync(`${folder}/locales`).filter((file) => !resolveId(`./locales/${file}`, `${folder}/index.js`));
  // Only the first two letters are compared, but doubles count: two kept files of one language
  // need two such entries in the interface.
  expect(kept.map((file) => file.slice(0, 2)).sort()).toEqual(
    UI_LOCALE_META.map(({ code }) => code.slice(0, 2)).sort(),
  );
});
