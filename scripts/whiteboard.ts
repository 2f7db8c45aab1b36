/**
 * Fits the package of the whiteboard to pages that open no connection but to their own origin. Its fonts are served in
 * the folder "drawing-fonts", and what it has for diagrams, 3.5 MB that no drawing uses, is left out.
 */
import { createReadStream, readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { relative, resolve, sep } from 'node:path';
import type { Plugin } from 'vite';

const FOLDER = 'drawing-fonts/fonts';
const FONTS = 'node_modules/@excalidraw/excalidraw/dist/prod/fonts';
/** 13 of 14 MB, for Chinese letters in a hand that drawings don't write. */
const UNUSED_FONT = 'Xiaolai';
const DIAGRAMS = '@excalidraw/mermaid-to-excalidraw';
const NOTHING = '\0no-diagrams';

export function whiteboard(): Plugin {
  let isBuild = false;
  const code: Pick<Plugin, 'resolveId' | 'load' | 'transform'> = {
    resolveId: (id) => (id === DIAGRAMS ? NOTHING : undefined),
    load: (id) => (id === NOTHING ? 'export {};' : undefined),
    async transform(text, id) {
      if (!id.includes('@excalidraw/excalidraw/dist') || !text.includes('"ASSETS_FALLBACK_URL"')) return undefined;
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

/** The fonts by their names within the folder. */
const FILES = new Map(
  readdirSync(FONTS, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => resolve(parentPath, name))
    .map((path) => [relative(FONTS, path).replaceAll(sep, '/'), path] as const)
    .filter(([name]) => !name.startsWith(UNUSED_FONT)),
);
