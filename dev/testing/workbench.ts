/** For end-to-end tests: a page of the workbench on several devices of people, and the cloud that they share. */
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';
import type { Cloud } from '../cloud/cloud';
import { startCloud } from '../cloud/server';
import type { HostProcess } from '../host/server';
import { addressOf, serveBuilt } from '../workbench/built';

export interface Device {
  readonly context: BrowserContext;
  readonly page: Page;
}

export interface Workbench extends ServedWorkbench {
  /** A new one, on which Ana is signed in. */
  device(): Promise<Device>;
}

/** For what goes to the cloud and comes back. */
export const SOON = { timeout: 20_000 };

interface ServedWorkbench {
  readonly cloud: Cloud;
  readonly address: string;
  close(): Promise<void>;
}

/** The page can have a desktop host when a process keeps files for it. */
export async function serveWorkbench(name: string, hostProcess?: HostProcess): Promise<ServedWorkbench> {
  const cloud = await startCloud();
  const server = await serveBuilt({ cloudUrl: cloud.url, hostProcess });
  return {
    cloud,
    address: `${addressOf(server)}#${name}`,
    async close() {
      await server.close();
      await hostProcess?.close();
      await cloud.close();
    },
  };
}

export async function openWorkbench(name: string): Promise<Workbench> {
  const served = await serveWorkbench(name);
  const browser: Browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  return {
    ...served,
    async device() {
      const context = await browser.newContext();
      const page = await context.newPage();
      await page.goto(served.address);
      await signIn(page, 'Ana');
      return { context, page };
    },
    async close() {
      await browser.close();
      await served.close();
    },
  };
}

export async function signIn(page: Page, name: string): Promise<void> {
  await page.getByRole('radio', { name }).click();
  await page.getByRole('radio', { name, checked: true }).waitFor();
}

/** Leaves room for so many letters in the page's local storage. */
export async function fillStorage(page: Page, room = 0): Promise<void> {
  await page.evaluate((left) => {
    const reserved = 'left';
    localStorage.setItem(reserved, 'x'.repeat(left));
    for (let size = 2 ** 22; size >= 1; size /= 2) {
      try {
        for (let part = 0; ; part += 1) localStorage.setItem(`full ${size} ${part}`, 'x'.repeat(size));
      } catch {
        // No room for another one of this size.
      }
    }
    localStorage.removeItem(reserved);
  }, room);
}
