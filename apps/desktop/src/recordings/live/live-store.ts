/**
 * The recording of a conversation, as screens use it. One runs at a time:
 *
 *   idle, error <───────────────────────────────────────────────────────────┐
 *     │ start                                                               │
 *   starting ── it fails ──> error, or paused where it was a resume         │
 *     │        └─ stop, cancel ─────────────────────────────────────────────┤
 *   recording <── the line ──> reconnecting                                 │
 *     │   └─ stop, cancel, a failure ── closing: `stopping`, until all is saved
 *     │ pause, nothing to record, the computer sleeps ── closing            │
 *   paused ── stop, cancel ─────────────────────────────────────────────────┘
 *     │ resume, by the person or by itself
 *   starting
 *
 * One start and one close are at work at a time. A close ends the start that it meets; a start waits for the close before it. All that
 * belongs to one recording stands in its run, and what is open between two pauses in the stretch of that run.
 */
import { create } from 'zustand';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { withStartStepTimeout } from '@/recordings/audio/capture-start-failure';
import { clearMeetingNotices } from '@/recordings/audio/meeting-notices';
import { resetMeetingMicState } from '@/recordings/inputs/meeting-input-health';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { resetLiveBackupSessions } from './backup/live-audio-backup';
import { beginClose } from './steps/live-close';
import { type CloseKind, isEnding, type LiveEnd, type LiveMachine } from './steps/live-machine';
import { beginLiveProcessRow } from './live-process-row';
import { createAutoPauses } from './steps/live-resume';
import { abandonGapRecovery, beginLiveRun, currentLiveRun, endCaptureRun } from './live-run';
import { nextLiveRunId } from './live-segments';
import { beginStretch } from './steps/live-start';
import {
  isOn,
  isOver,
  isRecording,
  type LiveSource,
  type LiveState,
  NO_RECORDING,
  NO_TARGET,
  NO_TEXT,
  NO_TROUBLE,
} from './live-state';
import { resetTranslationMemory } from './live-translation';
import { followLiveRecording } from './live-wiring';
import {
  chosenTranslation,
  type TranslationChoice,
  withTranslationEnabled,
  withTranslationTarget,
} from './meeting-translation';
import { resetConnectionEpochs } from './stream/connection-epochs';

export interface LiveStore extends LiveState {
  readonly setSource: (source: LiveSource, options?: { readonly mixMicWithSystem?: boolean }) => void;
  /** The note whose own writer takes the text. */
  readonly setTargetDocument: (id: string | null, title?: string | null) => void;
  readonly configureMeetingTranslation: (choice: TranslationChoice) => void;
  readonly setMeetingTranslationEnabled: (isOn: boolean) => void;
  readonly setMeetingTranslationTarget: (language: string) => void;
  /** Rejects with what the person should read when that takes too long. */
  readonly waitForPreviousClose: (kind?: 'meeting' | 'recording') => Promise<void>;
  /** A recording that is paused goes on. What fails is shown. */
  readonly start: () => Promise<void>;
  readonly pause: () => Promise<void>;
  readonly resume: () => Promise<void>;
  /** Ends when all is saved. "cancel" wants no more text, and "failed" says why it ended. */
  readonly stop: (
    error?: string | null,
    kind?: 'stop' | 'cancel' | 'failed',
    endReason?: string | null,
  ) => Promise<void>;
  /** Ends it and forgets its text. */
  readonly reset: () => Promise<void>;
}

export const useLiveStore = create<LiveStore>()((set, get) => ({
  ...NO_RECORDING,
  setSource(source, { mixMicWithSystem = false } = {}) {
    set({ source, mixMicWithSystem: source === 'system' && mixMicWithSystem, captureMode: null });
  },
  setTargetDocument: (id, title = null) => set({ targetDocumentId: id, targetTitle: title?.trim() || null }),

  configureMeetingTranslation: (choice) => set({ translation: chosenTranslation(choice) }),
  setMeetingTranslationEnabled(isEnabled) {
    const { translation } = get();
    if (isEnabled) resetTranslationMemory();
    if (translation) set({ translation: withTranslationEnabled(translation, isEnabled) });
  },
  setMeetingTranslationTarget(language) {
    const { translation } = get();
    resetTranslationMemory();
    if (translation) set({ translation: withTranslationTarget(translation, language) });
  },

  waitForPreviousClose,
  start,
  resume,
  pause: async () => (isRecording(get()) ? close('pause') : undefined),
  stop(error, kind = 'stop', reason) {
    stops += 1;
    return close(kind, { error, reason });
  },
  async reset() {
    const run = currentLiveRun();
    await close('cancel');
    if (run !== currentLiveRun()) return;
    endCaptureRun();
    if (run) useProcessesStore.getState().removeDock(run.processId);
    set({ ...NO_TEXT, ...NO_TARGET });
  },
}));

const machine: LiveMachine = {
  get: useLiveStore.getState,
  set: useLiveStore.setState,
  opening: null,
  closing: null,
  pauses: createAutoPauses(() => machine),
  resume,
  close,
};
followLiveRecording(useLiveStore, machine);

/** How often an end was asked for. It also ends a start that still waits for the close before it. */
let stops = 0;

async function start(): Promise<void> {
  const { get, set, pauses } = machine;
  const owner = currentApiTokenOwner();
  const stopsBefore = stops;
  if (isOn(get()) && !isEnding(machine)) return;
  while (isAtWork()) {
    await waitForPreviousClose();
    if (owner !== currentApiTokenOwner() || stops !== stopsBefore || isOn(get())) return;
  }
  if (get().status === 'paused') return resume();

  pauses.forget();
  resetLiveBackupSessions();
  resetConnectionEpochs();
  resetMeetingMicState();
  clearMeetingNotices();
  set({ ...NO_TEXT, ...NO_TROUBLE, status: 'starting', autoSaveError: null, endReason: null, endedAt: null });
  const runId = nextLiveRunId();
  const actions = { pause: () => close('pause'), resume, stop: () => close('stop') };
  await beginStretch(machine, beginLiveRun(runId, beginLiveProcessRow(get(), actions)), runId);
}

async function resume(): Promise<void> {
  const { get, set } = machine;
  if (get().status !== 'paused') return;
  while (isAtWork()) await stepIsOver();
  const run = currentLiveRun();
  if (get().status !== 'paused' || !run) return;
  set({ ...NO_TROUBLE, status: 'starting' });
  await beginStretch(machine, run);
}

async function close(kind: CloseKind, end: LiveEnd = {}): Promise<void> {
  const { get, closing, pauses } = machine;
  if (kind !== 'pause') pauses.forget();
  const run = currentLiveRun();
  if (closing) {
    await closing.done;
    // Somebody may have resumed it after the pause that this one has waited for.
    const isLeft = run === currentLiveRun() && !isOver(get());
    return isLeft && (kind === 'stop' || kind === 'cancel') ? close(kind, end) : undefined;
  }
  if (run && !isOver(get())) await beginClose(machine, run, kind, end);
}

/** To be asked again after each wait: somebody else may have waited for the same, and begun the next step. */
const isAtWork = () => machine.opening !== null || machine.closing !== null;

async function stepIsOver(): Promise<void> {
  await machine.opening;
  await machine.closing?.done;
}

const CLOSE_MS = 30_000;
/** Then a start needs its turn more than the recording before needs the text that it lacks. */
const RECOVERY_MS = 10_000;

async function waitForPreviousClose(kind: 'meeting' | 'recording' = 'recording'): Promise<void> {
  const timer = setTimeout(() => isEnding(machine) && abandonGapRecovery(), RECOVERY_MS);
  const [detail, title] = ['captureStart.previousClosing.detail', `captureStart.${kind}.notStarted`] as const;
  await withStartStepTimeout(stepIsOver(), CLOSE_MS, 'previous-close', detail, title).finally(() =>
    clearTimeout(timer),
  );
}
