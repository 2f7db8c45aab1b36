/**
 * Serves the language data with which pictures are read, in one folder of the page's own origin. The module
 * "virtual:ocr-languages" gives the folder's address; only a page that imports it ships the data.
 */
import { createReadStream } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { Plugin } from 'vite';

const MODULE = 'virtual:ocr-languages';
const FOLDER = 'ocr-languages';
const FILES = new Map(
  ['eng', 'spa'].map((language) => {
    const name = `${language}.traineddata.gz`;
    return [name, `node_modules/@tesseract.js-data/${language}/4.0.0_best_int/${name}`];
  }),
);

export function ocrLanguages(): Plugin {
  let isBuild = false;
  return {
    name: 'ocr-languages',
    configResolved(config) {
      isBuild = config.command === 'build';
    },
    resolveId: (id) => (id === MODULE ? `\0${MODULE}` : undefined),
    async load(id) {
      if (id !== `\0${MODULE}`) return undefined;
      if (isBuild) {
        for (const [name, path] of FILES) {
          this.emitFile({ type: 'asset', fileName: `${FOLDER}/${name}`, source: await readFile(path) });
        }
      }
      return `export default import.meta.env.BASE_URL + '${FOLDER}';`;
    },
    configureServer(server) {
      server.middlewares.use(`/${FOLDER}`, (request, response, next) => {
        const path = FILES.get(request.url?.slice(1) ?? '');
        if (path) createReadStream(path).pipe(response);
        else next();
      });
    },
  };
}
