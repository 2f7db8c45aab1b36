/**
 * The built editor page on the phone's stand-in, in a real Chromium whose process can be killed. What was answered before
 * the kill must be there afterwards.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserServer, chromium, type Page } from 'playwright-core';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';
import { type Phone, startPhone } from '../phone/server';

export interface PhoneInHand {
  readonly phone: Phone;
  /** The note's Markdown file as it is on disk now. */
  file(): string;
  /** Opens the note in a new browser and waits until it can be typed into. */
  open(): Promise<Page>;
  /** Opens the page and waits for nothing: for a note that stays closed to typing, or doesn't open at all. */
  show(search?: string): Promise<Page>;
  /** Ends the browser as a crash does. */
  kill(): Promise<void>;
  close(): Promise<void>;
}

/** What the page tells the app: an event, the whole note, or the steps of an edit. */
export interface PageMessage {
  readonly kind: 'event' | 'compact' | 'append';
  readonly documentId?: string;
  readonly revision: number;
  readonly requestId?: number;
  readonly payload: Readonly<Record<string, unknown>>;
}

/** All that the page has told the app so far, in its order. */
export function messagesOf(page: Page): Promise<readonly PageMessage[]> {
  return page.evaluate(() => messagesToApp);
}

/** What the page has told the app in events of one type. */
export async function eventsOf(page: Page, type: string): Promise<readonly PageMessage['payload'][]> {
  return (await messagesOf(page)).filter(({ payload }) => payload['type'] === type).map(({ payload }) => payload);
}

/** Without any fields where there was none. */
export async function lastEvent(page: Page, type: string): Promise<PageMessage['payload']> {
  return (await eventsOf(page, type)).at(-1) ?? {};
}

/** The note on screen as it would be saved now. */
export function noteText(page: Page): Promise<string | undefined> {
  return page.evaluate(() => window.__quenvarEditor?.snapshot().markdown);
}

/** What the app does: resolves when the page has done it, or has reported why not. */
export async function command(page: Page, id: unknown, fields: object = {}): Promise<void> {
  await page.evaluate((given) => window.__quenvarEditor?.command(given), { id, ...fields });
}

/** Of the first place that holds the words. */
export function placeOf(page: Page, words: string): Promise<number> {
  return page.evaluate((wanted) => {
    let place = -1;
    window.__quenvarEditor?.handle()?.view.state.doc.descendants((node, position) => {
      const text = node.isTextblock && place < 0 ? node.textBetween(0, node.content.size, '', '\ufffc') : '';
      if (text.includes(wanted)) place = position + 1 + text.indexOf(wanted);
    });
    return place;
  }, words);
}

/** Selects the first place that holds the words; "|" in them stands for a caret. */
export async function select(page: Page, words: string): Promise<void> {
  const text = words.replace('|', '');
  const from = await placeOf(page, text);
  const caret = words.indexOf('|');
  const range = caret < 0 ? { from, to: from + text.length } : { from: from + caret, to: from + caret };
  await command(page, 'restoreView', range);
  await page.locator('.ProseMirror').focus();
}

/** With a finger. */
export async function tap(page: Page, place: { readonly x: number; readonly y: number }): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [place] });
  await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await browser.detach();
}

declare global {
  var messagesToApp: PageMessage[];
}

export async function phoneWithNote(text: string): Promise<PhoneInHand> {
  const folder = mkdtempSync(join(tmpdir(), 'quenvarlis-'));
  const path = join(folder, 'Note.md');
  writeFileSync(path, text);
  const phone = await startPhone({ notes: folder, page: 'dist/editor' });
  let browser: BrowserServer | null = null;

  const kill = async () => {
    await browser?.kill();
    browser = null;
  };
  const show = async (search = '') => {
    browser = await chromium.launchServer({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
    const page = await (await chromium.connect(browser.wsEndpoint())).newPage();
    await page.addInitScript(recordMessages);
    await page.goto(phone.noteUrl('Note.md') + search);
    return page;
  };
  return {
    phone,
    kill,
    show,
    file: () => readFileSync(path, 'utf8'),
    open: async () => {
      const page = await show();
      await page.locator('.ProseMirror[contenteditable=true]').waitFor();
      // The page itself hears a moment later that its editor is there.
      await page.waitForFunction(() => Boolean(window.__quenvarEditor?.handle()));
      return page;
    },
    close: async () => {
      await kill();
      await phone.close();
      rmSync(folder, { recursive: true });
    },
  };
}

/** Runs in the page before its own scripts. Edits go to the app as requests, everything else through its bridge. */
function recordMessages(): void {
  globalThis.messagesToApp = [];
  // Of a long note only the beginning: tests ask for the messages again and again.
  const keep = (message: string) => {
    const start = (_name: string, value: unknown) => (typeof value === 'string' ? value.slice(0, 1_000) : value);
    messagesToApp.push(JSON.parse(message, start));
  };
  let app: Window['QuenvarEditor'];
  Object.defineProperty(window, 'QuenvarEditor', {
    get: () => app,
    set: (given: NonNullable<typeof app>) => {
      const post = given.postMessage.bind(given);
      given.postMessage = (message) => {
        keep(message);
        post(message);
      };
      app = given;
    },
  });
  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL) {
    const message = new URL(url, location.href).searchParams.get('message');
    if (message) keep(message);
    open.call(this, method, url, false);
  };
}
