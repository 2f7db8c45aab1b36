/**
 * The desktop host draws the window's buttons over the page's top right corner. It gets the colour that the person sees
 * there, an open modal's veil included.
 */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { isOverlayRenderer } from '@/foundation/host/overlay-renderer';
import { type CssColor, parseCssColor, resolveCssColor } from './css-color';

const TITLE_BAR_SYNC_DELAY_MS = 320;

/** For changes that are animated: sends the colours once the animation has run. */
export function scheduleTitleBarColorSync(): void {
  setTimeout(syncTitleBarColors, TITLE_BAR_SYNC_DELAY_MS);
}

export function syncTitleBarColors(): void {
  const bridge = getDesktopBridge();
  if (!bridge?.updateTitleBar || isOverlayRenderer()) return;
  const send = async () => bridge.updateTitleBar?.(titleBarColors());
  // The title bar keeps its colours then; there is nothing to tell the person.
  send().catch(() => undefined);
}

const FALLBACK_COLORS = {
  dark: { base: '#0a0a0b', surface: '#121214', symbol: '#a1a1aa' },
  light: { base: '#f9f9fa', surface: '#f3f3f4', symbol: '#464555' },
} as const;

function titleBarColors(): { color: string; symbolColor: string; backgroundColor: string } {
  const root = document.documentElement;
  const fallback = FALLBACK_COLORS[root.classList.contains('dark') ? 'dark' : 'light'];
  const skin = getComputedStyle(root);
  const skinColor = (name: string): string => skin.getPropertyValue(name).trim();

  const base = skinColor('--skin-base') || fallback.base;
  return {
    color: titleBarCornerColor(base) ?? (skinColor('--skin-surface') || fallback.surface),
    symbolColor: skinColor('--skin-text-secondary') || fallback.symbol,
    backgroundColor: base,
  };
}

/** All that is painted at the corner, from the page's base colour up, blended into one opaque colour. */
function titleBarCornerColor(base: string): string | null {
  const elements = document.elementsFromPoint(Math.max(window.innerWidth - 24, 0), 10);
  const isVeil = (element: Element): boolean => element.closest('[data-modal-backdrop]') !== null;
  const surface = elements.find((element) => !isVeil(element) && backgroundOf(element));
  const baseColor = parseCssColor(resolveCssColor(base) ?? '');
  if (!surface || !baseColor) return null;

  const painted = [...withAncestors(surface), ...elements.filter(isVeil).toReversed()];
  const seen = painted.map(backgroundOf).reduce<CssColor>(blend, baseColor);
  return `#${seen.slice(0, 3).map(hexChannel).join('')}`;
}

function withAncestors(element: Element): Element[] {
  return element.parentElement ? [...withAncestors(element.parentElement), element] : [element];
}

function backgroundOf(element: Element): CssColor | null {
  const color = parseCssColor(getComputedStyle(element).backgroundColor);
  return color && color[3] > 0 ? color : null;
}

function blend(below: CssColor, above: CssColor | null): CssColor {
  if (!above) return below;
  const [red, green, blue, alpha] = above;
  const mix = (top: number, bottom: number): number => Math.round(top * alpha + bottom * (1 - alpha));
  return [mix(red, below[0]), mix(green, below[1]), mix(blue, below[2]), 1];
}

function hexChannel(value: number): string {
  return Math.round(value).toString(16).padStart(2, '0');
}
