/**
 * Whether the microphone of a meeting gives anything. One that was heard once is never called dead again; where it alone records a
 * room, a long hush counts, too. Each function gives the next state.
 */
import { ANY_SOUND, hasLasted } from './loudness';

/** "virtual" with the computer's sound, "presencial" in a room. */
export type MeetingMode = 'virtual' | 'presencial';

/** The first check of a microphone. */
export type Preflight = 'pending' | 'ok' | 'silent';

export interface SilentStretch {
  readonly startAt: number;
  /** Null while it lasts. */
  readonly endAt: number | null;
}

export interface MicHearing {
  readonly mode: MeetingMode;
  readonly isMuted: boolean;
  readonly wasHeard: boolean;
  readonly preflight: Preflight;
  readonly zerosSince?: number;
  readonly quietSince?: number;
  /** When its latest text came. */
  readonly textAt?: number;
  /** When it took the place of another microphone. */
  readonly changedAt?: number;
  readonly stretches: readonly SilentStretch[];
}

const ZEROS_MS = 10_000;
const ROOM_QUIET_MS = 60_000;
const RECENT_TEXT_MS = 10_000;

export function beginMicHearing(mode: MeetingMode, now: number, isMuted = false): MicHearing {
  return {
    mode,
    isMuted,
    wasHeard: false,
    preflight: 'pending',
    zerosSince: now,
    quietSince: now,
    stretches: [],
  };
}

export function hearMic(mic: MicHearing, now: number, level: number): MicHearing {
  if (mic.isMuted) return mic;
  const hasText = mic.textAt !== undefined && now - mic.textAt < RECENT_TEXT_MS;
  const wasHeard = mic.wasHeard || level > 0 || hasText;
  const zerosSince = level > 0 || hasText ? undefined : (mic.zerosSince ?? now);
  const quietSince = level > ANY_SOUND || hasText ? undefined : (mic.quietSince ?? now);
  const isDead = !wasHeard && hasLasted(zerosSince, ZEROS_MS, now);
  const isRoomQuiet = mic.mode === 'presencial' && hasLasted(quietSince, ROOM_QUIET_MS, now);
  const silentSince = isDead ? zerosSince : isRoomQuiet ? quietSince : undefined;
  return {
    ...mic,
    wasHeard,
    preflight: wasHeard ? 'ok' : isDead ? 'silent' : mic.preflight,
    zerosSince,
    quietSince,
    stretches: silentSince === undefined ? ended(mic.stretches, now) : going(mic.stretches, silentSince),
  };
}

/** When the silence began that the person should know of. */
export function micSilentSince({ isMuted, stretches }: MicHearing): number | undefined {
  const last = stretches.at(-1);
  return !isMuted && last?.endAt === null ? last.startAt : undefined;
}

/** Whether the microphone gives sound now. In a room faint noise isn't enough. */
export function hasMicSound({ mode, isMuted, quietSince, zerosSince }: MicHearing): boolean {
  return !isMuted && (mode === 'presencial' ? quietSince : zerosSince) === undefined;
}

/** Text comes late, so what arrives just after a change may have been said into the microphone before. */
export function hearMicText(mic: MicHearing, now: number): MicHearing {
  const isOfEarlier = mic.changedAt !== undefined && now - mic.changedAt < RECENT_TEXT_MS;
  return isOfEarlier ? mic : { ...mic, textAt: now };
}

export function changeMic(mic: MicHearing, now: number): MicHearing {
  const stretches = ended(mic.stretches, now);
  return { ...beginMicHearing(mic.mode, now, mic.isMuted), changedAt: now, stretches };
}

/** For a microphone that was heard before a restart. */
export function trustMic(mic: MicHearing): MicHearing {
  return { ...mic, wasHeard: true, preflight: 'ok' };
}

export function muteMic(mic: MicHearing, isMuted: boolean, now: number): MicHearing {
  if (mic.isMuted === isMuted) return mic;
  return { ...mic, isMuted, zerosSince: now, quietSince: now, stretches: ended(mic.stretches, now) };
}

export function ended(stretches: readonly SilentStretch[], now: number): readonly SilentStretch[] {
  const last = stretches.at(-1);
  return last?.endAt === null ? [...stretches.slice(0, -1), { ...last, endAt: now }] : stretches;
}

function going(stretches: readonly SilentStretch[], startAt: number): readonly SilentStretch[] {
  return stretches.at(-1)?.endAt === null ? stretches : [...stretches, { startAt, endAt: null }];
}
