/**
 * How quick a long note is beside the framework's own editor, and on a cheap phone: the same notes, browser and run, with
 * real keys. Each figure is the median of several openings.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright-core';
import { build, preview } from 'vite';
import { buildEditorPage } from '../../scripts/build';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';
import type { DocumentName } from './documents';
import { type LargeEdits, measureLargeEdits, measureWholeEdits, type WholeEdits } from './large-edits';
import { measuredBuild } from './measured-build';
import { openPhonePage } from './phone-page';
import { unusualTexts } from './unusual-texts';

/** Milliseconds of one opening. */
interface Figures {
  readonly firstText: number;
  readonly canType: number;
  readonly key: number;
  /**
   * Stays 0 for a note that can't be edited: no pause is recorded then, and the median of nothing
   * is 0.
   */
  readonly pause: number;
  /**
   * The page keeps the longest of an opening, so over several openings this is a median of maxima.
   * The browser reports tasks from 50 ms on; with none of those it is 0.
   */
  readonly longestTask: number;
}

type EditorName = 'ours' | 'framework';
type Measure = (editor: EditorName, document: DocumentName, slowed?: number) => Promise<Figures>;

/**
 * Rows that name the same note share its openings: these five rows need two notes in two editors,
 * three openings each, so twelve openings in all.
 */
const BESIDE_FRAMEWORK: readonly (readonly [DocumentName, keyof Figures])[] = [
  ['1,000,000 characters', 'firstText'],
  ['1,000,000 characters', 'key'],
  ['20,000 characters', 'key'],
  ['1,000,000 characters', 'pause'],
  ['1,000,000 characters', 'longestTask'],
];

/** A cheap phone is so many times slower. */
const PHONE = 6;

/**
 * What was measured when a row was added, in paces: the framework's first text for `PACE` in the same run. So it can be
 * compared on any machine.
 */
const ON_PHONE: readonly (readonly [DocumentName, Partial<Figures>])[] = [
  ['1,000,000 characters without headings', { firstText: 7.9, canType: 8 }],
  ['1,000,000 characters with a link definition', { firstText: 8.5, canType: 8.6 }],
  ['95,000 characters', { firstText: 0.97, canType: 1.03 }],
  ['20,000 characters', { firstText: 0.37, canType: 0.41 }],
  ['a list of 2,000 items', { firstText: 0.89, canType: 1.14, pause: 1.3 }],
  ['a table of 200 rows', { pause: 0.25 }],
];
/**
 * The numbers recorded in paces hold for this note alone. Whoever changes it has to measure all of
 * them again.
 */
const PACE: DocumentName = '95,000 characters';

/** The page of the phone app as a whole, from asking for it on, with notes of so many characters. */
const PHONE_PAGE = [
  [2_000, { firstText: 0.33, canType: 0.35 }],
  [20_000, { firstText: 0.6, canType: 0.66 }],
] as const;

/** In paces as well, on a processor that isn't slowed. */
const LARGE_EDITS: LargeEdits = { format: 2, undo: 1.6, paste: 0.8 };
const CHANGED_LARGELY: DocumentName = '200,000 characters';

const LONGEST: DocumentName = '1,000,000 characters';

/**
 * The type asks for a label for every figure of the three interfaces, so a new figure without one
 * doesn't compile.
 */
const FIGURES: Readonly<Record<keyof (Figures & LargeEdits & WholeEdits), string>> = {
  firstText: 'first text on screen',
  canType: 'until one can type',
  key: 'key to painted frame',
  pause: 'work after a pause in typing',
  longestTask: 'longest task after the first screen',
  format: 'all of it bold',
  undo: 'not bold again',
  paste: 'a paste of 50,000 more',
  selectAll: 'all of it selected',
  cutAll: 'all of it cut',
  pasteAll: 'all of it pasted',
};

/** Beside prose of the same length: a text may need three times as much. */
const MOST_TIMES = 3;

/**
 * An odd number, so that the median is a true middle value.
 */
const OPENINGS = 3;
const PAUSES = 5;
/**
 * Keys before each pause: with five pauses an opening has 20 keys.
 */
const KEYS = 4;

type AddressOf = (editor: EditorName, document: DocumentName) => string;

export function measureNoteSpeed(): Promise<void> {
  return withPage(async (browser, addressOf) => {
    // Keeps promises by address and slowing, so that a note which several tables need is measured
    // once. A failed measurement is kept as well and fails again for whoever asks next.
    const known = new Map<string, Promise<Figures>>();
    const measure: Measure = (editor, document, slowed = 1) => {
      const address = addressOf(editor, document);
      const key = `${address} ${slowed}`;
      const figures = known.get(key) ?? mediansOf(() => measureOpening(browser, address, { slowed }));
      known.set(key, figures);
      return figures;
    };
    await compareWithFramework(measure);
    await compareWholeEdits((editor) => measureWholeEdits(browser, addressOf(editor, LONGEST)));
    await measureOnPhone(browser, measure);
    const largeEdits = await mediansOf(() => measureLargeEdits(browser, addressOf('ours', CHANGED_LARGELY)));
    // Measured without slowing, as the large edits are. The phone's pace is another entry in the
    // map and would make them look far quicker than they are.
    const pace = (await measure('framework', PACE)).firstText;
    console.table(sinceFirst('in ms', CHANGED_LARGELY, LARGE_EDITS, largeEdits, pace));
  });
}

/** Text and prose in turn, so that a busy machine is as busy for both. */
export function measureUnusualTexts(): Promise<void> {
  return withPage(async (browser, addressOf) => {
    const rows = [];
    for (const name of Object.keys(unusualTexts) as (keyof typeof unusualTexts)[]) {
      const address = addressOf('ours', name);
      const text = await measureOpening(browser, address, { pauses: 1 });
      // With prose in the address the page takes the length of the same text and opens a long note
      // of that length, so the two differ in kind and not in size.
      const prose = await measureOpening(browser, `${address}&prose`, { pauses: 1 });
      // Above 1 the text is slower than prose: 900 ms beside 400 gives 2.25. The larger of the two
      // ratios decides about the mark, and exactly 3 isn't marked yet. The key's ratio has a space
      // at the end of its column name, since one object can't hold "times" twice.
      const times = { opens: ratio(text.canType, prose.canType), key: ratio(text.key, prose.key) };
      rows.push({
        'in ms': name,
        opens: Math.round(text.canType),
        prose: Math.round(prose.canType),
        times: times.opens,
        'a key': Math.round(text.key),
        'in prose': Math.round(prose.key),
        'times ': times.key,
        'too slow': Math.max(times.opens, times.key) > MOST_TIMES ? '!' : '',
      });
    }
    console.table(rows);
  });
}

async function withPage(measure: (browser: Browser, addressOf: AddressOf) => Promise<void>): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'note-speed-'));
  const config = measuredBuild(fileURLToPath(new URL('.', import.meta.url)), folder);
  await build(config);
  // Port 0 lets the system choose a free one, so the address has to be read from the running
  // server below.
  const server = await preview({ ...config, preview: { port: 0 } });
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  try {
    const page = server.resolvedUrls?.local[0];
    // The names hold commas and spaces, which URLSearchParams encodes and the page decodes again:
    // "20,000 characters" travels as 20%2C000+characters.
    await measure(browser, (editor, document) => `${page}?${new URLSearchParams({ editor, document })}`);
  } finally {
    // Runs after a failed measurement too. The folder goes last, because the server hands out
    // files from it until it is closed.
    await browser.close();
    await server.close();
    rmSync(folder, { recursive: true });
  }
}

async function compareWithFramework(measure: Measure): Promise<void> {
  const rows = [];
  for (const [document, figure] of BESIDE_FRAMEWORK) {
    // The awaits stand in one array but still run one after the other, so the two editors don't
    // compete for the processor.
    const [ours, framework] = [await measure('ours', document), await measure('framework', document)];
    rows.push(besideFramework(document, figure, ours[figure], framework[figure]));
  }
  console.table(rows);
}

async function compareWholeEdits(measure: (editor: EditorName) => Promise<WholeEdits>): Promise<void> {
  const [ours, framework] = [await mediansOf(() => measure('ours')), await mediansOf(() => measure('framework'))];
  // The rows follow the order in which measureWholeEdits returns its figures, which mediansIn
  // keeps.
  const figures = Object.keys(ours) as (keyof WholeEdits)[];
  console.table(figures.map((figure) => besideFramework(LONGEST, figure, ours[figure], framework[figure])));
}

/**
 * The framework's time is divided by ours, so above 1 this editor is quicker: 300 ms beside 120
 * gives 2.5.
 */
function besideFramework(document: DocumentName, figure: keyof typeof FIGURES, ours: number, framework: number) {
  return {
    'in ms': `${document}: ${FIGURES[figure]}`,
    'this editor': Math.round(ours),
    "the framework's": Math.round(framework),
    times: ratio(framework, ours),
  };
}

async function measureOnPhone(browser: Browser, measure: Measure): Promise<void> {
  // The pace is slowed as much as the notes it is compared with; otherwise the paces would measure
  // the slowing too.
  const pace = (await measure('framework', PACE, PHONE)).firstText;
  const unit = `in ms, slowed ${PHONE} times`;
  const rows = [];
  await buildEditorPage();
  for (const [characters, atFirst] of PHONE_PAGE) {
    const openings = await openPhonePage(browser, { characters, slowed: PHONE, openings: OPENINGS });
    const name = `the phone's page, ${characters.toLocaleString('en')} characters`;
    // All openings come back from one call here, so their medians are taken directly and not
    // through mediansOf.
    rows.push(...sinceFirst(unit, name, atFirst, mediansIn(openings), pace));
  }
  for (const [document, atFirst] of ON_PHONE) {
    rows.push(...sinceFirst(unit, document, atFirst, await measure('ours', document, PHONE), pace));
  }
  console.table(rows);
}

/** A row for each figure that was measured at first. */
function sinceFirst<Figure extends keyof typeof FIGURES>(
  unit: string,
  name: string,
  atFirst: Partial<Record<Figure, number>>,
  figures: Readonly<Record<Figure, number>>,
  pace: number,
) {
  // The recorded figures decide which rows there are; others that were measured are left out. With
  // a pace of 1,000 ms, 0.97 paces at first and 776 ms now, the row shows 970 at first, 1.25 times
  // and 0.78 paces now. Above 1 it has become quicker.
  return (Object.entries(atFirst) as [Figure, number][]).map(([figure, paces]) => ({
    [unit]: `${name}: ${FIGURES[figure]}`,
    now: Math.round(figures[figure]),
    'at first': Math.round(paces * pace),
    times: ratio(paces * pace, figures[figure]),
    'now in paces': ratio(figures[figure], pace),
  }));
}

/**
 * Rounds to two decimals. A zero divisor isn't caught: 5 by 0 gives Infinity, and 0 by 0 gives
 * NaN.
 */
function ratio(value: number, by: number): number {
  return Math.round((value / by) * 100) / 100;
}

async function mediansOf<Name extends string>(
  measure: () => Promise<Readonly<Record<Name, number>>>,
): Promise<Record<Name, number>> {
  const all = [await measure()];
  // Waits for one opening before it starts the next, since openings side by side would slow each
  // other.
  while (all.length < OPENINGS) all.push(await measure());
  return mediansIn(all);
}

/**
 * Takes the median of each figure by itself, so the result may match no single opening: first
 * texts of 300, 100 and 200 with keys of 9, 12 and 7 give 200 and 9. The names come from the first
 * opening, and an empty list gives an empty object.
 */
function mediansIn<Name extends string>(all: readonly Readonly<Record<Name, number>>[]): Record<Name, number> {
  const names = Object.keys(all[0] ?? {}) as Name[];
  const medians = names.map((name) => [name, median(all.map((figures) => figures[name]))]);
  return Object.fromEntries(medians) as Record<Name, number>;
}

async function measureOpening(
  browser: Browser,
  address: string,
  { slowed = 1, pauses: count = PAUSES }: { readonly slowed?: number; readonly pauses?: number },
): Promise<Figures> {
  // A page opened from the browser itself has a context of its own, so no opening finds the cache
  // of an earlier one.
  const page = await browser.newPage({ viewport: { width: 412, height: 800 } });
  // Zero switches the time limit off; a long note on a slowed processor may need more than the
  // usual one.
  page.setDefaultTimeout(0);
  const devTools = await page.context().newCDPSession(page);
  // Has to come before the address is opened, so that loading and the first text are slowed as
  // well.
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowed });
  await page.goto(address);
  await page.evaluate(() => window.ready);
  await page.waitForTimeout(1_000);
  for (let pause = 0; pause < count; pause += 1) {
    for (let key = 0; key < KEYS; key += 1) {
      await page.keyboard.press('x');
      // Waits until the frame of this very key is noted, so keys don't pile up. For the third key
      // after the first pause, 1 * 4 + 2 = 6, so a seventh entry must be there.
      await page.waitForFunction((count) => window.measured.keys.length > count, pause * KEYS + key);
    }
    // What the parser can't take is only read, and nothing is written then.
    const isEditable = await page.evaluate(() => document.querySelector('[contenteditable=true]') !== null);
    // The timer has to have handed over the changed text before the next keys, which would
    // otherwise put the pause off.
    if (isEditable) await page.waitForFunction((count) => window.measured.pauses.length > count, pause);
    await page.waitForTimeout(500);
  }
  const { firstText, canType, keys, pauses, longestTask } = await page.evaluate(() => window.measured);
  await page.close();
  return { firstText, canType, key: median(keys), pause: median(pauses), longestTask };
}

/**
 * Sorts a copy, so the caller's list keeps its order. Of an even number it takes the upper middle:
 * 5, 6, 7 and 9 give 7. An empty list gives 0.
 */
function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
