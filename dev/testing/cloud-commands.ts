/**
 * Gives browser tests a cloud of their own: `const url = await commands.startCloud()`. What they ask of it beside the calls
 * of the clients goes over its control path: `fetch(url + '/control/requests')`.
 */
import { join } from 'node:path';
import { runnerImport } from 'vite';
import type { BrowserCommand } from 'vitest/node';
import type { Cloud } from '../cloud/cloud';
import type * as CloudServer from '../cloud/server';

/** Loaded as the scripts are: the file that names these commands is read before any alias is known. */
const loadCloud = () =>
  runnerImport<typeof CloudServer>(join(import.meta.dirname, '../cloud/server.ts'), {
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
  });

const running = new Map<string, Cloud>();

const startCloud: BrowserCommand<[]> = async () => {
  const { module } = await loadCloud();
  const cloud = await module.startCloud();
  running.set(cloud.url, cloud);
  return cloud.url;
};

const stopCloud: BrowserCommand<[url: string]> = async (_, url) => {
  await running.get(url)?.close();
  running.delete(url);
};

export const cloudCommands = { startCloud, stopCloud };

declare module 'vitest/browser' {
  interface BrowserCommands {
    startCloud(): Promise<string>;
    stopCloud(url: string): Promise<void>;
  }
}
