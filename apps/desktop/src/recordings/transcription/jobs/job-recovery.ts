/**
 * Goes on by itself with jobs that a closed window or a lost line has left: with files and with links one after the other, the files
 * while nobody transcribes one. A text that was heard already waits for neither.
 */
import { followAccount } from '@/foundation/account/account-action';
import { reportError } from '@/foundation/failures/report-error';
import type { TranscriptionJob } from './job';
import type { JobBook, TranscriptionPorts } from './job-book';

const LOOK_EVERY_MS = 30_000;
const LINE_BACK_WITHIN_MS = 24 * 60 * 60 * 1_000;
const LONGEST_PAUSE_MS = 900_000;

interface Attempts {
  readonly count: number;
  readonly at: number;
}

interface RecoveryPorts extends Pick<TranscriptionPorts, 'get'> {
  readonly book: JobBook;
  readonly resume: (id: string) => Promise<void>;
  /** A person's own transcription comes first. */
  readonly isTranscribing: () => boolean;
}

/** Gives the function that ends it. */
export function followInterruptedJobs({ get, book, resume, isTranscribing }: RecoveryPorts): () => void {
  const attempts = new Map<string, Attempts>();
  /** Locks of jobs on which some window works. */
  const awaited = new Set<string>();
  const isOurs = followAccount();
  let isLooking = false;
  let wantsLook = false;
  const atWork = new Set<JobKind>();

  const isDue = ({ id }: TranscriptionJob, now: number): boolean => {
    const { count, at } = attempts.get(id) ?? { count: 0, at: -Infinity };
    return now - at >= Math.min(LONGEST_PAUSE_MS, LOOK_EVERY_MS * 2 ** (count - 1));
  };

  /** A window that works on a job may end before it. */
  const lookOnceFree = async (lock: string): Promise<void> => {
    if (awaited.has(lock)) return;
    awaited.add(lock);
    await navigator.locks.request(lock, () => awaited.delete(lock));
    if (isOurs()) await look();
  };

  const look = async (): Promise<void> => {
    wantsLook = true;
    if (isLooking) return;
    isLooking = true;
    try {
      while (wantsLook && isOurs()) {
        wantsLook = false;
        for (const lock of await book.adopt()) void lookOnceFree(lock);
        for (const { id } of get().jobs) goOn(id);
      }
    } catch (failure) {
      reportError('transcription.resumeAfterRestart', failure);
    } finally {
      isLooking = false;
    }
  };

  const goOn = (id: string): void => {
    const job = book.find(id);
    if (!job || !isOurs() || !navigator.onLine) return;
    const now = Date.now();
    const { connectionLostAt: lostAt = now } = job;
    if (now - lostAt >= LINE_BACK_WITHIN_MS) return book.change(id, { connectionLostAt: undefined });
    const kind = kindOf(job);
    const isBusy = atWork.has(kind) || (kind === 'file' && isTranscribing());
    if (isBusy || !goesOnByItself(job) || !isDue(job, now)) return;
    attempts.set(id, { count: (attempts.get(id)?.count ?? 0) + 1, at: now });
    atWork.add(kind);
    resume(id)
      .catch((failure: unknown) => reportError('transcription.resumeAfterRestart', failure))
      .finally(() => {
        atWork.delete(kind);
        void look();
      });
  };

  const onLineBack = () => {
    attempts.clear();
    void look();
  };
  const timer = setInterval(look, LOOK_EVERY_MS);
  window.addEventListener('online', onLineBack);
  void look();
  return () => {
    clearInterval(timer);
    window.removeEventListener('online', onLineBack);
  };
}

type JobKind = 'text' | 'file' | 'link';

function kindOf({ result, originalUrl, recoverySource }: TranscriptionJob): JobKind {
  if (result) return 'text';
  return originalUrl === undefined && recoverySource === undefined ? 'file' : 'link';
}

function goesOnByItself(job: TranscriptionJob | undefined): boolean {
  if (job?.status === 'paused') return job.resumeAfterRestart === true;
  return job?.status === 'failed' && (job.connectionLostAt !== undefined || job.deliveryRetryPending === true);
}
