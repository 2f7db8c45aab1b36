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
  /** Ends the browser as a crash does. */
  kill(): Promise<void>;
  close(): Promise<void>;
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
  return {
    phone,
    kill,
    file: () => readFileSync(path, 'utf8'),
    open: async () => {
      browser = await chromium.launchServer({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
      const page = await (await chromium.connect(browser.wsEndpoint())).newPage();
      await page.goto(phone.noteUrl('Note.md'));
      await page.locator('.ProseMirror[contenteditable=true]').waitFor();
      return page;
    },
    close: async () => {
      await kill();
      await phone.close();
      rmSync(folder, { recursive: true });
    },
  };
}
