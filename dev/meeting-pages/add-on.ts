/**
 * Installs the built add-on in Chromium, which takes none of its kind and lends a content script no native port. So the
 * manifest is brought to the newer kind, with the same scripts in the same worlds and order, and the port leads to a
 * page of the extension, where the stand-in for the app listens.
 */
import { createHash } from 'node:crypto';
import { cp, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import { type HearingPort, type NativePort, openNativePort } from './native-port';

const ADD_ON = 'dist/meeting';

/** What Chromium gives the extension's own scripts. */
interface ExtensionPort {
  readonly sender?: { readonly frameId?: number; readonly tab?: { readonly id?: number } };
  readonly onMessage: { addListener(listener: (message: string) => void): void };
  postMessage(message: unknown): void;
}

declare const chrome: {
  readonly runtime: { readonly onConnect: { addListener(listener: (port: ExtensionPort) => void): void } };
};

/** Copies it into a folder from which Chromium can load it. */
export async function copyAddOn(folder: string, publicKey: Buffer): Promise<void> {
  await cp(ADD_ON, folder, { recursive: true });
  const manifest = JSON.parse(await readFile(join(ADD_ON, 'manifest.json'), 'utf8'));
  const scripts: readonly { readonly world?: string; readonly js: readonly string[] }[] = manifest.content_scripts;
  const changed = {
    name: manifest.name,
    version: manifest.version,
    manifest_version: 3,
    key: publicKey.toString('base64'),
    content_scripts: scripts.map((entry) => (entry.world ? entry : { ...entry, js: ['native-port.js', ...entry.js] })),
  };
  await Promise.all([
    writeFile(join(folder, 'manifest.json'), JSON.stringify(changed)),
    writeFile(join(folder, 'app.html'), '<!doctype html><title>The app</title>'),
    writeFile(
      join(folder, 'native-port.js'),
      'globalThis.browser = { runtime: { connectNative: (name) => chrome.runtime.connect({ name }) } };',
    ),
  ]);
}

export interface FramePort {
  readonly port: NativePort;
  readonly tab: number;
  readonly isTop: boolean;
}

/** Calls back for each port that a frame of a meeting page opens. */
export async function listenForPorts(
  context: BrowserContext,
  publicKey: Buffer,
  opened: (port: FramePort) => void,
): Promise<void> {
  const app = await context.newPage();
  const ports: HearingPort[] = [];
  await app.exposeFunction('qvOpened', (at: number, tab: number, isTop: boolean) => {
    const send = (message: unknown) =>
      void app.evaluate(([to, said]) => window.qvPorts?.[Number(to)]?.postMessage(said), [at, message]);
    const port = openNativePort(send);
    ports[at] = port;
    opened({ port, tab, isTop });
  });
  await app.exposeFunction('qvHeard', (at: number, message: string) => ports[at]?.hear(message));
  await app.goto(`chrome-extension://${extensionId(publicKey)}/app.html`);
  await app.evaluate(() => {
    const open: ExtensionPort[] = [];
    window.qvPorts = open;
    chrome.runtime.onConnect.addListener((port) => {
      const at = open.push(port) - 1;
      void window.qvOpened?.(at, port.sender?.tab?.id ?? -1, port.sender?.frameId === 0);
      port.onMessage.addListener((message) => void window.qvHeard?.(at, message));
    });
  });
}

declare global {
  interface Window {
    qvPorts?: readonly ExtensionPort[];
    qvOpened?: (at: number, tab: number, isTop: boolean) => Promise<void>;
    qvHeard?: (at: number, message: string) => Promise<void>;
  }
}

/** Chromium makes it out of the manifest's key, in letters from a to p. */
function extensionId(publicKey: Buffer): string {
  const digits = createHash('sha256').update(publicKey).digest('hex').slice(0, 32);
  return digits.replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16)));
}
