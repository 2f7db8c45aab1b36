/** At the end of a recording: makes the text that its streams didn't bring, from the sound on the disk. */
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { reportError } from '@/foundation/failures/report-error';
import { type FilledGaps, mergeGapSegments, transcribeLiveGaps } from '@/recordings/transcription/missing-text';
import { translateNow } from '@/recordings/translate';
import type { LiveSegment } from '@/text/transcript/turns';
import type { LiveRun } from './live-run';
import { spokenText } from './live-segments';
import type { LivePorts } from './live-state';
import { normalizeForCompare } from './live-text';

const MOST_MS = 180_000;

/** What can't be had now stays listed. */
export async function recoverLiveGaps({ gaps, recovery, accountOwner }: LiveRun, { get, set }: LivePorts) {
  const missing = gaps.takeAll();
  set({ untranscribedGaps: missing });
  // Nobody else's account may hear this.
  const isOurs = accountOwner === currentApiTokenOwner();
  if (missing.length === 0 || recovery.signal.aborted || !isOurs) return;
  set({ recoveringGaps: true });
  try {
    const found = await transcribeLiveGaps(missing, { signal: recovery.signal, deadline: Date.now() + MOST_MS });
    set({ segments: withFoundText(get().segments, found), untranscribedGaps: found.failed });
  } catch (failure) {
    reportError('live.gapRecovery', failure, { message: translateNow('liveOffline.gapFailed') });
  } finally {
    set({ recoveringGaps: false });
  }
}

/**
 * In the order in which it was said. The sound of a gap is heard with a little to spare on both sides, so the words at its edges may
 * have been written down by the stream, too.
 */
export function withFoundText(segments: readonly LiveSegment[], found: FilledGaps): LiveSegment[] {
  const all = inOrder(mergeGapSegments(segments, found));
  const isFound = (segment: LiveSegment) => found.segments.includes(segment);
  return all.flatMap((segment, index) => {
    if (!isFound(segment)) return segment;
    // A gap is looked at as a whole, with its first segment.
    const before = all[index - 1];
    if (before && isFound(before)) return [];
    const rest = all.slice(index);
    const end = rest.findIndex((other) => !isFound(other));
    const gap = end < 0 ? rest : rest.slice(0, end);
    return withoutEdges(gap, all.slice(Math.max(0, index - NEAR), index), end < 0 ? [] : rest.slice(end, end + NEAR));
  });
}

/** Segments on each side of a gap that may hold the same words. */
const NEAR = 8;

function withoutEdges(
  gap: readonly LiveSegment[],
  before: readonly LiveSegment[],
  after: readonly LiveSegment[],
): LiveSegment[] {
  const words = wordsOf(gap);
  const head = Math.max(0, ...sidesOf(before).map((side) => overlap(side, words)));
  const tail = Math.max(0, ...sidesOf(after).map((side) => overlap(words, side)));
  let at = 0;
  return gap.flatMap((segment) => {
    const own = segment.text.split(/\s+/);
    const text = own.filter((_, index) => at + index >= head && at + index < words.length - tail).join(' ');
    at += own.length;
    return text ? { ...segment, text, source_text: text } : [];
  });
}

/** The words of each channel by itself. */
function sidesOf(segments: readonly LiveSegment[]): string[][] {
  return [0, 1, undefined].map((channel) => wordsOf(segments.filter((one) => (one.channel ?? undefined) === channel)));
}

function wordsOf(segments: readonly LiveSegment[]): string[] {
  return segments.flatMap((segment) => spokenText(segment).trim().split(/\s+/).map(normalizeForCompare));
}

/** With how many words the one ends as the other begins. */
function overlap(one: readonly string[], other: readonly string[]): number {
  let length = Math.min(one.length, other.length);
  const isSame = () => one.slice(-length).every((word, index) => word === other[index]);
  while (length > 0 && !isSame()) length -= 1;
  return length;
}

/** Streams that know no times leave the moment in which a text came. */
function inOrder(segments: readonly LiveSegment[]): LiveSegment[] {
  const isTimed = segments.every(({ start_ms: start }) => start != null);
  const timeOf = ({ start_ms: start, created_at: created }: LiveSegment) =>
    isTimed ? (start ?? 0) : Date.parse(created ?? '') || 0;
  return segments.toSorted((one, other) => timeOf(one) - timeOf(other));
}
