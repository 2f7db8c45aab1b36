/*
 * Starts the workbench on a server of its own, opens it in Chromium and drops a picture that is
 * drawn inside the page. The recognized text is compared line by line, and then the requests
 * gathered on the way and the keys left in IndexedDB are checked. The listener for requests has to
 * be in place before the page is opened.
 */
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { CHROMIUM_FLAGS, findChromium } from '../../../scripts/chromium';
import { workbenchConfig } from '../server';

test('a dropped picture is read in English and Spanish, and nothing is asked of another origin or stored', async () => {
  // A cache directory of its own keeps the test apart from a workbench that uses the usual one.
  const server = await createServer({ ...workbenchConfig, cacheDir: `${workbenchConfig.cacheDir}-test` });
  onTestFinished(() => server.close());
  await server.listen();
  const address = server.resolvedUrls?.local[0] ?? '';
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const requests: string[] = [];
  page.context().on('request', (request) => void requests.push(request.url()));
  await page.goto(`${address}#Text in pictures`);

  // This function runs in the browser, so it can use nothing from the scope of the test.
  await page.locator('.picture-drop').evaluate(async (place) => {
    const canvas = new OffscreenCanvas(800, 460);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('No canvas');
    const write = (color: string, text: string, y: number) => {
      context.fillStyle = color;
      context.fillText(text, 160, y);
    };
    context.font = '18px sans-serif';
    write('black', 'The garden opens at nine.', 60);
    // Still filled in black from the line before. The strip reaches from y 150 to 270, so the
    // white lines at 200 and 235 stand on it.
    context.fillRect(120, 150, 560, 120);
    write('white', 'Mañana vendrá el señor Núñez.', 200);
    write('white', '¿Cuánto cuesta el café?', 235);
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([await canvas.convertToBlob()], 'garden.png'));
    place.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  });
  // Waits until the element is there.
  const text = await page.locator('main pre').textContent();

  expect(text?.trim().split('\n')).toEqual([
    'The garden opens at nine.',
    'Mañana vendrá el señor Núñez.',
    '¿Cuánto cuesta el café?',
  ]);
  // Also shows that requests were recorded at all, without which the next check would pass on an
  // empty list.
  expect(requests).toContain(`${address}ocr-languages/spa.traineddata.gz`);
  expect(requests.filter((url) => !url.startsWith(address) && !/^(?:data|blob):/.test(url))).toEqual([]);
  const stored = await page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        const opening = indexedDB.open('keyval-store');
        opening.onerror = reject;
        opening.onsuccess = () => {
          const keys = opening.result.transaction('keyval').objectStore('keyval').getAllKeys();
          keys.onsuccess = () => resolve(keys.result);
        };
      }),
  );
  // `getAllKeys` gives the keys in ascending order, so the list can be compared as it is.
  expect(stored).toEqual(['./eng.traineddata', './spa.traineddata']);
});
