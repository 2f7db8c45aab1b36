/*
 * Tests the smaller icon font from two sides: that it stays small and still draws the listed
 * icons, and that the sources under `apps` name the font's class in one component alone.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ICONS } from '@quenvarlis/design-tokens';
import { expect, test } from 'vitest';
import { codePointsOf, fontOfIcons } from './icon-font';

test('the icons of the pages make a small font that still draws each of them', async () => {
  const whole = await readFile('node_modules/material-symbols/material-symbols-outlined.woff2');
  const font = await fontOfIcons(ICONS, whole);
  expect(font.byteLength).toBeLessThan(100_000);
  // `codePointsOf` rejects at the first icon that doesn't shape to a single glyph, so resolving at
  // all is the real check.
  await expect(codePointsOf(ICONS, font)).resolves.toHaveLength(ICONS.length);
  // Without a ligature the name stays a row of letters, more than one glyph, and is refused.
  await expect(fontOfIcons(['no_such_icon'], whole)).rejects.toThrow('"no_such_icon"');
});

test('no page writes an icon by itself, where its name could be missing in the font', () => {
  const sources = readdirSync('apps', { recursive: true, encoding: 'utf8' }).filter((file) =>
    /(?<!\.test)\.tsx?$/.test(file),
  );
  const writers = sources.filter((file) =>
    readFileSync(join('apps', file), 'utf8').includes('material-symbols-outlined'),
  );
  expect(writers).toEqual([join('desktop', 'src', 'ui', 'Icon.tsx')]);
});
