/**
 * How much may move on the page. The person's preference decides, "system" asks the operating system, and the host's
 * compatible mode, which people start when something is broken, stops all motion.
 */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { type AppearanceMotion, normalizeAppearanceMotion } from './preferences';

export type MotionLevel = 'off' | 'reduce' | 'full';

export function resolveMotionLevel(
  preference: AppearanceMotion,
  systemReduced: boolean,
  compatible = false,
): MotionLevel {
  if (compatible) return 'off';
  if (preference !== 'system') return preference;
  return systemReduced ? 'reduce' : 'full';
}

/** The level for the preference that the document carries. */
export function currentMotionLevel(): MotionLevel {
  const preference = normalizeAppearanceMotion(document.documentElement.dataset['motion'] ?? 'system');
  return resolveMotionLevel(preference, prefersReducedMotion(), isRecoveryCompatibleMode());
}

export function updateMotionLevelAttribute(): void {
  document.documentElement.dataset['motionLevel'] = currentMotionLevel();
}

const REDUCED_MOTION = '(prefers-reduced-motion: reduce)';

export function prefersReducedMotion(): boolean {
  return globalThis.matchMedia?.(REDUCED_MOTION).matches ?? false;
}

/** Gives the function that ends the subscription. */
export function onReducedMotionChange(listener: () => void): () => void {
  const query = globalThis.matchMedia?.(REDUCED_MOTION);
  query?.addEventListener('change', listener);
  return () => query?.removeEventListener('change', listener);
}

export function isRecoveryCompatibleMode(): boolean {
  return getDesktopBridge()?.recovery?.compatibleMode === true;
}
