/** Takes over the journals that a page or a computer left which died in the middle of a meeting. */
import { fieldsOf, listOf, numberFrom, trimmedText } from '@/domain/unknown-value';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { parseMissingGaps } from '@/text/transcript/meeting-audio';
import type { LiveSegment } from '@/text/transcript/turns';
import { closeMeetingJournal, journaledByThisPage, readMeetingJournals } from './meeting-journal';
import { storeMeetingRecovery } from './meeting-recovery';
import { isOnlyInJournal, leaveInJournal, readMeetingRecoveries } from './recovery-list';
import { isWorthKeeping, type MeetingRecoverySnapshot, type MeetingSnapshot } from './snapshot';

/** Those of meetings that still run are left alone. */
export async function adoptMeetingJournals(owner: string | null, isRunning: (id: string) => boolean): Promise<void> {
  try {
    const isNeeded = (id: string) => isRunning(id) || isOnlyInJournal(id, owner);
    for (const { id, snapshot } of await readMeetingJournals(owner, isNeeded)) {
      const stored = readMeetingRecoveries(owner).find(({ recordingId }) => recordingId === id);
      const isNews = !stored || stored.savedAt < snapshot.savedAt;
      if (!isNews || (await adopt(id, snapshot, owner))) await closeMeetingJournal(id, owner);
    }
  } catch (failure) {
    reportError('meeting.journalAdopt', failure);
  }
}

/** False when the journal is needed still. */
async function adopt(id: string, snapshot: MeetingRecoverySnapshot, owner: string | null): Promise<boolean> {
  const hasBrokenOff = snapshot.stoppedAt === undefined && !journaledByThisPage(id);
  const found = { ...snapshot, recordingId: id, ...(hasBrokenOff && (await deadCaptureFields(snapshot))) };
  try {
    return storeMeetingRecovery(found, owner);
  } catch (failure) {
    logErrorOnly('meeting.journalAdopt', failure);
    if (isWorthKeeping(found)) leaveInJournal(found, owner);
    return false;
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
