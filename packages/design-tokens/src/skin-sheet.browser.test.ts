/*
 * Loads the finished `skins.css` into a real browser, since only there are its variables, colour
 * mixes and media queries resolved. One test measures the contrast of each listed pair in each
 * skin, mode and contrast setting; the other follows the page's ground while the system's
 * preference and the root's marks change. Both work on the same root element, so what one leaves
 * there the next one finds.
 */
import { contrastOf } from '@dev/testing/contrast';
import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { SKIN_IDS } from './skins';
import '../skins.css';

const GROUNDS = ['bg', 'surface', 'sunken', 'raised'];
/**
 * The order matters: `slice(5)` below takes the four statuses from `status-ok` on, so a new text
 * that is no status belongs before them, with that number raised.
 */
const TEXTS = ['fg', 'fg-muted', 'fg-faint', 'accent', 'ai', 'status-ok', 'status-err', 'status-warn', 'status-run'];

/** Every text that the pages write, with what stands below it. */
const PAIRS: readonly (readonly [text: string, ground: string, contrast: number])[] = [
  ...GROUNDS.flatMap((ground) => [...TEXTS, 'status-idle'].map((text) => [text, `var(--${ground})`, 4.5] as const)),
  // On a tint of its own colour.
  ...GROUNDS.flatMap((ground) => [
    ...['accent', 'ai'].map((text) => [text, tint(text, 10, ground), 4.5] as const),
    ...TEXTS.slice(5).map((text) => [text, tint(text, 15, ground), 4.5] as const),
  ]),
  ['bg', 'var(--accent)', 4.5],
  ['raised', 'var(--fg)', 4.5],
  ...GROUNDS.map((ground) => ['white', tint('danger', 90, ground), 4.5] as const),
  // No text, but the only sign that something is there to be checked.
  ...GROUNDS.map((ground) => ['line-strong', `var(--${ground})`, 3] as const),
];

test.each(SKIN_IDS.flatMap((skin) => ['light', 'dark'].map((mode) => [skin, mode])))(
  'every text can be read in %s, %s',
  (skin, mode) => {
    document.documentElement.dataset['skin'] = skin;
    document.documentElement.className = mode;
    for (const contrast of ['standard', 'high']) {
      // High contrast changes only the lines and the two weaker texts, so the other pairs measure
      // the same twice.
      document.documentElement.dataset['contrast'] = contrast;
      const unreadable = PAIRS.map(([text, ground, least]) => ({ text, ground, least, ratio: ratio(text, ground) }));
      expect(unreadable.filter(({ ratio, least }) => ratio < least)).toEqual([]);
    }
  },
);

test('the system decides between light and dark until somebody chooses', async () => {
  const root = document.documentElement;
  const prefer = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] });
  // Each skin and mode sets this as a plain colour, so it shows which rule won. It is read anew at
  // each call.
  const ground = () => getComputedStyle(root).getPropertyValue('--skin-base');
  // The tests above left a skin and a mode, either of which would decide instead of the system.
  delete root.dataset['skin'];
  root.className = '';

  await prefer('light');
  const light = ground();
  await prefer('dark');
  const dark = ground();
  expect(dark).not.toBe(light);
  root.className = 'light';
  expect(ground()).toBe(light);
  // The phone app says it in its own way.
  root.className = '';
  root.dataset['dark'] = 'false';
  expect(ground()).toBe(light);
  await prefer('light');
  root.className = 'dark';
  expect(ground()).toBe(dark);
  // An empty value ends the emulation.
  await prefer('');
});

function tint(color: string, share: number, ground: string): string {
  return `color-mix(in srgb, var(--${color}) ${share}%, var(--${ground}))`;
}

function ratio(text: string, ground: string): number {
  return contrastOf(text === 'white' ? text : `var(--${text})`, ground);
}
