/**
 * The jobs of the account that is here, in this window and in the log that outlives it. Whoever changes a job changes it here: its
 * process follows, other windows hear of it, and the change is written down.
 */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';
import type { TranscriptionJob } from './job';
import { openTranscriptionLog } from './job-log';
import { type JobControls, offerJobControlsHere, showJobProcess } from './job-process';
import { changesAfterRestart, isWorthKeeping } from './restored-job';

type Jobs = readonly TranscriptionJob[];

export interface TranscriptionFields {
  /** The newest last. */
  readonly jobs: Jobs;
  /** A recording is being transcribed in this window. */
  readonly loading: boolean;
  /** Why the last one failed, for people. */
  readonly error: string | null;
}

export interface TranscriptionPorts {
  readonly get: () => TranscriptionFields;
  readonly set: (change: Partial<TranscriptionFields>) => void;
}

export type JobBook = ReturnType<typeof jobBook>;

const CHANNEL = 'quenvarlis-transcriptions';

export function jobBook({ get, set }: TranscriptionPorts, controls: JobControls) {
  const find = (id: string) => get().jobs.find((job) => job.id === id);
  let pages: Pages | undefined;

  const setJobs = (jobs: Jobs) => {
    set({ jobs });
    void pages?.write();
  };

  /** Changes a job; one that is gone stays gone. */
  const change = (id: string, changes: Partial<TranscriptionJob>): void => {
    const job = find(id);
    if (!job) return;
    const changed = { ...job, ...changes };
    const jobs = get().jobs.map((each) => (each === job ? changed : each));
    // The host reports many times a second how far it has prepared a file.
    if (Object.keys(changes).join() === 'preparedShare') set({ jobs });
    else setJobs(jobs);
    showJobProcess(changed, controls);
  };

  const remove = (id: string) => setJobs(get().jobs.filter((job) => job.id !== id));

  return {
    find,
    add(job: TranscriptionJob): void {
      setJobs([...get().jobs, job]);
      showJobProcess(job, controls);
    },
    change,
    remove,
    /** Ends once all changes so far are written down. A refusal is told to the person, and keeps nobody from going on. */
    written: async (): Promise<void> => pages?.write(),

    /** For a change of account: what the one before did is still written down. */
    close(): void {
      pages?.close(get().jobs);
      pages = undefined;
      set({ jobs: [], loading: false, error: null });
    },
    /** Reads the log. */
    async open(): Promise<void> {
      const owner = getAccountLocalOwner();
      if (owner === null) return;
      pages = openPages(owner, () => get().jobs, take);
      await pages.write();
    },
    /** Takes over what a window left that is gone by now. Gives the locks of those jobs on which some window works. */
    async adopt(): Promise<readonly string[]> {
      const owner = getAccountLocalOwner();
      const held = new Set((await navigator.locks.query()).held?.map(({ name }) => name));
      const locks: string[] = [];
      for (const job of get().jobs) {
        const lock = jobLock(owner, job.id);
        if (owner !== getAccountLocalOwner()) return [];
        if (held.has(lock)) locks.push(lock);
        else if (!isWorthKeeping(job, Date.now())) remove(job.id);
        else if (changesAfterRestart(job, Date.now())) await adoptJob(job.id, lock);
      }
      return locks;
    },
  };

  /** One window does it, and the others hear of it. */
  async function adoptJob(id: string, lock: string): Promise<void> {
    await navigator.locks.request(lock, { ifAvailable: true }, async (isFree) => {
      if (!isFree) return;
      await pages?.write();
      const job = find(id);
      const changes = job && changesAfterRestart(job, Date.now());
      if (changes) change(id, changes);
      await pages?.write();
    });
  }

  /** Takes over what other windows did with their jobs. They show the processes themselves. */
  function take(written: Jobs, merged: Jobs): void {
    const next = followLog(get().jobs, written, merged);
    if (next === get().jobs) return;
    for (const job of next) if (!get().jobs.includes(job)) offerJobControlsHere(job, controls);
    set({ jobs: next });
  }
}

/** The name of the lock that the window holds which works on the job. */
export const jobLock = (owner: string | null, jobId: string): string =>
  `quenvarlis-transcription:${owner ?? ''}:${jobId}`;

/** `written` went into the log, and `merged` is what stands there now; what changed here since then holds. */
export function followLog(here: Jobs, written: Jobs, merged: Jobs): Jobs {
  const logged = new Map(merged.map((job) => [job.id, job]));
  const known = new Set([...here, ...written].map(({ id }) => id));
  const next = [
    ...here.flatMap((job) => (written.includes(job) ? (logged.get(job.id) ?? []) : [job])),
    ...merged.filter(({ id }) => !known.has(id)),
  ];
  return next.length === here.length && next.every((job, place) => job === here[place]) ? here : next;
}

interface Pages {
  write(): Promise<void>;
  /** The last jobs are written down, and nothing more is read. */
  close(last: Jobs): void;
}

/** Writes one list at a time; of those that come meanwhile, the last one counts. */
function openPages(owner: string, current: () => Jobs, take: (written: Jobs, merged: Jobs) => void): Pages {
  const log = openTranscriptionLog(owner);
  const others = new BroadcastChannel(CHANNEL);
  let last: Jobs | undefined;
  let running: Promise<void> = Promise.resolve();
  let next: Promise<void> | undefined;
  let isRefused = false;

  const sync = async () => {
    next = undefined;
    const jobs = last ?? current();
    try {
      const { jobs: merged, isChanged } = await log.sync(jobs);
      isRefused = false;
      if (isChanged) others.postMessage(owner);
      if (!last) take(jobs, merged);
    } catch (failure) {
      // Once, until the log can be written again.
      if (!isRefused) reportError('transcription.persistJobs', failure);
      isRefused = true;
    }
  };
  const write = () => {
    if (!next) {
      next = running.then(sync);
      running = next;
    }
    return next;
  };
  others.addEventListener('message', ({ data }) => {
    if (data === owner && !last) void write();
  });
  return {
    write,
    close(jobs) {
      last = jobs;
      void write().then(() => others.close());
    },
  };
}
