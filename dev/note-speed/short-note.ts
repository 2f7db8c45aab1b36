/**
 * How soon a short note is there, beside the framework's own editor: on the phone's page its first text, from asking for the
 * page on; in a window the moment one can type, and a key. There the clock starts when somebody opens the note, in a window that is
 * drawn, and the host has stored it at once: the framework has none to wait for. A key of ours includes the millisecond in which the
 * host writes it.
 * Both are opened in turn, so that a busy machine is as busy for both.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build, preview } from 'vite';
import { longNote } from '@dev/testing/long-note';
import { buildEditorPage, EDITOR_FOLDER } from '../../scripts/build';
import { type MeasuredBrowser, startMeasuredBrowser } from './browser';
import { inTurn, showFigures } from './figures';
import { measuredBuild } from './measured-build';

/** Milliseconds of one opening in a window. */
interface WindowFigures {
  readonly canType: number;
  readonly keys: readonly number[];
}

const CHARACTERS = 2_000;
const APP_ANSWERS_AFTER_MS = 50;
/** A cheap phone is so many times slower. */
const SLOWED = 6;
/** The first few take longer: the browser has not yet seen what each one does. */
const KEYS = 24;

const FIRST_TEXT = "performance.getEntriesByName('first-contentful-paint')[0]?.startTime";
const TYPES = new Map([
  ['.html', 'text/html'],
  ['.js', 'text/javascript'],
  ['.css', 'text/css'],
]);

export async function measureShortNote(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'short-note-'));
  const browser = await startMeasuredBrowser();
  try {
    await measurePhonePage(browser, join(folder, 'framework'));
    await measureWindow(browser, join(folder, 'window'));
  } finally {
    await browser.close();
    rmSync(folder, { recursive: true });
  }
}

async function measurePhonePage(browser: MeasuredBrowser, folder: string): Promise<void> {
  await buildEditorPage();
  await build(measuredBuild(fileURLToPath(new URL('framework', import.meta.url)), folder));
  const phones = await Promise.all([EDITOR_FOLDER, folder].map(servePhonePage));
  for (const slowed of [1, SLOWED]) {
    const openings = await inTurn(phones.map(addressOf), (address) => openPhonePage(browser, address, slowed));
    showFigures(`first text on the phone's page${nameOf(slowed)}`, openings);
  }
  for (const phone of phones) phone.close();
}

async function measureWindow(browser: MeasuredBrowser, folder: string): Promise<void> {
  const config = measuredBuild(fileURLToPath(new URL('.', import.meta.url)), folder);
  await build(config);
  const server = await preview({ ...config, preview: { port: 0 } });
  const addresses = ['ours', 'framework'].map((editor) => {
    return `${server.resolvedUrls?.local[0]}?${new URLSearchParams({ editor, host: 'quick', document: '2,000 characters' })}`;
  });
  for (const slowed of [1, SLOWED]) {
    const openings = await inTurn(addresses, (address) => openWindow(browser, address, slowed));
    const canType = openings.map((figures) => figures.map((each) => each.canType));
    const keys = openings.map((figures) => figures.flatMap((each) => each.keys));
    showFigures(`until one can type in a window${nameOf(slowed)}`, canType);
    showFigures(`a key in a window${nameOf(slowed)}`, keys);
  }
  await server.close();
}

async function openPhonePage(browser: MeasuredBrowser, address: string, slowed: number): Promise<number> {
  const page = await browser.open(address, slowed);
  const firstText = Number(await page.value(FIRST_TEXT));
  await page.close();
  return firstText;
}

async function openWindow(browser: MeasuredBrowser, address: string, slowed: number): Promise<WindowFigures> {
  const page = await browser.open(address, slowed);
  const canType = Number(await page.value('window.measured?.canType || undefined'));
  // What comes after the opening isn't part of a key.
  await wait(300);
  for (let key = 1; key <= KEYS; key += 1) {
    await page.press('x');
    await page.value(`window.measured.keys.length >= ${key} || undefined`);
  }
  const keys = (await page.value('window.measured.keys')) as number[];
  await page.close();
  return { canType, keys };
}

/** The phone app as far as a page needs it to show its note. */
async function servePhonePage(folder: string): Promise<Server> {
  const note = { documentId: 'note', title: 'Note', revision: 0, delivered: [], body: longNote(CHARACTERS) };
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://page');
    const answer = async () => {
      if (pathname !== '/journal/recovery') return readFile(join(folder, pathname === '/' ? 'index.html' : pathname));
      await wait(APP_ANSWERS_AFTER_MS);
      return JSON.stringify(note);
    };
    const type = TYPES.get(extname(pathname === '/' ? 'index.html' : pathname)) ?? 'application/octet-stream';
    answer().then(
      (content) => response.writeHead(200, { 'content-type': type }).end(content),
      () => response.writeHead(404).end(),
    );
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return server;
}

function addressOf(server: Server): string {
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}

function nameOf(slowed: number): string {
  return slowed === 1 ? '' : `, slowed ${slowed} times`;
}
