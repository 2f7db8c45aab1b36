/**
 * The icon font holds thousands of icons in 4 MB. What is built gets one with only the icons that the pages name; while
 * pages are developed, they have them all.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { ICONS } from '@quenvarlis/design-tokens';
import { Blob, Buffer, Face, Font, shape } from 'harfbuzzjs';
import subsetFont from 'subset-font';
import type { Plugin } from 'vite';

const PACKAGE = 'material-symbols';
const WHOLE_FONT = `${PACKAGE}/material-symbols-outlined.woff2`;

export function iconFont(): Plugin {
  let folder = '';
  return {
    name: 'icon-font',
    apply: 'build',
    async config() {
      // Within the package, whose licence holds for the smaller font, too.
      folder = await mkdtemp(resolve('node_modules', PACKAGE, 'icons-'));
      const file = join(folder, 'icons.woff2');
      await writeFile(file, await fontOfIcons(ICONS, await readFile(join('node_modules', WHOLE_FONT))));
      return { resolve: { alias: { [WHOLE_FONT]: file } } };
    },
    closeBundle: () => rm(folder, { recursive: true }),
  };
}

/** Keeps the weights that the kit draws, at the one size that it draws them for. */
export async function fontOfIcons(icons: readonly string[], font: Uint8Array): Promise<Uint8Array> {
  const glyphs = String.fromCodePoint(...(await codePointsOf(icons, font)));
  return subsetFont(font, icons.join('') + glyphs, {
    targetFormat: 'woff2',
    variationAxes: { wght: { min: 400, max: 600 }, FILL: 0, GRAD: 0, opsz: 20 },
    // The letters of the names would otherwise bring every icon that is written with them.
    noLayoutClosure: true,
  });
}

/** An icon is drawn where its name is written; its glyph also has a code point of its own. */
export async function codePointsOf(icons: readonly string[], font: Uint8Array): Promise<number[]> {
  const readable = await subsetFont(font, undefined, {
    keepAllGlyphs: true,
    targetFormat: 'sfnt',
    dropTables: ['gvar'],
  });
  const face = new Face(new Blob(readable));
  const letters = new Font(face);
  const codePoints = new Map([...face.collectUnicodes()].map((code) => [letters.nominalGlyph(code), code]));
  return icons.map((icon) => {
    const text = new Buffer();
    text.addText(icon);
    text.guessSegmentProperties();
    shape(letters, text);
    const [glyph, ...more] = text.getGlyphInfos();
    const codePoint = codePoints.get(glyph?.codepoint);
    if (codePoint === undefined || more.length > 0) throw new Error(`The icon font has no icon "${icon}".`);
    return codePoint;
  });
}
