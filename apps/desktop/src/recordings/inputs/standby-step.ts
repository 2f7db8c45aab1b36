/**
 * A second recorder of the computer's sound stands by while a meeting runs. Where it hears what the first one misses, as when the call
 * moved to a headset, it takes over:
 *
 *   none <── it ended, and three times is enough until the devices change
 *     │ beside each recorder, and again when that one has been at zero for a while
 *   standing by
 *     │ it hears clearly more, eight looks in a row, or four while the first one is at zero
 *   took over
 *
 * Where it listens to all devices and is at zero, too, there is nothing to hear, and nothing is lost.
 */
import type { StandbyMode } from '@/recordings/audio/meeting/standby-sound';
import { AUDIBLE } from './loudness';

export interface Standby {
  /** As of the last look. */
  readonly stream?: MediaStream | null;
  readonly lastOpenAt?: number;
  readonly devicesChangedAt?: number;
  /** The recorder beside which one was opened already. */
  readonly besideOf?: MediaStream;
  /** The start of the silence for which one was opened. */
  readonly openedFor?: number;
  readonly hearsAllDevices: boolean;
  /** The start of a silence that it shares, though it hears all devices. */
  readonly coveredSince?: number;
  readonly wasHeard: boolean;
  /** It gave nothing while the first one did. */
  readonly misses: number;
  readonly proofs: number;
  readonly proofsAtZero: number;
  readonly ends: number;
}

export const NO_STANDBY: Standby = {
  hearsAllDevices: false,
  wasHeard: false,
  misses: 0,
  proofs: 0,
  proofsAtZero: 0,
  ends: 0,
};

/** What one look at the levels finds. */
interface StandbyLook {
  readonly now: number;
  readonly system: MediaStream;
  readonly systemLevel: number;
  readonly zerosSince: number | undefined;
  readonly stream: MediaStream | null;
  /** Null when it has ended or can't be read. */
  readonly level: number | null;
  readonly hasEnded: boolean;
  readonly isOpening: boolean;
}

type StandbyTask = 'drop' | 'adopt' | { readonly open: StandbyMode };

interface StandbyStep {
  readonly standby: Standby;
  readonly task?: StandbyTask;
}

const CLEARLY_LOUDER = 4;
const PROOFS = 8;
const PROOFS_AT_ZERO = 4;
const MISSES = 8;
export const STANDBY_ENDS = 3;

export function standbyStep(earlier: Standby, look: StandbyLook): StandbyStep {
  const { now, system, systemLevel, zerosSince, stream, hasEnded, isOpening } = look;
  const seen = { ...earlier, stream, openedFor: systemLevel > 0 ? undefined : earlier.openedFor };
  if (hasEnded) {
    const { openedFor: _, besideOf: __, coveredSince: ___, ...rest } = seen;
    return { standby: { ...rest, ends: seen.ends + 1 }, task: 'drop' };
  }
  const standby = listen(seen, earlier.stream === stream, look);
  if (standby.proofs >= PROOFS || standby.proofsAtZero >= PROOFS_AT_ZERO) {
    return { standby: { ...standby, proofs: 0, proofsAtZero: 0 }, task: 'adopt' };
  }
  if (isOpening || standby.ends >= STANDBY_ENDS) return { standby };
  const mode = zerosSince === undefined ? undefined : modeForSilence(standby, zerosSince, now);
  if (mode) return { standby: { ...standby, openedFor: zerosSince, lastOpenAt: now }, task: { open: mode } };
  if (stream || standby.besideOf === system) return { standby };
  return { standby: { ...standby, besideOf: system, lastOpenAt: now }, task: { open: 'beside' } };
}

function listen(standby: Standby, isKnown: boolean, { level, systemLevel }: StandbyLook): Standby {
  if (level === null) return { ...standby, proofs: 0, proofsAtZero: 0 };
  const isProof = level >= AUDIBLE && level >= CLEARLY_LOUDER * systemLevel;
  const isMiss = standby.hearsAllDevices && isKnown && level === 0 && systemLevel >= AUDIBLE;
  return {
    ...standby,
    wasHeard: standby.wasHeard || (standby.hearsAllDevices && level > 0),
    misses: standby.misses + (isMiss ? 1 : 0),
    proofs: isProof ? standby.proofs + 1 : 0,
    proofsAtZero: isProof && systemLevel === 0 ? standby.proofsAtZero + 1 : 0,
  };
}

const AFTER_ZEROS_MS = 10_000;
const AFTER_DEVICES_MS = 2000;
const RECENT_DEVICES_MS = 30_000;
const REOPEN_MS = 10_000;

/** How to open one for a silence, once it is time to. */
function modeForSilence(standby: Standby, zerosSince: number, now: number): StandbyMode | undefined {
  const { devicesChangedAt = -Infinity, lastOpenAt = -Infinity, openedFor, stream } = standby;
  const hasNewDevices = now - devicesChangedAt < RECENT_DEVICES_MS;
  const opensAt = hasNewDevices
    ? Math.max(zerosSince, devicesChangedAt) + AFTER_DEVICES_MS
    : zerosSince + AFTER_ZEROS_MS;
  const wasJustOpened = stream || now - lastOpenAt < REOPEN_MS;
  const isDone = openedFor === zerosSince && wasJustOpened && !(hasNewDevices && devicesChangedAt > lastOpenAt);
  if (now < opensAt || isDone) return undefined;
  return hasNewDevices ? 'devices' : 'silent';
}

/**
 * Whether a second recorder of all devices is silent, too, so that nothing is lost. One that never gave a sound proves
 * nothing.
 */
export function isSilenceCovered({ coveredSince, stream, wasHeard, misses }: Standby, since: number): boolean {
  const isReliable = wasHeard || misses < MISSES;
  return coveredSince === since && (!stream || isReliable);
}
