/** All that is needed to put the text of a meeting into its note, should the meeting end without having done so. */
import { fieldsOf, isRecord, numberFrom, trimmedText } from '@/domain/unknown-value';
import type { LiveState } from '@/recordings/live/live-state';
import type { MeetingTranslation } from '@/recordings/live/meeting-translation';
import type { MissingGap } from '@/text/transcript/meeting-audio';
import type { LiveSegment } from '@/text/transcript/turns';

/** What a meeting writes into: a note, a task or the card of a flow. */
export type MeetingTarget = 'document' | 'task' | 'lead';

interface SnapshotTake {
  readonly sessionId: string;
  readonly startedAt: number;
  /** Where the file begins on the meeting's timeline, as far as its text has times. */
  readonly timelineStartMs?: number;
}

/** A meeting as it is now. */
export interface MeetingSnapshot {
  readonly recordingId?: string;
  /** A note by default. */
  readonly targetType?: MeetingTarget;
  readonly targetDocumentId: string | null;
  readonly title: string | null;
  readonly startedAt: number | null;
  /** By the labels of the speakers: the names that the person gave them. */
  readonly renames: Readonly<Record<string, string>>;
  readonly source: 'system' | 'mic';
  readonly segments: readonly LiveSegment[];
  readonly interims: LiveState['interims'];
  readonly translation?: MeetingTranslation | null;
  /** The files of its sound. */
  readonly recoverySessions: readonly string[];
  /** The file that grew. */
  readonly liveTake?: SnapshotTake;
  readonly missingGaps?: readonly MissingGap[];
  /** When a recording that broke off last wrote any sound. */
  readonly stoppedAt?: number;
  /** The text is in the note, and only the record of it is missing. */
  readonly bodyPersisted?: true;
  /** The person doesn't want it, or nobody could put it back. */
  readonly cancelledAt?: number;
  /** It stays until the person deletes it. */
  readonly keptAt?: number;
  /** How often it couldn't be put back. */
  readonly rescueFailures?: number;
}

export interface MeetingRecoverySnapshot extends MeetingSnapshot {
  readonly version: 1;
  readonly savedAt: number;
}

/** The id by which snapshots of one meeting are known. */
export function meetingRecoveryIdentity(snapshot: MeetingSnapshot): string {
  const { recordingId, targetType = 'document', targetDocumentId, startedAt } = snapshot;
  return recordingId ?? JSON.stringify([targetType, targetDocumentId, startedAt]);
}

/** Whether there is any text in it, or sound that could become one: that of a line that never came stands in no gap before its end. */
export function isWorthKeeping({ segments, interims, missingGaps = [], liveTake }: MeetingSnapshot): boolean {
  return segments.length > 0 || interims.length > 0 || missingGaps.length > 0 || liveTake !== undefined;
}

/** Null for what was damaged, or written by another version. */
export function storedSnapshot(value: unknown): MeetingRecoverySnapshot | null {
  const isWhole =
    isRecord(value) && value['version'] === 1 && Array.isArray(value['segments']) && value['segments'].every(isRecord);
  if (!isWhole) return null;
  const { interimText, interimProvenance, ...snapshot } = value;
  const interims = interimOf(interimText, interimProvenance, value['savedAt']);
  return { ...EMPTY, interims, ...snapshot } as unknown as MeetingRecoverySnapshot;
}

/** An older version kept what both sides were saying as one text. */
function interimOf(said: unknown, place: unknown, savedAt: unknown): LiveState['interims'] {
  const text = trimmedText(said);
  const createdAt = new Date(numberFrom(savedAt) ?? 0).toISOString();
  return text ? [{ createdAt, ...fieldsOf(place), text }] : [];
}

const EMPTY = {
  targetDocumentId: null,
  title: null,
  startedAt: null,
  renames: {},
  source: 'mic',
  recoverySessions: [],
  savedAt: 0,
};
