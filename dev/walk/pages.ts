/**
 * Opens pages of one account on several devices, each with as many windows as wanted. A window can lose the network, meet a
 * slow one, or end as a crash ends it.
 */
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';
import type { Cloud } from '../cloud/cloud';
import { startCloud } from '../cloud/server';
import { addressOf, serveBuilt } from '../workbench/built';
import type { Person } from './page';

export interface Device {
  readonly context: BrowserContext;
  /** A new window; it shares the drafts with the others of its device. */
  open(): Promise<Window>;
}

export interface Window {
  readonly page: Page;
  /** Calls what a person does there. */
  does<Act extends keyof Person>(act: Act, ...args: Parameters<Person[Act]>): Promise<Awaited<ReturnType<Person[Act]>>>;
  /** Ends it in the middle of whatever it does. */
  kill(): Promise<void>;
}

export interface World {
  readonly cloud: Cloud;
  /** `clockAhead`: by how many milliseconds the device's clock is wrong. */
  device(email: string, clockAhead?: number): Promise<Device>;
  close(): Promise<void>;
}

/** A cloud, and a browser in which pages write entities of this kind. */
export async function openWorld(kind: string): Promise<World> {
  const cloud = await startCloud();
  const server = await serveBuilt({ cloudUrl: cloud.url, page: 'walk' });
  const browser: Browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  const address = `${addressOf(server)}?kind=${kind}`;
  return {
    cloud,
    async device(email, clockAhead = 0) {
      const context = await browser.newContext();
      await context.addInitScript((ahead) => {
        const { now } = Date;
        Date.now = () => now() + ahead;
      }, clockAhead);
      return { context, open: () => openWindow(context, address, email) };
    },
    async close() {
      await browser.close();
      await server.close();
      await cloud.close();
    },
  };
}

async function openWindow(context: BrowserContext, address: string, email: string): Promise<Window> {
  const page = await context.newPage();
  await page.goto(address);
  await page.waitForFunction(() => window.person !== undefined);
  await page.evaluate((name) => window.person?.signIn(name), email);
  return {
    page,
    does: (act, ...args) =>
      page.evaluate(
        ([name, given]) => {
          const perform = window.person?.[name] as (...all: unknown[]) => unknown;
          return perform(...given);
        },
        [act, args] as const,
      ) as never,
    kill: () => page.close({ runBeforeUnload: false }),
  };
}
