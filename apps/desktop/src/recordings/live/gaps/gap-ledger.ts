/**
 * Which stretches of a recording have no text, and where their sound lies on the disk. Streams tell when text is missing; at the end it
 * is made from the sound.
 */
import type { GapToFill } from '@/recordings/transcription/missing-text';
import type { LiveBackupTake } from '../backup/live-audio-backup';
import type { AudioGapEnd, AudioGapStart } from '../stream/audio-gaps';

export interface GapLedger {
  /**
   * `take` is the file that grows now; without one nobody could ever make the text. `heardAt` is when the latest sound was heard, on
   * the monotonic clock.
   */
  readonly open: (gap: AudioGapStart, take: LiveBackupTake | null, heardAt?: number) => void;
  readonly close: (gap: AudioGapEnd, take: LiveBackupTake | null) => void;
  /** The text of the gap comes in the place of this segment. It is the gap that is open, or else the last one. */
  readonly supersede: (segmentId: string) => void;
  /** Those that are closed. */
  readonly snapshot: () => readonly GapToFill[];
  /** The same, which are forgotten here. */
  readonly takeAll: () => readonly GapToFill[];
}

/** People say no word in less. */
const SHORTEST_MS = 300;
/** The clocks of sound, text and files don't agree to the last moment, and a word over the edge would be in neither text. */
const SPARE_MS = 250;

interface OpenGap {
  /** On the monotonic clock, as that of the takes. */
  readonly from: number;
  readonly audioMs: number;
  readonly timelineMs: number | undefined;
  readonly startedAt: number;
  /** The files that have a part of it. */
  readonly takes: LiveBackupTake[];
  readonly supersedes: string[];
}

export function createGapLedger(): GapLedger {
  let gaps: GapToFill[] = [];
  let opened: OpenGap | undefined;
  /** Of the last gap, for segments that come a moment later. */
  let lastSupersedes: string[] | undefined;
  const noteTake = (gap: OpenGap, take: LiveBackupTake | null) => {
    if (take && !gap.takes.some(({ sessionId }) => sessionId === take.sessionId)) gap.takes.push(take);
  };
  return {
    open({ audioMs, timelineMs, wallMs }, take, heardAt = performance.now()) {
      if (opened) return;
      lastSupersedes = undefined;
      // Sound that was counted for hours has drifted away from the clock by which the files go.
      const from = heardAt - (Date.now() - wallMs);
      const startedAt = Date.now() - (performance.now() - from);
      opened = { from, audioMs, timelineMs, startedAt, takes: [], supersedes: [] };
      noteTake(opened, take);
    },
    close({ audioMs }, take) {
      if (!opened) return;
      const gap = opened;
      opened = undefined;
      // The disk may have been full in between, and the recording has begun another file.
      noteTake(gap, take);
      const pieces = piecesOf(gap, gap.from + audioMs - gap.audioMs);
      if (pieces.length > 0) lastSupersedes = gap.supersedes;
      gaps = [...gaps, ...pieces];
    },
    supersede: (segmentId) => void (opened?.supersedes ?? lastSupersedes)?.push(segmentId),
    snapshot: () => gaps.map((gap) => ({ ...gap, supersedes: [...gap.supersedes] })),
    takeAll() {
      const all = gaps;
      gaps = [];
      lastSupersedes = undefined;
      return all;
    },
  };
}

/** The parts of a gap, one for each file that holds its sound. */
function piecesOf({ from, timelineMs, startedAt, takes, supersedes }: OpenGap, to: number): GapToFill[] {
  return takes.flatMap(({ sessionId, startedAt: fileBegin }, index) => {
    if (Math.round(Math.min(to, takes[index + 1]?.startedAt ?? to) - Math.max(from, fileBegin)) < SHORTEST_MS)
      return [];
    const begin = Math.max(from - SPARE_MS, fileBegin);
    const end = Math.min(to + SPARE_MS, takes[index + 1]?.startedAt ?? Infinity);
    const passed = begin - from;
    return {
      sessionId,
      fileStartMs: Math.round(begin - fileBegin),
      fileEndMs: Math.round(end - fileBegin),
      ...(timelineMs !== undefined && { timelineStartMs: Math.max(0, Math.round(timelineMs + passed)) }),
      startedAt: Math.round(startedAt + passed),
      supersedes,
    };
  });
}
