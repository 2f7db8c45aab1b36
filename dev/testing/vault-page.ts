/**
 * For browser tests: gives the page a desktop host with a vault on the disk. Once a file; modules that look for a host while they
 * load come after it.
 */
import { afterAll } from 'vitest';
import { commands } from 'vitest/browser';
import { hostProcess } from '../host/process';
import { vaultBridge } from '../host/vault/bridge';

/** The files of the vault, by their paths. */
export async function connectToVault(files: Readonly<Record<string, string>>) {
  const { url, base } = await commands.startVaults(location.origin);
  afterAll(() => commands.stopVaults(url));
  const root = `${base}/Garden`;
  const write = (path: string, text: string) => commands.writeVaultFile(`${root}/${path}`, text);
  await Promise.all(Object.entries(files).map(([path, text]) => write(path, text)));
  const vault = vaultBridge(hostProcess(url), { choose: async () => root, confirmReconnect: async () => 'new' });
  Object.assign(window, { quenvarlis: { vault } });
  return {
    root,
    /** What another program does to the files. */
    write,
    rename: (from: string, to: string) => commands.renameVaultFile(`${root}/${from}`, `${root}/${to}`),
    read: (path: string) => commands.readVaultFile(`${root}/${path}`),
    remove: (path: string) => commands.removeVaultFile(`${root}/${path}`),
    removeFolder: () => commands.removeVaultFile(root),
  };
}
