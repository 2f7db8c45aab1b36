/**
 * Fits the package of the whiteboard to pages that open no connection but to their own origin. Its fonts are served in
 * the folder "drawing-fonts". Left out are its parts for diagrams, 3.5 MB that no drawing uses, and its texts in languages
 * that the interface doesn't have.
 */
import { createReadStream, readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { relative, resolve, sep } from 'node:path';
import type { Plugin } from 'vite';
import { UI_LOCALE_META } from '../apps/desktop/src/foundation/i18n/ui-locale-meta.ts';

const FOLDER = 'drawing-fonts/fonts';
const PACKAGE = '@excalidraw/excalidraw/dist';
const FONTS = `node_modules/${PACKAGE}/prod/fonts`;
/** 13 of 14 MB, for Chinese letters in a hand that drawings don't write. */
const UNUSED_FONT = 'Xiaolai';
const DIAGRAMS = '@excalidraw/mermaid-to-excalidraw';
const NOTHING = '\0not-in-drawings';

export function whiteboard(): Plugin {
  let isBuild = false;
  const code: Pick<Plugin, 'resolveId' | 'load' | 'transform'> = {
    resolveId: (id, from) => (id === DIAGRAMS || isUnusedLanguage(id, from) ? NOTHING : undefined),
    load: (id) => (id === NOTHING ? 'export {};' : undefined),
    async transform(text, id) {
      if (!id.includes(PACKAGE) || !text.includes('"ASSETS_FALLBACK_URL"')) return undefined;
      if (isBuild) {
        for (const [name, path] of FILES) {
          this.emitFile({ type: 'asset', fileName: `${FOLDER}/${name}`, source: await readFile(path) });
        }
      }
      // Each font names this server beside the folder.
      return { code: text.replace('https://esm.sh/', '${location.origin}/'), map: null };
    },
  };
  return {
    name: 'whiteboard',
    enforce: 'pre',
    ...code,
    // Pages that are served from their sources get the package bundled beforehand.
    config: () => ({ optimizeDeps: { rolldownOptions: { plugins: [{ name: 'whiteboard-bundled', ...code }] } } }),
    configResolved({ command }) {
      isBuild = command === 'build';
    },
    configureServer({ middlewares }) {
      middlewares.use(`/${FOLDER}`, (request, response, next) => {
        const path = FILES.get(request.url?.slice(1) ?? '');
        if (path) createReadStream(path).pipe(response);
        else next();
      });
    },
  };
}

/** Whether the package asks for texts that nobody reads here. Their files have names like "ar-SA-G6X2FPQ2.js". */
function isUnusedLanguage(id: string, from = ''): boolean {
  const [, name] = /^\.\/locales\/(.+)/.exec(from.includes(PACKAGE) ? id : '') ?? [];
  return name !== undefined && !LANGUAGES.some((tag) => name.startsWith(`${tag}-`));
}

const LANGUAGES = ['en', ...UI_LOCALE_META.map(({ intl }) => intl)];

/** The fonts by their names within the folder. */
const FILES = new Map(
  readdirSync(FONTS, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => resolve(parentPath, name))
    .map((path) => [relative(FONTS, path).replaceAll(sep, '/'), path] as const)
    .filter(([name]) => !name.startsWith(UNUSED_FONT)),
);
