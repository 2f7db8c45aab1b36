/** At the end of a recording: makes the text that its streams didn't bring, from the sound on the disk. */
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { reportError } from '@/foundation/failures/report-error';
import { mergeGapSegments, transcribeLiveGaps } from '@/recordings/transcription/missing-text';
import { translateNow } from '@/recordings/translate';
import type { LiveSegment } from '@/text/transcript/turns';
import type { LiveRun } from './live-run';
import type { LivePorts } from './live-state';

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
    set({ segments: inOrder(mergeGapSegments(get().segments, found)), untranscribedGaps: found.failed });
  } catch (failure) {
    reportError('live.gapRecovery', failure, { message: translateNow('liveOffline.gapFailed') });
  } finally {
    set({ recoveringGaps: false });
  }
}

/** As it was said. Streams that know no times leave the moment in which the text came. */
function inOrder(segments: readonly LiveSegment[]): LiveSegment[] {
  const isTimed = segments.every(({ start_ms: start }) => start != null);
  const timeOf = ({ start_ms: start, created_at: created }: LiveSegment) =>
    isTimed ? (start ?? 0) : Date.parse(created ?? '') || 0;
  return segments.toSorted((one, other) => timeOf(one) - timeOf(other));
}
