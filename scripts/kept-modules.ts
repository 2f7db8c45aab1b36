/**
 * Lets the browser keep the modules that it got. Each test file is a page of its own, and would ask the one server for hundreds of
 * them again. Only for a single run: while somebody edits, they change.
 */
import type { Plugin } from 'vite';

export function keptModules(): Plugin {
  return {
    name: 'kept-modules',
    configureServer({ config, middlewares }) {
      if (config.server.watch !== null) return;
      middlewares.use((request, response, next) => {
        const isModule = request.headers['sec-fetch-dest'] === 'script';
        const setHeader = response.setHeader.bind(response);
        response.setHeader = (name, value) => {
          const isAsked = isModule && name.toLowerCase() === 'cache-control' && value === 'no-cache';
          return setHeader(name, isAsked ? 'max-age=3600' : value);
        };
        next();
      });
    },
  };
}
