/** The colours that a note's text and its highlights can have. The picker offers them, and quick styles use no others. */
type ColorName = 'gray' | 'red' | 'orange' | 'yellow' | 'green' | 'teal' | 'blue' | 'purple' | 'pink';

export interface NoteColor {
  readonly id: ColorName;
  /** Ends the key of its name. */
  readonly label: ColorName;
  readonly value: string;
}

export const NOTE_TEXT_COLORS = paletteOf({
  gray: '#868e96',
  red: '#e03e3e',
  orange: '#e8860c',
  yellow: '#dfa00b',
  green: '#2f9e44',
  teal: '#0ca678',
  blue: '#3b82f6',
  purple: '#7048e8',
  pink: '#e64980',
});

export const NOTE_HIGHLIGHT_COLORS = paletteOf({
  gray: 'rgba(120,119,116,0.28)',
  red: 'rgba(224,62,62,0.25)',
  orange: 'rgba(232,134,12,0.28)',
  yellow: 'rgba(223,160,11,0.32)',
  green: 'rgba(47,158,68,0.25)',
  teal: 'rgba(12,166,120,0.25)',
  blue: 'rgba(59,130,246,0.25)',
  purple: 'rgba(112,72,232,0.25)',
  pink: 'rgba(230,73,128,0.25)',
});

function paletteOf(colors: Readonly<Record<ColorName, string>>): readonly NoteColor[] {
  return (Object.keys(colors) as ColorName[]).map((id) => ({ id, label: id, value: colors[id] }));
}
