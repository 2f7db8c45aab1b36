/** Lets everything animated below it move as much as the person wants. Each root of the page wraps itself in one. */
import { MotionConfig, MotionGlobalConfig } from 'motion/react';
import { type ReactNode, useLayoutEffect, useSyncExternalStore } from 'react';
import {
  type MotionLevel,
  isRecoveryCompatibleMode,
  onReducedMotionChange,
  prefersReducedMotion,
  resolveMotionLevel,
} from '@/foundation/appearance/motion-level';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { MOTION_TRANSITIONS } from './presets';

export function MotionProvider({ children }: { readonly children?: ReactNode }) {
  const level = useMotionLevel();
  useLayoutEffect(() => {
    MotionGlobalConfig.skipAnimations = level === 'off';
  }, [level]);
  return (
    <MotionConfig
      reducedMotion={level === 'full' ? 'never' : 'always'}
      {...(level === 'off' && { transition: MOTION_TRANSITIONS.instant })}
    >
      {children}
    </MotionConfig>
  );
}

export function useMotionLevel(): MotionLevel {
  const preference = useSettingsStore((settings) => settings.appearanceMotion);
  const systemReduced = useSyncExternalStore(onReducedMotionChange, prefersReducedMotion);
  return resolveMotionLevel(preference, systemReduced, isRecoveryCompatibleMode());
}

/** For code outside components: the level at this moment. */
export function currentMotionMode(): MotionLevel {
  const { appearanceMotion } = useSettingsStore.getState();
  return resolveMotionLevel(appearanceMotion, prefersReducedMotion(), isRecoveryCompatibleMode());
}
