/** What a person can choose about the look of the app and of the voice widget. Each rule takes any stored value. */
import { SKIN_IDS, type SkinId } from '@quenvarlis/design-tokens';
import { clamp, roundToTwentieth } from '@/domain/numbers';
import { oneOf } from '@/domain/unknown-value';

export type Theme = 'light' | 'dark' | 'system';
export type AppearanceContrast = 'standard' | 'high' | 'system';
export type AppearanceMotion = 'full' | 'reduce' | 'off' | 'system';
export type AppearanceTransparency = 'default' | 'none';

export interface AppearancePreferences {
  readonly theme: Theme;
  readonly skinId: SkinId;
  readonly contrast: AppearanceContrast;
  readonly motion: AppearanceMotion;
  readonly transparency: AppearanceTransparency;
}

export function normalizeTheme(value: unknown): Theme {
  return oneOf(['light', 'dark', 'system'], value, 'light');
}

export function normalizeSkinId(value: unknown): SkinId {
  return oneOf(SKIN_IDS, value, 'original');
}

export function normalizeAppearanceContrast(
  value: unknown,
  fallback: AppearanceContrast = 'standard',
): AppearanceContrast {
  return oneOf(['standard', 'high', 'system'], value, fallback);
}

export function normalizeAppearanceMotion(value: unknown, fallback: AppearanceMotion = 'full'): AppearanceMotion {
  return oneOf(['full', 'reduce', 'off', 'system'], value, fallback);
}

export function normalizeAppearanceTransparency(value: unknown): AppearanceTransparency {
  return value === 'none' || value === 'reduce' ? 'none' : 'default';
}

/** The plain widget, and two animated ones. */
export const WIDGET_VARIANT_IDS = ['default', 'pulso', 'gato'] as const;
export type WidgetVariant = (typeof WIDGET_VARIANT_IDS)[number];

export function normalizeWidgetVariant(value: unknown): WidgetVariant {
  return oneOf(WIDGET_VARIANT_IDS, value, 'default');
}

const WIDGET_SIZE_MIN = 0.65;
const WIDGET_SIZE_MAX = 1.5;

export function normalizeWidgetSize(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 1;
  return clamp(roundToTwentieth(value), WIDGET_SIZE_MIN, WIDGET_SIZE_MAX);
}
