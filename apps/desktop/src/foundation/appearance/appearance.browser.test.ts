import { cdp } from 'vitest/browser';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { applyAppearance, applyTheme, followSystemTheme } from './appearance';
import { parseCssColor, resolveCssColor } from './css-color';
import { resolveMotionLevel } from './motion-level';
import { normalizeAppearanceTransparency, normalizeWidgetSize } from './preferences';

const root = document.documentElement;
const plain = { theme: 'light', skinId: 'original', contrast: 'standard', motion: 'full', transparency: 'default' };
let sent: unknown[] = [];

beforeEach(() => {
  sent = [];
  window.quenvarlis = { updateTitleBar: (colors) => sent.push(colors) };
});

afterEach(async () => {
  delete window.quenvarlis;
  document.body.replaceChildren();
  await emulate({});
});

async function emulate(media: Record<string, string>): Promise<void> {
  const features = ['prefers-color-scheme', 'prefers-reduced-motion'].map((name) => ({
    name,
    value: media[name] ?? '',
  }));
  await cdp().send('Emulation.setEmulatedMedia', { features });
}

test('the root carries the appearance, odd values included', () => {
  applyAppearance({ theme: 'dark', skinId: 'canopy', contrast: 'high', motion: 'reduce', transparency: 'reduce' });
  expect(root.className).toBe('dark');
  expect(root.dataset).toMatchObject({
    skin: 'canopy',
    contrast: 'high',
    motion: 'reduce',
    motionLevel: 'reduce',
    transparency: 'none',
  });
  applyAppearance({ theme: 'blue', skinId: 'toString', contrast: null, motion: 'some', transparency: 1 });
  expect(root.className).toBe('light');
  expect(root.dataset).toMatchObject({ skin: 'original', contrast: 'standard', motion: 'full', motionLevel: 'full' });
});

test('the theme "system" follows the system until another is chosen', async () => {
  await emulate({ 'prefers-color-scheme': 'light' });
  applyAppearance({ ...plain, theme: 'system', skinId: 'canopy' });
  followSystemTheme('system');
  await emulate({ 'prefers-color-scheme': 'dark' });
  await expect.poll(() => root.className).toBe('dark');
  expect(root.dataset['skin']).toBe('canopy');

  applyTheme('dark');
  followSystemTheme('dark');
  const changed = new Promise((resolve) =>
    matchMedia('(prefers-color-scheme: dark)').addEventListener('change', resolve, { once: true }),
  );
  await emulate({ 'prefers-color-scheme': 'light' });
  await changed;
  expect(root.className).toBe('dark');
});

test('motion follows the system where the person left it to the system', async () => {
  applyAppearance({ ...plain, motion: 'system' });
  await emulate({ 'prefers-reduced-motion': 'reduce' });
  await expect.poll(() => root.dataset['motionLevel']).toBe('reduce');
  expect(resolveMotionLevel('full', true)).toBe('full');
  expect(resolveMotionLevel('full', true, true)).toBe('off');
});

test('the title bar gets the colour at the window’s corner, through a modal’s veil', () => {
  const layer = (background: string, inside = ''): string =>
    `<div style="position: fixed; inset: 0; background: ${background}">${inside}</div>`;

  document.body.innerHTML = layer('rgb(255, 255, 255)');
  applyAppearance(plain);
  expect(sent.at(-1)).toEqual({ color: '#ffffff', symbolColor: '#464555', backgroundColor: '#f9f9fa' });

  document.body.innerHTML += `<section data-modal-backdrop>${layer('rgb(0 0 0 / 50%)')}</section>`;
  applyAppearance(plain);
  expect(sent.at(-1)).toMatchObject({ color: '#808080' });

  // Over a half-transparent surface the page's base colour shows through.
  document.body.innerHTML = layer('transparent', layer('rgb(0 0 0 / 0.5)'));
  root.style.setProperty('--skin-base', 'hsl(0 100% 50%)');
  applyAppearance(plain);
  root.style.removeProperty('--skin-base');
  expect(sent.at(-1)).toMatchObject({ color: '#800000' });
});

test('a host that refuses the colours disturbs nobody', () => {
  window.quenvarlis = {
    updateTitleBar: () => {
      throw new Error('no window');
    },
  };
  expect(() => applyAppearance(plain)).not.toThrow();
});

test('colours are read in the forms of computed styles', () => {
  const colors = ['rgb(1, 2, 3)', 'rgba(1 2 3 / 50%)', 'color(srgb 1 0.5 0 / 2)', 'rgb(1 2 3 / none)', 'red', 'rgb()'];
  expect(colors.map(parseCssColor)).toEqual([
    [1, 2, 3, 1],
    [1, 2, 3, 0.5],
    [255, 127.5, 0, 1],
    [1, 2, 3, 1],
    null,
    null,
  ]);
  expect(['red', 'no colour', ''].map(resolveCssColor)).toEqual(['rgb(255, 0, 0)', null, null]);
});

test('the widget’s size moves in steps and the transparency keeps its older word', () => {
  expect([1.234, 2, 0.5, '1', NaN].map(normalizeWidgetSize)).toEqual([1.25, 1.5, 0.65, 1, 1]);
  expect(['none', 'reduce', 'off'].map(normalizeAppearanceTransparency)).toEqual(['none', 'none', 'default']);
});
