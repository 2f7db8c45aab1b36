/**
 * The skins that a person can choose, in the order of the settings. A skin's id is stored and never changes. Of each
 * mode a skin names four colours; `skin-sheet.ts` makes the rest from them.
 */

export const SKIN_IDS = [
  'original',
  'canopy',
  'rose-atelier',
  'midnight-navy',
  'signal-orange',
  'code-deck',
  'manga-margin',
] as const;

export type SkinId = (typeof SKIN_IDS)[number];
export type SkinMode = 'light' | 'dark';

export interface Palette {
  readonly base: string;
  readonly text: string;
  readonly primary: string;
  /** Marks what the assistant does. */
  readonly accent2: string;
}

interface SkinDesign extends Readonly<Record<SkinMode, Palette>> {
  readonly name: string;
  /** Text key of the line that describes the skin. */
  readonly descriptionKey: string;
  /** Families of `fonts.css`: of the running text, and of headings where they have their own. */
  readonly fonts: readonly [text: FontName, headings?: FontName];
  readonly fontLabel: string;
  /** Radius of a button's corners in pixels; everything else is rounded in proportion. */
  readonly corner: number;
  /** For lines drawn in ink: how many per cent of the text's colour are in them. */
  readonly line?: number;
}

type FontName = 'Geist' | 'Inter' | 'Geist Mono';

export const SKIN_DESIGNS: Readonly<Record<SkinId, SkinDesign>> = {
  original: {
    name: 'Original',
    descriptionKey: 'settings.skin.originalDesc',
    fonts: ['Geist'],
    fontLabel: 'Geist',
    corner: 8,
    light: { base: '#f9f9fa', text: '#1a1c1d', primary: '#3525cd', accent2: '#8a2bb8' },
    dark: { base: '#0a0a0b', text: '#ededf0', primary: '#aba6ff', accent2: '#dda8f5' },
  },
  canopy: {
    name: 'Canopy',
    descriptionKey: 'settings.skin.canopyDesc',
    fonts: ['Inter'],
    fontLabel: 'Inter',
    corner: 10,
    light: { base: '#f6f8f2', text: '#1a241c', primary: '#1f6a41', accent2: '#7d5a0c' },
    dark: { base: '#0e1410', text: '#e3ebe1', primary: '#8bd1a0', accent2: '#e0c27c' },
  },
  'rose-atelier': {
    name: 'Rose Atelier',
    descriptionKey: 'settings.skin.roseDesc',
    fonts: ['Inter', 'Geist'],
    fontLabel: 'Geist + Inter',
    corner: 12,
    light: { base: '#fcf7f6', text: '#2c1e22', primary: '#a52853', accent2: '#74489b' },
    dark: { base: '#181114', text: '#f3e7e9', primary: '#f5a5bc', accent2: '#d4b3ee' },
  },
  'midnight-navy': {
    name: 'Midnight Navy',
    descriptionKey: 'settings.skin.navyDesc',
    fonts: ['Geist'],
    fontLabel: 'Geist',
    corner: 8,
    light: { base: '#f4f6fa', text: '#14203a', primary: '#1f4fa6', accent2: '#0b6674' },
    dark: { base: '#0b1220', text: '#e0e7f4', primary: '#92b8ff', accent2: '#7dd3dd' },
  },
  'signal-orange': {
    name: 'Signal Orange',
    descriptionKey: 'settings.skin.signalDesc',
    fonts: ['Inter'],
    fontLabel: 'Inter',
    corner: 5,
    light: { base: '#faf8f5', text: '#201b16', primary: '#a03f00', accent2: '#1a5c88' },
    dark: { base: '#131110', text: '#f0ebe6', primary: '#ff9f60', accent2: '#90c7ec' },
  },
  'code-deck': {
    name: 'Code Deck',
    descriptionKey: 'settings.skin.codeDesc',
    fonts: ['Geist Mono'],
    fontLabel: 'Geist Mono',
    corner: 3,
    light: { base: '#f6f8f7', text: '#1a2321', primary: '#0a6859', accent2: '#743db0' },
    dark: { base: '#0b100f', text: '#d8e4df', primary: '#62deb6', accent2: '#cba9ff' },
  },
  'manga-margin': {
    name: 'Manga Margin',
    descriptionKey: 'settings.skin.mangaDesc',
    fonts: ['Geist', 'Inter'],
    fontLabel: 'Inter + Geist',
    corner: 2,
    line: 50,
    light: { base: '#fdfdfb', text: '#121212', primary: '#bd1531', accent2: '#1c6496' },
    dark: { base: '#111111', text: '#f5f5f1', primary: '#ff949b', accent2: '#90cef1' },
  },
};

/** What the settings show of a skin. */
export interface Skin extends Pick<SkinDesign, 'name' | 'descriptionKey' | 'fontLabel'> {
  readonly id: SkinId;
  readonly preview: Readonly<Record<'light' | 'dark' | 'accent' | 'accent2' | 'text', string>>;
}

export const SKINS: readonly Skin[] = SKIN_IDS.map((id) => {
  const { name, descriptionKey, fontLabel, light, dark } = SKIN_DESIGNS[id];
  const preview = {
    light: light.base,
    dark: dark.base,
    accent: light.primary,
    accent2: light.accent2,
    text: light.text,
  };
  return { id, name, descriptionKey, fontLabel, preview };
});
