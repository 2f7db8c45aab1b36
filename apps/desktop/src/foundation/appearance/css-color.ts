/** Reads colours as computed styles give them. */
import { clamp } from '@/domain/numbers';

/** Red, green and blue from 0 to 255, and an opacity from 0 to 1. */
export type CssColor = readonly [red: number, green: number, blue: number, alpha: number];

/** Computed styles write rgb(…), rgba(…) or color(srgb …). */
export function parseCssColor(text: string): CssColor | null {
  const [, form = '', inside = ''] = /^(rgba?\(|color\(\s*srgb\s)([^()]*)\)$/i.exec(text.trim()) ?? [];
  const [red, green, blue, alpha, ...more] = inside.trim().split(/[\s,/]+/);
  const scale = /^color/i.test(form) ? 255 : 1;
  const [r, g, b] = [red, green, blue].map((channel) => Number.parseFloat(channel ?? '') * scale);
  if (r === undefined || g === undefined || b === undefined || more.length > 0) return null;
  return Number.isFinite(r + g + b) ? [r, g, b, parseAlpha(alpha)] : null;
}

function parseAlpha(text = ''): number {
  const number = Number.parseFloat(text);
  if (Number.isNaN(number)) return 1;
  return clamp(text.endsWith('%') ? number / 100 : number, 0, 1);
}

/** Any CSS colour in its computed form, or null when the text is none. */
export function resolveCssColor(text: string): string | null {
  const probe = document.createElement('span');
  probe.style.color = text;
  if (!probe.style.color) return null;
  (document.body ?? document.documentElement).append(probe);
  const { color } = getComputedStyle(probe);
  probe.remove();
  return color;
}
