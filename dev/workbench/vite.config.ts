/** For the workbench alone: `npx vite --config dev/workbench/vite.config.ts`. */
export { workbenchConfig as default } from './server.ts';
