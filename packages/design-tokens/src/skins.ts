/** The skins that a person can choose, in the order of the settings. A skin's id is stored and never changes. */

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

export interface Skin {
  readonly id: SkinId;
  readonly name: string;
  /** Text key of the line that describes the skin. */
  readonly descriptionKey: string;
  readonly fontLabel: string;
}

export const SKINS: readonly Skin[] = [
  { id: 'original', name: 'Original', descriptionKey: 'settings.skin.originalDesc', fontLabel: 'Geist' },
  { id: 'canopy', name: 'Canopy', descriptionKey: 'settings.skin.canopyDesc', fontLabel: 'Inter' },
  { id: 'rose-atelier', name: 'Rose Atelier', descriptionKey: 'settings.skin.roseDesc', fontLabel: 'Geist + Inter' },
  { id: 'midnight-navy', name: 'Midnight Navy', descriptionKey: 'settings.skin.navyDesc', fontLabel: 'Geist' },
  { id: 'signal-orange', name: 'Signal Orange', descriptionKey: 'settings.skin.signalDesc', fontLabel: 'Inter' },
  { id: 'code-deck', name: 'Code Deck', descriptionKey: 'settings.skin.codeDesc', fontLabel: 'Geist Mono' },
  { id: 'manga-margin', name: 'Manga Margin', descriptionKey: 'settings.skin.mangaDesc', fontLabel: 'Inter + Geist' },
];
