/**
 * Makes the style sheet of all skins, `skins.css`. Styles read its short names (`--bg`, `--fg`, `--accent` and so on) and
 * never those of a skin. Most are mixed in the browser from the page's ground and text, so whoever gives the root other
 * values for these, as the phone app does, changes everything. `npx vitest run skin-sheet -u` writes the sheet anew.
 */
import { SKIN_DESIGNS, SKIN_IDS, type SkinId, type SkinMode } from './skins';

/** Shades between the page's ground and its text: how many per cent of the text's colour are in them. */
const SHADES = {
  light: { surface: 4, sunken: 7, line: 14, 'line-strong': 56, 'fg-faint': 69, 'fg-muted': 82 },
  // What lies above a dark page is lighter than the page, and what one points at lighter still.
  dark: { surface: 4, raised: 7, sunken: 12, line: 18, 'line-strong': 56, 'fg-faint': 66, 'fg-muted': 80 },
};
const HIGH_CONTRAST_SHADES = { line: 50, 'line-strong': 85, 'fg-faint': 88, 'fg-muted': 94 };

/** The same in every skin. `danger` is a ground for white text. */
const MODES = {
  light: {
    'color-scheme': 'light',
    '--raised': 'color-mix(in srgb, white 75%, var(--bg))',
    ...mixedShades(SHADES.light),
    '--danger': '#b3261e',
    '--status-ok': '#0d6534',
    '--status-err': '#a6231b',
    '--status-warn': '#7d4a00',
    '--status-run': '#1a56a8',
    '--status-idle': '#565a62',
    '--shadow': 'rgb(20 24 35 / 12%)',
    '--veil': 'rgb(20 24 35 / 38%)',
  },
  dark: {
    'color-scheme': 'dark',
    ...mixedShades(SHADES.dark),
    '--danger': '#b93a32',
    '--status-ok': '#7fd69b',
    '--status-err': '#ffa198',
    '--status-warn': '#f0c06c',
    '--status-run': '#9cc3ff',
    '--status-idle': '#b4b8c0',
    '--shadow': 'rgb(0 0 0 / 45%)',
    '--veil': 'rgb(0 0 0 / 62%)',
  },
};

export function skinSheet(): string {
  const original = {
    light: { ...MODES.light, ...skinColors('original', 'light') },
    dark: { ...MODES.dark, ...skinColors('original', 'dark') },
  };
  const rules = [
    '/* Made by src/skin-sheet.ts. */',
    rule(':root', {
      '--bg': 'var(--skin-base)',
      '--fg': 'var(--skin-text)',
      '--accent': 'var(--skin-primary)',
      '--ai': 'var(--skin-accent-2)',
      ...skinLook('original'),
      ...original.light,
    }),
    rule(':root.dark', original.dark),
    // Until somebody chooses a mode, it is the system's.
    within('(prefers-color-scheme: dark)', rule(":root:not(.light, .dark, [data-dark='false'])", original.dark)),
    ...SKIN_IDS.slice(1).flatMap((id) => [
      rule(`:root[data-skin='${id}']`, { ...skinLook(id), ...skinColors(id, 'light') }),
      rule(`:root.dark[data-skin='${id}']`, skinColors(id, 'dark')),
    ]),
    rule(":root[data-contrast='high']", mixedShades(HIGH_CONTRAST_SHADES)),
    within('(prefers-contrast: more)', rule(":root[data-contrast='system']", mixedShades(HIGH_CONTRAST_SHADES))),
  ];
  return `${rules.join('\n\n')}\n`;
}

type Declarations = Readonly<Record<string, string>>;

function skinLook(id: SkinId): Declarations {
  const { fonts, corner, line } = SKIN_DESIGNS[id];
  const [text, headings = text] = fonts;
  return {
    '--font-family-ui': `'${text} Variable', system-ui, sans-serif`,
    '--font-family-heading': `'${headings} Variable', system-ui, sans-serif`,
    '--corner': `${corner}px`,
    ...(line && mixedShades({ line })),
  };
}

/** The mixed ones are for the host, which takes plain colours alone. */
function skinColors(id: SkinId, mode: SkinMode): Declarations {
  const { base, text, primary, accent2 } = SKIN_DESIGNS[id][mode];
  return {
    '--skin-base': base,
    '--skin-surface': mixColors(text, base, SHADES[mode].surface),
    '--skin-text': text,
    '--skin-text-secondary': mixColors(text, base, SHADES[mode]['fg-muted']),
    '--skin-primary': primary,
    '--skin-accent-2': accent2,
  };
}

function mixedShades(shades: Readonly<Record<string, number>>): Declarations {
  const mixes = Object.entries(shades).map(([name, share]) => [
    `--${name}`,
    `color-mix(in srgb, var(--fg) ${share}%, var(--bg))`,
  ]);
  return Object.fromEntries(mixes);
}

/** Mixes two colors "#rrggbb", with so many per cent of the first. */
function mixColors(first: string, second: string, share: number): string {
  const channels = [1, 3, 5].map((start) => {
    const [one = 0, other = 0] = [first, second].map((color) => Number.parseInt(color.slice(start, start + 2), 16));
    const mixed = Math.round((one * share + other * (100 - share)) / 100);
    return mixed.toString(16).padStart(2, '0');
  });
  return `#${channels.join('')}`;
}

function rule(selector: string, declarations: Declarations): string {
  const lines = Object.entries(declarations).map(([property, value]) => `  ${property}: ${value};`);
  return [`${selector} {`, ...lines, '}'].join('\n');
}

function within(query: string, inner: string): string {
  return `@media ${query} {\n${inner.replace(/^/gm, '  ')}\n}`;
}
