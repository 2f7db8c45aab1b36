/** Edits that change much of a long note with one key: how long until the person sees them. */
import type { Browser, Page } from 'playwright-core';

/** Milliseconds from the key to the painted frame. */
export interface LargeEdits {
  readonly format: number;
  readonly undo: number;
  readonly paste: number;
}

/** What a person does with all of a note, a word of which they have just changed. In milliseconds as well. */
export interface WholeEdits {
  readonly selectAll: number;
  readonly cutAll: number;
  readonly pasteAll: number;
}

const PASTED_CHARS = 50_000;
/** The editor writes the whole note after the frame. */
const REST_MS = 2_000;

export async function measureLargeEdits(browser: Browser, address: string): Promise<LargeEdits> {
  const page = await openPage(browser, address);
  await page.keyboard.press('Control+a');
  // Some words are bold already, so the first key takes that away and the second one makes all bold.
  await pressUntilShown(page, 'Control+b');
  const format = await pressUntilShown(page, 'Control+b');
  const undo = await pressUntilShown(page, 'Control+z');
  await page.evaluate((chars) => navigator.clipboard.writeText(document.body.innerText.slice(0, chars)), PASTED_CHARS);
  await page.keyboard.press('Control+End');
  const paste = await pressUntilShown(page, 'Control+v');
  await page.close();
  return { format, undo, paste };
}

export async function measureWholeEdits(browser: Browser, address: string): Promise<WholeEdits> {
  const page = await openPage(browser, address);
  await pressUntilShown(page, 'x');
  const selectAll = await pressUntilShown(page, 'Control+a', false);
  const cutAll = await pressUntilShown(page, 'Control+x');
  const pasteAll = await pressUntilShown(page, 'Control+v');
  await page.close();
  return { selectAll, cutAll, pasteAll };
}

async function openPage(browser: Browser, address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 412, height: 800 } });
  page.setDefaultTimeout(0);
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.goto(address);
  await page.evaluate(() => window.ready);
  await page.waitForTimeout(REST_MS);
  return page;
}

async function pressUntilShown(page: Page, key: string, changesText = true): Promise<number> {
  const edit = await page.evaluateHandle(watchEdit, changesText);
  await page.keyboard.press(key);
  const duration = await edit.evaluate(({ shown }) => shown);
  await page.waitForTimeout(REST_MS);
  return duration;
}

/** Runs in the page. A paste comes some time after its key. */
function watchEdit(changesText: boolean): { readonly shown: Promise<number> } {
  const shown = new Promise<number>((resolve) => {
    let pressedAt = 0;
    let isEdited = !changesText;
    const afterFrame = new MessageChannel();
    afterFrame.port1.onmessage = () => {
      if (isEdited) resolve(performance.now() - pressedAt);
    };
    // Asked for before the editor hears of the event, so that nothing which it does after the frame comes first.
    const awaitFrame = () => requestAnimationFrame(() => afterFrame.port2.postMessage(null));
    addEventListener('paste', awaitFrame, { capture: true });
    addEventListener(
      'keydown',
      ({ timeStamp }) => {
        pressedAt = timeStamp;
        awaitFrame();
      },
      { capture: true },
    );
    const edits = new MutationObserver(() => (isEdited = true));
    edits.observe(document.body, { childList: true, characterData: true, subtree: true });
  });
  return { shown };
}
