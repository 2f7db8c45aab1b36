/** The colours of tags: a palette colour by its id, or any other as "#" and six hex digits. */
import { clamp } from '@/domain/numbers';

/** Hue in degrees, saturation and lightness in percent. */
export type Hsl = readonly [hue: number, saturation: number, lightness: number];

export const TAG_COLOR_PALETTE: ReadonlyMap<string, Hsl> = new Map([
  ['indigo', [245, 75, 60]],
  ['violet', [270, 70, 62]],
  ['sky', [205, 80, 55]],
  ['teal', [175, 65, 45]],
  ['emerald', [150, 60, 48]],
  ['lime', [90, 60, 50]],
  ['amber', [40, 90, 55]],
  ['orange', [22, 85, 56]],
  ['rose', [348, 80, 62]],
  ['pink', [325, 75, 64]],
  ['slate', [220, 15, 55]],
]);

export const DEFAULT_TAG_COLOR = 'indigo';

type Colors = readonly string[];

/** The next colour of the palette, as long as there is a free one. */
export function pickTagColor(used: Colors): string {
  return [...TAG_COLOR_PALETTE.keys()].find((id) => !used.includes(id)) ?? farthestTagColor(used);
}

/** The palette colour that is told best from those in use, by its hue. */
export function farthestTagColor(used: Colors): string {
  const hues = used.flatMap((color) => tagColorHsl(color)?.[0] ?? []);
  let farthest = { id: DEFAULT_TAG_COLOR, distance: -1 };
  if (hues.length === 0) return farthest.id;
  for (const [id, [hue]] of TAG_COLOR_PALETTE) {
    const distance = Math.min(...hues.map((other) => hueDistance(hue, other)));
    if (distance > farthest.distance) farthest = { id, distance };
  }
  return farthest.id;
}

function hueDistance(a: number, b: number): number {
  const distance = Math.abs(a - b) % 360;
  return Math.min(distance, 360 - distance);
}

/** Null for what is no colour. */
export function tagColorHsl(color: string): Hsl | null {
  return TAG_COLOR_PALETTE.get(color) ?? hexToHsl(color);
}

// For a language model that picks a colour

export function tagColorPrompt(used: Colors): string {
  const inUse = used.map(tagColorHex).join(', ');
  return [
    'You assign tag colors for a notes/CRM app.',
    'Return ONE new color as a 6-digit hex (e.g. #4f46e5) that is visually DISTINCT',
    'from every color already in use. Prefer a vivid, saturated mid-tone that reads',
    'well as a small chip. Maximize hue distance from the used set.',
    `Colors already in use: ${inUse || '(none yet)'}.`,
    'Respond with ONLY the hex code, nothing else.',
  ].join('\n');
}

/** Grey for what is no colour. */
function tagColorHex(color: string): string {
  const digits = hexDigits(color);
  return digits ? `#${digits.toLowerCase()}` : hslToHex(tagColorHsl(color) ?? [0, 0, 50]);
}

/** The first hex colour in the answer; null when there is none. */
export function parseTagColorReply(reply: string): string | null {
  const digits = /#?([\da-f]{6})\b/i.exec(reply)?.[1];
  return digits ? `#${digits.toLowerCase()}` : null;
}

// Hex

export function hslToHex([hue, saturation, lightness]: Hsl): string {
  const [s, l] = [clamp(saturation, 0, 100) / 100, clamp(lightness, 0, 100) / 100];
  const channel = (offset: number) => {
    const k = (offset + (((hue % 360) + 360) % 360) / 30) % 12;
    const value = l - s * Math.min(l, 1 - l) * clamp(Math.min(k - 3, 9 - k), -1, 1);
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0');
  };
  return `#${channel(0)}${channel(8)}${channel(4)}`;
}

/** Null for anything but six hex digits, with or without a "#". */
export function hexToHsl(text: string): Hsl | null {
  const digits = hexDigits(text);
  if (digits === undefined) return null;
  const [r = 0, g = 0, b = 0] = [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16) / 255);
  const [max, min] = [Math.max(r, g, b), Math.min(r, g, b)];
  const [lightness, spread] = [(max + min) / 2, max - min];
  if (spread === 0) return [0, 0, Math.round(lightness * 100)];
  const saturation = spread / (1 - Math.abs(2 * lightness - 1));
  const sixth = max === r ? (g - b) / spread : max === g ? (b - r) / spread + 2 : (r - g) / spread + 4;
  return [(Math.round(sixth * 60) + 360) % 360, Math.round(saturation * 100), Math.round(lightness * 100)];
}

function hexDigits(text: string): string | undefined {
  return /^#?([\da-f]{6})$/i.exec(text.trim())?.[1];
}
