/** What a key costs on the desk, where the whole program stands around the note, and on the workbench's page for notes alone. */
import { chromium, type Page } from 'playwright-core';
import { longNote } from '@dev/testing/long-note';
import { SOON } from '@dev/testing/workbench';
import { addNote } from '../cloud/backend/notes/stored-notes';
import { buildPage } from '../workbench/built';
import { serveDesk } from '../workbench/desk-server';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';
import { inTurn, showFigures } from './figures';

const TITLE = 'A long note';
const CHARACTERS = 20_000;
/** The first few take longer. */
const KEYS = 24;

export async function measureDesk(): Promise<void> {
  await buildPage('workbench');
  const desk = await serveDesk();
  const { cloud, address } = desk;
  const person = cloud.accounts.byEmail('ana@example.org');
  if (person) addNote(cloud, person, { title: TITLE, content: longNote(CHARACTERS) });
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  const pages = ['#Desk', '#Notes'].map((page) => new URL(page, address).href);
  const keys = await inTurn(pages, async (page) => {
    const context = await browser.newContext();
    const figures = await keysOn(await context.newPage(), page);
    await context.close();
    return figures;
  });
  showFigures(
    'a key on the desk',
    keys.map((openings) => openings.flat()),
    'on the page “Notes”',
  );
  await browser.close();
  await desk.close();
}

/** Milliseconds from each key to the end of the frame that shows it. */
async function keysOn(page: Page, address: string): Promise<readonly number[]> {
  await page.goto(address);
  await page.getByRole('button', { name: TITLE }).first().click(SOON);
  await page.locator('.ProseMirror[contenteditable=true] p').nth(1).click(SOON);
  // What comes after the opening isn't part of a key.
  await page.waitForTimeout(500);
  await page.evaluate(noteKeys);
  for (let key = 1; key <= KEYS; key += 1) {
    await page.keyboard.press('x');
    await page.waitForFunction((count) => window.shownKeys.length >= count, key);
  }
  return page.evaluate(() => window.shownKeys);
}

declare global {
  interface Window {
    shownKeys: number[];
  }
}

function noteKeys(): void {
  window.shownKeys = [];
  const afterFrame = new MessageChannel();
  let pressedAt = 0;
  afterFrame.port1.onmessage = () => window.shownKeys.push(performance.now() - pressedAt);
  const onKey = ({ timeStamp }: Event) => {
    pressedAt = timeStamp;
    requestAnimationFrame(() => afterFrame.port2.postMessage(null));
  };
  addEventListener('keydown', onKey, { capture: true });
}
