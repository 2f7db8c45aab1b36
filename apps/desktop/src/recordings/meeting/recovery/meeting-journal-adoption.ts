/** Takes over the journals that a page or a computer left which died in the middle of a meeting. */
import { fieldsOf, listOf, numberFrom, trimmedText } from '@/domain/unknown-value';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { parseMissingGaps } from '@/text/transcript/meeting-audio';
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
  const { liveTake: take, savedAt, missingGaps = [] } = snapshot;
  if (!take) return {};
  const { sessionId, startedAt } = take;
  const stoppedAt = Math.max(savedAt, await lastSoundAt(sessionId));
  const fileEndMs = Math.round(stoppedAt - startedAt);
  const gapEnds = missingGaps.flatMap((gap) => (gap.sessionId === sessionId ? gap.fileEndMs : []));
  const fileStartMs = Math.round(Math.max(0, textEndInFile(snapshot, take), ...gapEnds));
  if (fileEndMs - fileStartMs < SHORTEST_TAIL_MS) return { stoppedAt };
  const timelineStartMs = textEndMs(snapshot);
  const gap = {
    sessionId,
    fileStartMs,
    fileEndMs,
    startedAt: startedAt + fileStartMs,
    ...(timelineStartMs !== undefined && { timelineStartMs }),
  };
  return { stoppedAt, missingGaps: [...missingGaps, ...(parseMissingGaps([gap]) ?? [])] };
}

/** The time in the file up to which it has become text; without times, up to where it was when the last text came. */
function textEndInFile(snapshot: MeetingRecoverySnapshot, take: NonNullable<MeetingSnapshot['liveTake']>): number {
  const { segments, interims } = snapshot;
  const end = textEndMs(snapshot);
  if (take.timelineStartMs !== undefined && end !== undefined) return end - take.timelineStartMs;
  const heardAt = [...segments.map((segment) => segment.created_at), ...interims.map(({ createdAt }) => createdAt)];
  return latest(heardAt.map((time) => Date.parse(time ?? '') || 0)) - take.startedAt;
}

/** The end of the last text, on the meeting's timeline. */
function textEndMs({ segments, interims }: MeetingSnapshot): number | undefined {
  const ends = [...segments.map(({ end_ms: end }) => end), ...interims.map(({ endMs }) => endMs)].filter(
    (end) => end != null,
  );
  return ends.length > 0 ? latest(ends) : undefined;
}

const latest = (times: readonly number[]) => times.reduce((one, other) => Math.max(one, other), 0);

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
