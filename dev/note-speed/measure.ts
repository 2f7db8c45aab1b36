/**
 * How quick a long note is beside the framework's own editor: the same note, browser and run, with real keys. Each
 * figure is the median of several openings.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright-core';
import { build, type InlineConfig, preview } from 'vite';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';

interface Figures {
  readonly firstText: number;
  readonly key: number;
  readonly pause: number;
  readonly longestTask: number;
}

const LONG = 1_000_000;
const SHORT = 20_000;
const OPENINGS = 3;
const PAUSES = 5;
const KEYS = 4;

export async function measureNoteSpeed(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'note-speed-'));
  const config: InlineConfig = {
    configFile: false,
    root: fileURLToPath(new URL('.', import.meta.url)),
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    build: { outDir: folder, emptyOutDir: true, target: 'es2023', chunkSizeWarningLimit: Infinity },
  };
  process.env['NODE_ENV'] = 'production';
  await build(config);
  const server = await preview({ ...config, preview: { port: 0 } });
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  const measure = (editor: 'ours' | 'framework', chars: number) =>
    mediansOf(() => measureOpening(browser, `${server.resolvedUrls?.local[0]}?editor=${editor}&chars=${chars}`));
  try {
    const long = { ours: await measure('ours', LONG), framework: await measure('framework', LONG) };
    const short = { ours: await measure('ours', SHORT), framework: await measure('framework', SHORT) };
    console.table([
      row('first text on screen', long, 'firstText'),
      row('key to painted frame', long, 'key'),
      row(`the same with ${SHORT.toLocaleString('en')} characters`, short, 'key'),
      row('work after a pause in typing', long, 'pause'),
      row('longest task after the first screen', long, 'longestTask'),
    ]);
  } finally {
    await browser.close();
    await server.close();
    rmSync(folder, { recursive: true });
  }
}

function row(name: string, { ours, framework }: Record<'ours' | 'framework', Figures>, figure: keyof Figures) {
  return {
    [`a note of ${LONG.toLocaleString('en')} characters, in ms`]: name,
    'this editor': Math.round(ours[figure]),
    "the framework's": Math.round(framework[figure]),
    times: Math.round((framework[figure] / ours[figure]) * 10) / 10,
  };
}

async function mediansOf(measure: () => Promise<Figures>): Promise<Figures> {
  const all: Figures[] = [];
  for (let opening = 0; opening < OPENINGS; opening += 1) all.push(await measure());
  const of = (figure: keyof Figures) => median(all.map((figures) => figures[figure]));
  return { firstText: of('firstText'), key: of('key'), pause: of('pause'), longestTask: of('longestTask') };
}

async function measureOpening(browser: Browser, address: string): Promise<Figures> {
  const page = await browser.newPage({ viewport: { width: 412, height: 800 } });
  page.setDefaultTimeout(0);
  await page.goto(address);
  await page.evaluate(() => window.ready);
  await page.waitForTimeout(1_000);
  for (let pause = 0; pause < PAUSES; pause += 1) {
    for (let key = 0; key < KEYS; key += 1) {
      await page.keyboard.press('x');
      await page.waitForFunction((count) => window.measured.keys.length > count, pause * KEYS + key);
    }
    await page.waitForFunction((count) => window.measured.pauses.length > count, pause);
    await page.waitForTimeout(500);
  }
  const { firstText, keys, pauses, longestTask } = await page.evaluate(() => window.measured);
  await page.close();
  return { firstText, key: median(keys), pause: median(pauses), longestTask };
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
