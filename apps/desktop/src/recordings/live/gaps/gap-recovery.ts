/** At the end of a recording: makes the text that its streams didn't bring, from the sound on the disk. */
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { reportError } from '@/foundation/failures/report-error';
import { type FilledGaps, mergeGapSegments, transcribeLiveGaps } from '@/recordings/transcription/missing-text';
import { translateNow } from '@/recordings/translate';
import type { LiveSegment } from '@/text/transcript/turns';
import { isBackupSaved } from '../backup/live-audio-backup';
import type { LiveRun } from '../live-run';
import { spokenText } from '../live-segments';
import type { LivePorts } from '../live-state';
import { normalizeForCompare } from '../live-text';

const MOST_MS = 180_000;

/** Transcribes the stretches that have no text yet. Those that fail stay listed. */
export async function recoverLiveGaps({ gaps, recovery, accountOwner }: LiveRun, { get, set }: LivePorts) {
  const missing = gaps.takeAll();
  set({ untranscribedGaps: missing });
  // Of sound that the disk hasn't taken yet, nothing would be heard.
  const ready = missing.filter(({ sessionId }) => isBackupSaved(sessionId));
  // Nobody else's account may hear this.
  const isOurs = accountOwner === currentApiTokenOwner();
  if (ready.length === 0 || recovery.signal.aborted || !isOurs) return;
  set({ recoveringGaps: true });
  try {
    const found = await transcribeLiveGaps(ready, { signal: recovery.signal, deadline: Date.now() + MOST_MS });
    const untranscribedGaps = missing.filter((gap) => !ready.includes(gap) || found.failed.includes(gap));
    set({ segments: withFoundText(get().segments, found), untranscribedGaps });
  } catch (failure) {
    reportError('live.gapRecovery', failure, { message: translateNow('liveOffline.gapFailed') });
  } finally {
    set({ recoveringGaps: false });
  }
}

/**
 * In the order in which it was said. The sound of a gap is heard with a little to spare on both sides, so a word at its edge may have
 * been written down by the stream, too.
 */
export function withFoundText(segments: readonly LiveSegment[], found: FilledGaps): LiveSegment[] {
  const kept = mergeGapSegments(segments, { ...found, segments: [] });
  const isTimed = [...kept, ...found.segments].every(({ start_ms: start }) => start != null);
  const written = new Map<string, number[]>();
  for (const { word, ms } of kept.flatMap((segment) => timedWords(segment, isTimed))) {
    written.set(word, [...(written.get(word) ?? []), ms]);
  }
  const isWritten = ({ word, ms }: TimedWord) =>
    written.get(word)?.some((other) => (isTimed ? Math.abs(other - ms) < SAME_MS : other > ms && other - ms < LATE_MS));
  const added = found.segments.flatMap((segment) => {
    const words = timedWords(segment, isTimed);
    const text = words.flatMap((word) => (isWritten(word) ? [] : word.text)).join(' ');
    return text ? { ...segment, text, source_text: text } : [];
  });
  return [...kept, ...added].toSorted((one, other) => timeOf(one, isTimed) - timeOf(other, isTimed));
}

interface TimedWord {
  readonly text: string;
  /** The same for two that mean the same. */
  readonly word: string;
  readonly ms: number;
}

/** So far two clocks may put the same word apart. */
const SAME_MS = 1000;
/** Streams that know no times leave the moment in which a text came, which was a while after it was said. */
const LATE_MS = 6000;

function timedWords(segment: LiveSegment, isTimed: boolean): TimedWord[] {
  const texts = spokenText(segment).trim().split(/\s+/);
  const from = timeOf(segment, isTimed);
  const length = isTimed ? Math.max(0, (segment.end_ms ?? from) - from) : 0;
  return texts.map((text, index) => {
    return { text, word: normalizeForCompare(text), ms: from + (length * index) / texts.length };
  });
}

function timeOf({ start_ms: start, created_at: created }: LiveSegment, isTimed: boolean): number {
  return isTimed ? (start ?? 0) : Date.parse(created ?? '') || 0;
}
