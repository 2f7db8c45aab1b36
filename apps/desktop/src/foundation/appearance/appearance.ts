/**
 * Writes the appearance onto the document's root: the classes "light" and "dark" and the data attributes that the style
 * sheets read. The preferences applied last are remembered, so that the system's colour scheme can be followed without
 * asking the settings.
 */
import { onReducedMotionChange, updateMotionLevelAttribute } from './motion-level';
import {
  type AppearancePreferences,
  type Theme,
  normalizeAppearanceContrast,
  normalizeAppearanceMotion,
  normalizeAppearanceTransparency,
  normalizeSkinId,
  normalizeTheme,
} from './preferences';
import { syncTitleBarColors } from './title-bar';

let applied: AppearancePreferences = {
  theme: 'light',
  skinId: 'original',
  contrast: 'system',
  motion: 'system',
  transparency: 'default',
};

export function applyAppearance(preferences: Readonly<Record<keyof AppearancePreferences, unknown>>): void {
  applied = {
    theme: normalizeTheme(preferences.theme),
    skinId: normalizeSkinId(preferences.skinId),
    contrast: normalizeAppearanceContrast(preferences.contrast),
    motion: normalizeAppearanceMotion(preferences.motion),
    transparency: normalizeAppearanceTransparency(preferences.transparency),
  };
  const { classList, dataset } = document.documentElement;
  classList.remove('light', 'dark');
  classList.add(resolveThemeMode(applied.theme));
  dataset['skin'] = applied.skinId;
  dataset['contrast'] = applied.contrast;
  dataset['motion'] = applied.motion;
  dataset['transparency'] = applied.transparency;
  updateMotionLevelAttribute();
  syncTitleBarColors();
}

export function applyTheme(theme: Theme): void {
  applyAppearance({ ...applied, theme });
}

const darkScheme = globalThis.matchMedia?.('(prefers-color-scheme: dark)');
const applySystemTheme = (): void => applyTheme('system');

/** Keeps the page with the system's colour scheme for as long as the theme is "system". */
export function followSystemTheme(theme: Theme): void {
  darkScheme?.removeEventListener('change', applySystemTheme);
  if (theme === 'system') darkScheme?.addEventListener('change', applySystemTheme);
}

function resolveThemeMode(theme: Theme): 'light' | 'dark' {
  if (theme !== 'system') return theme;
  return darkScheme?.matches ? 'dark' : 'light';
}

/** The page has a look before the settings are read, and the host draws the title bar from the first moment. */
function startWithPage(): void {
  updateMotionLevelAttribute();
  onReducedMotionChange(updateMotionLevelAttribute);
  syncTitleBarColors();
  requestAnimationFrame(syncTitleBarColors);
  window.addEventListener('load', syncTitleBarColors);
}

if (typeof window !== 'undefined') startWithPage();
