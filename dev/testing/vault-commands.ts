/** Gives browser tests a folder for vaults on the disk, and a hand in it, as another program has. */
import { mkdtempSync } from 'node:fs';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { runnerImport } from 'vite';
import type { BrowserCommand } from 'vitest/node';
import type { HostProcess } from '../host/server';
import type * as VaultServer from '../host/server';

const running = new Map<string, HostProcess>();

const startVaults: BrowserCommand<[origin: string]> = async (_, origin) => {
  const { module } = await runnerImport<typeof VaultServer>(join(import.meta.dirname, '../host/server.ts'), {
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
  });
  const host = await module.startHostProcess(mkdtempSync(join(tmpdir(), 'vaults-')));
  host.admit(origin);
  running.set(host.url, host);
  return { url: host.url, base: host.folder };
};

const stopVaults: BrowserCommand<[url: string]> = async (_, url) => {
  const host = running.get(url);
  running.delete(url);
  await host?.close();
  if (host) await rm(host.folder, { recursive: true });
};

const writeVaultFile: BrowserCommand<[path: string, text: string]> = async (_, path, text) => {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, text);
};

const readVaultFile: BrowserCommand<[path: string]> = async (_, path) => readFile(path, 'utf8');

const removeVaultFile: BrowserCommand<[path: string]> = async (_, path) => rm(path, { recursive: true });

const renameVaultFile: BrowserCommand<[from: string, to: string]> = async (_, from, to) => rename(from, to);

export const vaultCommands = {
  startVaults,
  stopVaults,
  writeVaultFile,
  readVaultFile,
  removeVaultFile,
  renameVaultFile,
};

declare module 'vitest/browser' {
  interface BrowserCommands {
    startVaults(origin: string): Promise<{ url: string; base: string }>;
    stopVaults(url: string): Promise<void>;
    writeVaultFile(path: string, text: string): Promise<void>;
    readVaultFile(path: string): Promise<string>;
    removeVaultFile(path: string): Promise<void>;
    renameVaultFile(from: string, to: string): Promise<void>;
  }
}
