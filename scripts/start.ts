/**
 * `npm start`: builds the editor page and serves it with the notes of a folder, as the phone app would, and then the desk, on which the
 * whole program can be tried. The options are the phone's.
 */
import { runnerImport } from 'vite';
import { runPhone } from '../dev/phone/run';
import { buildPage } from '../dev/workbench/built';
import type * as DeskServer from '../dev/workbench/desk-server';
import { buildEditorPage, EDITOR_FOLDER } from './build';

export default async function start(options: string[]): Promise<void> {
  await runPhone(options, async () => {
    await buildEditorPage();
    return EDITOR_FOLDER;
  });
  const [{ serveDesk }] = await Promise.all([loadDeskServer(), buildPage('workbench')]);
  const { address } = await serveDesk();
  console.log(`Open ${address} for the whole program on one desk. Its notes end with this command.`);
}

/** The phone doesn't wait for the cloud's many modules. */
async function loadDeskServer(): Promise<typeof DeskServer> {
  const { module } = await runnerImport<typeof DeskServer>('dev/workbench/desk-server.ts', {
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
  });
  return module;
}
