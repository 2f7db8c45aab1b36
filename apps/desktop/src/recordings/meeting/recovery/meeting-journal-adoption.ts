/** Takes over the journals that a page or a computer left which died in the middle of a meeting. */
import { fieldsOf, listOf, numberFrom, trimmedText } from '@/domain/unknown-value';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { parseMissingGaps } from '@/text/transcript/meeting-audio';
import type { LiveSegment } from '@/text/transcript/turns';
import { journaledByThisPage, readMeetingJournals } from './meeting-journal';
import { takeJournaledMeetings } from './recovery-list';
import type { MeetingRecoverySnapshot, MeetingSnapshot } from './snapshot';

/** Those of meetings that still run are left alone. Each journal stays until its meeting is in its note. */
export async function adoptMeetingJournals(owner: string | null, isRunning: (id: string) => boolean): Promise<void> {
  try {
    const journals = await readMeetingJournals(owner, isRunning);
    const snapshots = await Promise.all(
      journals.map(async ({ id, snapshot }) => {
        const hasBrokenOff = snapshot.stoppedAt === undefined && !journaledByThisPage(id);
        return { ...snapshot, recordingId: id, ...(hasBrokenOff && (await deadCaptureFields(snapshot))) };
      }),
    );
    takeJournaledMeetings(snapshots, owner);
  } catch (failure) {
    reportError('meeting.journalAdopt', failure);
  }
}

/** Shorter ones hold no sentence. */
const SHORTEST_TAIL_MS = 2000;

/** When a recording ended that nobody has ended, and which of its sound has no text. */
export async function deadCaptureFields(
  snapshot: MeetingRecoverySnapshot,
): Promise<Pick<MeetingSnapshot, 'stoppedAt' | 'missingGaps'>> {
  const { liveTake: take, savedAt, segments, missingGaps = [], interimText } = snapshot;
  if (!take) return {};
  const { sessionId, startedAt } = take;
  const stoppedAt = Math.max(savedAt, await lastSoundAt(sessionId));
  if (stoppedAt <= startedAt) return { stoppedAt };

  const gapEnds = missingGaps.flatMap((gap) => (gap.sessionId === sessionId ? startedAt + gap.fileEndMs : []));
  // What isn't said to its end was heard until the journal's last line.
  const heardAt = [...segments.map(createdAt), ...(interimText.trim() ? [savedAt] : [])];
  const coveredAt = Math.min(stoppedAt, Math.max(startedAt, ...heardAt.filter((at) => at >= startedAt), ...gapEnds));
  const gap = {
    sessionId,
    fileStartMs: Math.round(coveredAt - startedAt),
    fileEndMs: Math.round(stoppedAt - startedAt),
    startedAt: coveredAt,
    ...timelineEnd(segments),
  };
  if (gap.fileEndMs - gap.fileStartMs < SHORTEST_TAIL_MS) return { stoppedAt };
  return { stoppedAt, missingGaps: [...missingGaps, ...(parseMissingGaps([gap]) ?? [])] };
}

const createdAt = ({ created_at: created }: LiveSegment) => Date.parse(created ?? '') || 0;

function timelineEnd(segments: readonly LiveSegment[]): { readonly timelineStartMs?: number } {
  const ends = segments.flatMap(({ end_ms: end }) => end ?? []);
  return ends.length > 0 ? { timelineStartMs: ends.reduce((latest, end) => Math.max(latest, end)) } : {};
}

/** When the host last wrote into the file; 0 where it can't tell. */
async function lastSoundAt(sessionId: string): Promise<number> {
  try {
    const files = listOf(await getDesktopBridge()?.listRecoveryRecordings?.()).map(fieldsOf);
    const file = files.find(({ kind, name }) => kind === 'live' && trimmedText(name).includes(sessionId));
    return numberFrom(file?.['mtimeMs']) ?? 0;
  } catch (failure) {
    logErrorOnly('meeting.takeEnd', failure);
    return 0;
  }
}
