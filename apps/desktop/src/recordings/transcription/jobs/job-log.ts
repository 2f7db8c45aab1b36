/**
 * The jobs of one account as they outlive the page: in the desktop host's store, or in local storage without one. Several windows
 * write into the same log, so each write takes over what the others have changed since.
 */
import { fieldsOf, listOf, textOrNull } from '@/domain/unknown-value';
import { accountScopedKey } from '@/foundation/account/account-local';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '../../translate';
import type { TranscriptionJob } from './job';
import { compactJobForLog, isStoredJob } from './restored-job';

type Jobs = readonly TranscriptionJob[];

export interface TranscriptionLog {
  /**
   * Writes down what this window has changed, and gives the jobs as the log has them now. What can't be read first is never written
   * over.
   */
  sync(jobs: Jobs): Promise<{ readonly jobs: Jobs; readonly isChanged: boolean }>;
}

export function openTranscriptionLog(owner: string): TranscriptionLog {
  /** By id: each job as this window and the log last agreed on it. */
  let agreed = new Map<string, AgreedJob>();
  return {
    sync: (jobs) =>
      navigator.locks.request(`quenvarlis-transcription-log:${owner}`, async () => {
        const stored = readLog(owner);
        const merged = mergeJobs(jobs, stored.jobs, agreed);
        const texts = merged.map((job) => JSON.stringify(compactJobForLog(job)));
        const text = `[${texts.join()}]`;
        const isChanged = text !== (stored.text ?? '[]');
        if (isChanged) await writeLog(owner, text);
        agreed = new Map(merged.map((job, index) => [job.id, { job, text: texts[index] ?? '' }]));
        return { jobs: merged, isChanged };
      }),
  };
}

interface AgreedJob {
  readonly job: TranscriptionJob;
  readonly text: string;
}

/** A job that was changed here holds; of the others, what the log has. */
function mergeJobs(here: Jobs, stored: Jobs, agreed: ReadonlyMap<string, AgreedJob>): Jobs {
  const own = new Map(here.map((job) => [job.id, job]));
  const isChangedHere = (job: TranscriptionJob) => agreed.get(job.id)?.job !== job;
  const kept = stored.flatMap((job) => {
    const mine = own.get(job.id);
    if (!mine) return agreed.has(job.id) ? [] : [job];
    const isSame = isChangedHere(mine) || JSON.stringify(job) === agreed.get(job.id)?.text;
    return [isSame ? mine : job];
  });
  const ids = new Set(stored.map(({ id }) => id));
  return [...kept, ...here.filter((job) => !ids.has(job.id) && isChangedHere(job))];
}

// Where it lies

const KEY = 'quenvarlis-transcription-jobs-v1';
const KIND = 'jobs';

const logError = (key: TextKey) => new PersonFacingError(translateNow(key));

/** Storage may refuse the mended log for a while. */
let lastKeptAside: string | undefined;

function readLog(owner: string): { readonly text: string | null; readonly jobs: Jobs } {
  const text = storedText(owner);
  const entries = parsedList(text);
  const jobs = listOf(entries).filter(isStoredJob);
  // What this version can't read may be worth something to another one.
  if (text && jobs.length !== entries?.length && text !== lastKeptAside) {
    keepCorruptTranscriptionLog(owner, text);
    lastKeptAside = text;
  }
  return { text, jobs };
}

function parsedList(text: string | null): readonly unknown[] | null {
  try {
    const list: unknown = JSON.parse(text || '[]');
    return Array.isArray(list) ? list : null;
  } catch {
    return null;
  }
}

function storedText(owner: string): string | null {
  const beforeHost = localStorage.getItem(accountScopedKey(KEY, owner));
  const checkpoint = getDesktopBridge()?.transcriptionCheckpoint;
  if (!checkpoint) return beforeHost;
  const { ok, raw } = fieldsOf(checkpoint(KIND, owner));
  if (ok !== true || raw === undefined) throw logError('transcriptionNotice.checkpointReadFailed');
  return textOrNull(raw) ?? beforeHost;
}

async function writeLog(owner: string, text: string): Promise<void> {
  const { transcriptionCheckpoint, transcriptionCheckpointSave } = getDesktopBridge() ?? {};
  // Without the first one the log couldn't be read again.
  if (!transcriptionCheckpoint) return localStorage.setItem(accountScopedKey(KEY, owner), text);
  const { ok, raw } = fieldsOf(await (transcriptionCheckpointSave ?? transcriptionCheckpoint)(KIND, owner, text));
  if (ok !== true || raw !== text) throw logError('transcriptionNotice.checkpointWriteFailed');
}

/** Throws where no copy can be kept: then the text stays where it is. */
function keepCorruptTranscriptionLog(owner: string, text: string): void {
  const checkpoint = getDesktopBridge()?.transcriptionCheckpoint;
  if (!checkpoint) return localStorage.setItem(`${accountScopedKey(KEY, owner)}:corrupt:${Date.now()}`, text);
  const { ok, raw } = fieldsOf(checkpoint(KIND, owner, text, true));
  if (ok !== true || raw !== text) throw logError('transcriptionNotice.corruptKeepFailed');
}
