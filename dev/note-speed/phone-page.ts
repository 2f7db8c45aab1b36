/** How long the phone's own page takes to open a note: from asking for the page to its text, and to the first key. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'playwright-core';
import { longNote } from '@dev/testing/long-note';
import { EDITOR_FOLDER } from '../../scripts/build';
import { startPhone } from '../phone/server';

/** Milliseconds. */
interface PageFigures {
  readonly firstText: number;
  readonly canType: number;
}

interface PhoneOpenings {
  readonly characters: number;
  /** The processor is slowed so many times. */
  readonly slowed: number;
  readonly openings: number;
}

/** Answers the figures of each opening of the page that was built last. */
export async function openPhonePage(
  browser: Browser,
  { characters, slowed, openings }: PhoneOpenings,
): Promise<PageFigures[]> {
  const notes = mkdtempSync(join(tmpdir(), 'phone-page-'));
  writeFileSync(join(notes, 'Note.md'), longNote(characters));
  const phone = await startPhone({ notes, page: EDITOR_FOLDER });
  const all: PageFigures[] = [];
  for (let opening = 0; opening < openings; opening += 1) {
    all.push(await openOnce(browser, phone.noteUrl('Note.md'), slowed));
  }
  await phone.close();
  rmSync(notes, { recursive: true });
  return all;
}

async function openOnce(browser: Browser, address: string, slowed: number): Promise<PageFigures> {
  const context = await browser.newContext({ viewport: { width: 412, height: 800 } });
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowed });
  await page.addInitScript(watchOpening);
  await page.goto(address);
  const figures = await page.evaluate(() => window.opened);
  await context.close();
  return figures;
}

declare global {
  interface Window {
    opened: Promise<PageFigures>;
  }
}

/** Runs in the page before its own scripts. */
function watchOpening(): void {
  // A browser that is watched notes who asks for what, and parses the whole script again to name the line.
  const { fetch } = window;
  window.fetch = (...asked) => Promise.resolve().then(() => fetch(...asked));

  const firstText = new Promise<number>((resolve) => {
    const look = (list: PerformanceObserverEntryList) => {
      for (const { startTime } of list.getEntriesByName('first-contentful-paint')) resolve(startTime);
    };
    new PerformanceObserver(look).observe({ type: 'paint', buffered: true });
  });
  const canType = new Promise<number>((resolve) => {
    const look = () => {
      if (document.querySelector('.ProseMirror[contenteditable=true]')) resolve(performance.now());
    };
    new MutationObserver(look).observe(document, { subtree: true, attributeFilter: ['contenteditable'] });
  });
  window.opened = Promise.all([firstText, canType]).then(([text, type]) => ({ firstText: text, canType: type }));
}
