/**
 * The desktop host that the workbench can pretend to have. Some modules look for a host only while they load, so this
 * one is put in place before them, and the switch reloads the page.
 */
import type { DesktopBridge } from '@/foundation/host/desktop-bridge';
import { answerForAssistant } from '../host/assistant/bridge';
import { answerForCaptures } from '../host/captures';
import { recordingHost } from '../host/recording-host';
import { answerForHandOver } from '../host/hand-over/bridge';
import { answerForMedia, type SpeechEngine, speechEngineIn } from '../host/media/bridge';
import { answerForOwnEngine } from '../host/own-engine';
import { answerForScreen } from '../host/screen';
import { type HostProcessLine, answerFromProcess, hostProcess } from '../host/process';
import { vaultBridge } from '../host/vault/bridge';
import { playMeetingsFrom } from './meeting-playback';
import { answerForMicrophones } from './microphone-access';
import { answerForClipboard } from './system-clipboard';
import { answerForSpelling } from './system-spelling';
import { answerForWebPages } from './web-pages';

const CHOICE = 'workbench.host';

export const host = localStorage.getItem(CHOICE) === 'on' ? recordingHost() : undefined;

if (host) {
  answerForClipboard(host);
  answerForMicrophones(host);
  answerForOwnEngine(host);
  answerForSpelling(host);
  answerForWebPages(host);
  host.answers.set('openExternal', (address: string) => void window.open(address, '_blank', 'noopener'));
}

export const screen = host && answerForScreen(host);

const INSTALL_ID = 'workbench.installId';

/** What captures ask the person, and whether the computer sleeps. */
export const captures = host && answerForCaptures(host, installId());

function installId(): string {
  const id = localStorage.getItem(INSTALL_ID) ?? crypto.randomUUID();
  localStorage.setItem(INSTALL_ID, id);
  return id;
}

const { VITE_HOST_PROCESS: url, VITE_VAULT_FOLDER: folder } = import.meta.env;
/** The process that keeps files, when one runs. */
export const files = host && url ? hostProcess(url) : undefined;

if (host && files) {
  answerFromProcess(host, files);
  answerForHandOver(host, files);
  playMeetingsFrom(url);
}

/** Lets the next file that the assistant reads fail. */
export const breakNextFile =
  host &&
  files &&
  answerForAssistant(host, files, async (title, message) => {
    const question = { id: crypto.randomUUID(), title, message, confirmLabel: 'Allow', stopLabel: null };
    return (await host.bridge.requestCapturePrompt?.(question)) === true;
  });

const ENGINE = 'workbench.speechEngine';

/** Of the pretended computer; what is chosen holds for all windows that open later. */
export const speechEngine = {
  now: speechEngineIn(localStorage.getItem(ENGINE)),
  choose(engine: SpeechEngine): void {
    speechEngine.now = engine;
    localStorage.setItem(ENGINE, JSON.stringify(engine));
    tellEngine?.(engine);
  },
};

const tellEngine = host && files && answerForMedia(host, files, speechEngine.now);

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
