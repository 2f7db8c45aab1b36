/**
 * Serves files of packages in a folder of the page's own origin, for libraries that fetch what they need. The module
 * "virtual:<name>" gives the folder's address; only a page that imports it ships the files.
 */
import { createReadStream } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, resolve } from 'node:path';
import type { Plugin } from 'vite';

/** Browsers take a program only by its type. */
const TYPES = new Map([
  ['.mjs', 'text/javascript'],
  ['.wasm', 'application/wasm'],
]);

/** `files` are the paths of the files by the names that they get. */
export function servedFiles(name: string, folder: string, files: ReadonlyMap<string, string>): Plugin {
  const module = `virtual:${name}`;
  let isBuild = false;
  return {
    name,
    configResolved(config) {
      isBuild = config.command === 'build';
    },
    resolveId: (id) => (id === module ? `\0${module}` : undefined),
    async load(id) {
      if (id !== `\0${module}`) return undefined;
      if (isBuild) {
        for (const [fileName, path] of files) {
          // By the file that it was, the build finds its licence.
          const originalFileName = resolve(path);
          const source = await readFile(path);
          this.emitFile({ type: 'asset', fileName: `${folder}/${fileName}`, originalFileName, source });
        }
      }
      return `export default import.meta.env.BASE_URL + '${folder}';`;
    },
    configureServer(server) {
      server.middlewares.use(`/${folder}`, (request, response, next) => {
        const fileName = request.url?.slice(1).replace(/\?.*/, '') ?? '';
        const path = files.get(fileName);
        if (!path) return next();
        const type = TYPES.get(extname(fileName));
        if (type) response.setHeader('content-type', type);
        return void createReadStream(path).pipe(response);
      });
    },
  };
}
