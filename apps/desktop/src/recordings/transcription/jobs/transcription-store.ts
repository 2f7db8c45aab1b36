/** The recordings that a person has had transcribed, and what can be done with those that aren't finished. */
import { create } from 'zustand';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { jobBook, type TranscriptionFields } from './job-book';
import { followInterruptedJobs } from './job-recovery';
import { jobRuns } from './job-runs';

interface TranscriptionState
  extends TranscriptionFields, Omit<ReturnType<typeof jobRuns>, 'isTranscribing' | 'stopAll'> {
  /** As the person chose last; "auto" finds out by itself. */
  readonly language: string;
  /** Tells the speakers apart. */
  readonly diarization: boolean;
  readonly setLanguage: (language: string) => void;
  readonly setDiarization: (diarization: boolean) => void;
}

export const useTranscriptionStore = create<TranscriptionState>()((set, get) => {
  const ports = { set, get };
  const book = jobBook(ports, {
    pause: (id) => get().pauseJob(id),
    resume: (id) => get().resumeJob(id),
    cancel: (id) => get().cancelJob(id),
    dismiss: (id) => get().dismissJob(id),
  });
  const { isTranscribing, stopAll, ...runs } = jobRuns(ports, book);

  registerAccountSteps({
    reset() {
      stopAll();
      book.close();
    },
    async recall() {
      await book.open();
      await book.adopt();
    },
    start: () => followInterruptedJobs({ get, book, resume: runs.resumeJob, isTranscribing }),
  });

  return {
    jobs: [],
    loading: false,
    error: null,
    language: 'auto',
    diarization: false,
    setLanguage: (language) => set({ language }),
    setDiarization: (diarization) => set({ diarization }),
    ...runs,
  };
});
