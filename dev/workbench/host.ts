/**
 * The desktop host that the workbench can pretend to have. Some modules look for a host only while they load, so this
 * one is put in place before them, and the switch reloads the page.
 */
import type { DesktopBridge } from '@/foundation/host/desktop-bridge';
import { recordingHost } from '../host/recording-host';
import { KEPT_MEMBERS } from '../host/kept-members';
import { type HostProcessLine, hostProcess } from '../host/process';
import { vaultBridge } from '../host/vault/bridge';
import { answerForClipboard } from './system-clipboard';
import { answerForSpelling } from './system-spelling';
import { answerForWebPages } from './web-pages';

const CHOICE = 'workbench.host';

export const host = localStorage.getItem(CHOICE) === 'on' ? recordingHost() : undefined;

if (host) {
  answerForClipboard(host);
  answerForSpelling(host);
  answerForWebPages(host);
}

const { VITE_HOST_PROCESS: url, VITE_VAULT_FOLDER: folder } = import.meta.env;
const files = host && url ? hostProcess(url) : undefined;

if (host && files) {
  // What answers at once makes the page wait for the process.
  for (const member of KEPT_MEMBERS) {
    const call = member === 'transcriptionCheckpoint' ? files.callNow : files.call;
    host.answers.set(member, (...input: unknown[]) => call(member, input));
  }
}

/** With vaults on the disk, when a process serves them. */
export const hostBridge = host && files ? withVaults(host.bridge, files) : host?.bridge;

function withVaults(bridge: DesktopBridge, process: HostProcessLine): DesktopBridge {
  const vault = vaultBridge(process, {
    choose: async () => prompt('The folder of the vault', `${folder}/Notes`),
    confirmReconnect: async ({ oldName, newName }) =>
      confirm(`Take "${newName}" in the place of "${oldName}"?`) ? 'replace' : 'cancel',
  });
  return new Proxy(bridge, { get: (target, name) => (name === 'vault' ? vault : Reflect.get(target, name)) });
}

export function switchHost(on: boolean): void {
  localStorage.setItem(CHOICE, on ? 'on' : 'off');
  location.reload();
}
