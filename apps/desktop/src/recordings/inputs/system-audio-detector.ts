/**
 * Whether the sound of the computer, and with it the other people of a meeting, is recorded. Each function gives the next state. A
 * computer that plays nothing gives exact zeros, so much is told by whether the person speaks meanwhile.
 */
import { AUDIBLE, SPEAKS, hasLasted } from './loudness';

export interface SystemHearing {
  readonly startedAt: number;
  readonly zerosSince?: number;
  /** On this stream. */
  readonly wasHeard: boolean;
  /** In this meeting. */
  readonly wasEverHeard: boolean;
  readonly hasPersonSpoken: boolean;
  /** Since when nothing was loud enough to be heard. */
  readonly quietSince: number;
  /** How long the person spoke since. */
  readonly speechMs: number;
  readonly lastAt?: number;
  /** The person was told that the others may be missing, and closed it. It holds until they are heard. */
  readonly isDismissed: boolean;
}

const SILENT_MS = 30_000;
const SILENT_WITH_SPEECH_MS = 12_000;
const OTHERS_QUIET_MS = 180_000;
const OTHERS_SPEECH_MS = 45_000;
const LOST_MS = 180_000;
/** A page in the background is asked seldom, and what was said between isn't known. */
const LONGEST_STEP_MS = 1000;

/** For each new stream. What is known of the one before is handed on. */
export function beginSystemHearing(
  now: number,
  { wasEverHeard = false, isDismissed = false }: Partial<SystemHearing> = {},
): SystemHearing {
  return {
    startedAt: now,
    zerosSince: now,
    wasHeard: false,
    wasEverHeard,
    hasPersonSpoken: false,
    quietSince: now,
    speechMs: 0,
    isDismissed,
  };
}

export function hearSystem(system: SystemHearing, now: number, level: number, micLevel: number): SystemHearing {
  const isSpeaking = micLevel >= SPEAKS;
  const step = Math.min(now - (system.lastAt ?? now), LONGEST_STEP_MS);
  const heard = level > 0;
  return {
    ...system,
    ...(level >= AUDIBLE
      ? { quietSince: now, speechMs: 0, isDismissed: false }
      : { speechMs: system.speechMs + (isSpeaking ? step : 0) }),
    lastAt: now,
    zerosSince: heard ? undefined : (system.zerosSince ?? now),
    wasHeard: system.wasHeard || heard,
    wasEverHeard: system.wasEverHeard || heard,
    hasPersonSpoken: system.hasPersonSpoken || isSpeaking,
  };
}

/** Somebody’s words came from the computer. */
export function hearSystemText(system: SystemHearing, now: number): SystemHearing {
  return { ...system, wasHeard: true, wasEverHeard: true, quietSince: now, speechMs: 0, isDismissed: false };
}

/** Whether the computer has given no sound since the start, for too long. */
export function isSystemSilent({ wasHeard, hasPersonSpoken, startedAt }: SystemHearing, now: number): boolean {
  return !wasHeard && hasLasted(startedAt, hasPersonSpoken ? SILENT_WITH_SPEECH_MS : SILENT_MS, now);
}

export function areOthersUnheard({ quietSince, speechMs, isDismissed }: SystemHearing, now: number): boolean {
  return !isDismissed && speechMs >= OTHERS_SPEECH_MS && hasLasted(quietSince, OTHERS_QUIET_MS, now);
}

/** Since when the computer's sound is gone, after it was there; undefined if it isn't. */
export function systemLostSince(system: SystemHearing, now: number): number | undefined {
  const { zerosSince, wasEverHeard, isDismissed } = system;
  return wasEverHeard && !isDismissed && hasLasted(zerosSince, LOST_MS, now) ? zerosSince : undefined;
}

/** Notes that the person has dismissed the warning that the others can't be heard. */
export function dismissOthers(system: SystemHearing): SystemHearing {
  return { ...system, isDismissed: true };
}
