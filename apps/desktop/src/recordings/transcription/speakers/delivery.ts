/** Tells the server how many of a meeting's words found their speaker in the note: once for each of its jobs. */
import { ApiError } from '@quenvarlis/api-client';
import { fieldsOf } from '@/domain/unknown-value';
import { createAccountBoundCaptureApis } from '@/foundation/cloud/api/api';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { transientRetry } from '@/foundation/failures/transient-retry';
import { isKeyOfNow, speakerSeparationState } from './separation-state';

export interface PlacedWords {
  readonly placed: number;
  readonly total: number;
}

/** The jobs of which the server has heard, or hears now. */
const acknowledged = new Set<string>();

const TIMEOUT_MS = 60_000;
/** The server takes no count for this job, now or later. */
const FINAL = [403, 404, 409];

/** `quiet` is for a count that nobody waits for: a failure goes to the log. */
export async function reportSpeakersDelivery(
  key: string,
  jobId: string,
  words: PlacedWords,
  quiet: boolean,
): Promise<void> {
  const owner = currentApiTokenOwner();
  if (!owner || !isKeyOfNow(key) || words.total === 0) return;
  const delivery = `${key} ${jobId}`;
  acknowledged.add(delivery);
  const { transcribe } = createAccountBoundCaptureApis(owner);
  try {
    const report = () => transcribe.reportSpeakersDelivery(jobId, words, { timeoutMs: TIMEOUT_MS });
    const { status } = fieldsOf(await transientRetry(report));
    if (status === 'processing') acknowledged.delete(delivery);
  } catch (failure) {
    const isFinal = quiet && failure instanceof ApiError && FINAL.includes(failure.status);
    if (!isFinal) acknowledged.delete(delivery);
    if (isKeyOfNow(key)) (quiet ? logErrorOnly : reportError)('meeting.separateSpeakers', failure);
  }
}

/** For a section on screen in which some words still have no speaker: an earlier count may never have come through. */
export async function reReportSpeakersDelivery(key: string, jobId: string, count: () => PlacedWords): Promise<void> {
  const isIdle = speakerSeparationState(key).stage === '';
  if (isIdle && !acknowledged.has(`${key} ${jobId}`)) await reportSpeakersDelivery(key, jobId, count(), true);
}
