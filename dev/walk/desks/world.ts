/**
 * Opens the workbench's notes on several devices of one person, each with as many windows as wanted, and a vault on the first
 * desk, in whose files other programs can write.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { CHROMIUM_FLAGS, findChromium } from '../../../scripts/chromium';
import type { Cloud } from '../../cloud/cloud';
import { startCloud } from '../../cloud/server';
import { startHostProcess } from '../../host/server';
import { addressOf, serveBuilt } from '../../workbench/built';

export interface Desk {
  readonly hasVault: boolean;
  /** A new window; it shares the storage with the others of its desk. */
  open(): Promise<Page>;
  /** Cuts the line to the cloud, or mends it. The app and the files of the vault are on the desk. */
  setOnline(isOnline: boolean): Promise<void>;
  close(): Promise<void>;
}

export interface DeskWorld {
  readonly cloud: Cloud;
  /** The folder of a new vault. */
  newVault(): string;
  /** `vault`: the folder of the vault that this desk has. `clockAhead`: by how many milliseconds its clock is wrong. */
  desk(options: { readonly vault?: string; readonly clockAhead?: number }): Promise<Desk>;
  close(): Promise<void>;
}

export async function openDesks(): Promise<DeskWorld> {
  const base = mkdtempSync(join(tmpdir(), 'walked-vaults-'));
  const cloud = await startCloud();
  const vaults = await startHostProcess(base);
  const server = await serveBuilt({ cloudUrl: cloud.url, hostProcess: vaults });
  const address = addressOf(server);
  const browser: Browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  let count = 0;
  return {
    cloud,
    newVault() {
      const folder = join(base, `Vault ${++count}`);
      mkdirSync(folder);
      return folder;
    },
    async desk({ vault, clockAhead = 0 }) {
      const context = await browser.newContext();
      // Only a page that hangs takes so long, also on a machine with much else to do.
      context.setDefaultTimeout(120_000);
      await context.addInitScript(prepareWindow, { clockAhead, hasHost: vault !== undefined });
      await context.addInitScript(holdLine, { item: CUT, host: new URL(cloud.url).host });
      const open = async () => {
        const page = await context.newPage();
        page.on('dialog', (dialog) => void dialog.accept(vault));
        await page.goto(`${address}#Notes`);
        return page;
      };
      return {
        hasVault: vault !== undefined,
        open,
        setOnline: (isOnline) => setLine(context, isOnline),
        close: () => context.close(),
      };
    },
    async close() {
      await browser.close();
      await server.close();
      await vaults.close();
      await cloud.close();
      rmSync(base, { recursive: true });
    },
  };
}

/** In local storage, where all windows of a desk see it, also those that are opened later. */
const CUT = 'walk.line-is-cut';

/** The browser's own switch would cut off the vault's process, too, and a route for each request takes a third of a walk’s time. */
async function setLine(context: BrowserContext, isOnline: boolean): Promise<void> {
  const set = ([item, isThere]: readonly [string, boolean]) => {
    if (isThere) localStorage.removeItem(item);
    else localStorage.setItem(item, 'yes');
    window.dispatchEvent(new Event(isThere ? 'online' : 'offline'));
  };
  await Promise.all(context.pages().map((page) => page.evaluate(set, [CUT, isOnline] as const)));
}

declare global {
  interface Window {
    /** Every mark that stood in an editor of this window, for however short a time. */
    marksShown?: Set<string>;
    textAtClick?: string;
  }
}

function prepareWindow({ clockAhead, hasHost }: { readonly clockAhead: number; readonly hasHost: boolean }): void {
  const { now } = Date;
  Date.now = () => now() + clockAhead;
  if (hasHost) localStorage.setItem('workbench.host', 'on');
  const marks = new Set<string>();
  window.marksShown = marks;
  const shownText = () =>
    Array.from(document.querySelectorAll('.ProseMirror'), ({ textContent }) => textContent).join();
  const look = () => {
    for (const mark of shownText().match(/q\d+q/g) ?? []) marks.add(mark);
  };
  document.addEventListener('click', () => (window.textAtClick = shownText()), true);
  new MutationObserver(look).observe(document, { subtree: true, childList: true, characterData: true });
}

/** Lets no call through to this host while the line is cut, and ends those lines that are open. */
function holdLine({ item, host }: { readonly item: string; readonly host: string }): void {
  const isCut = (to: string | URL) => localStorage.getItem(item) !== null && new URL(to, location.href).host === host;
  const { fetch: send, WebSocket: Line } = window;
  window.fetch = async (input, init) => {
    if (isCut(input instanceof Request ? input.url : input)) throw new TypeError('Failed to fetch');
    return send(input, init);
  };
  window.WebSocket = class extends Line {
    constructor(to: string | URL, protocols?: string | string[]) {
      // Nobody answers there.
      super(isCut(to) ? 'ws://localhost:9' : to, protocols);
      window.addEventListener('offline', () => this.close());
    }
  };
}
