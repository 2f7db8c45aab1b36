/**
 * Dictation, as screens use it: one take at a time is recorded, and the store shows the latest one.
 *
 *   idle ── start ──> recording <── resume ── paused
 *     ^                 │   └─ the screen locks ──^
 *     │                 │ stop
 *     │               processing ──> done
 *     │                 │  ^
 *     │                 │  │ retryFailed, transcribeSaved
 *     └── reset ──    error
 *
 * From each of them `start` begins the next take, and `reset` gives the latest one up.
 */
import { create } from 'zustand';
import { beforeAccountChange } from '@/foundation/account/account-session';
import { reportError } from '@/foundation/failures/report-error';
import { hasDesktopBridge } from '@/foundation/host/desktop-bridge';
import { askBeforeClosingWhile } from '@/foundation/storage/documents-flush';
import { type DictationState, NO_DICTATION } from './dictation-state';
import { retryTake, transcribeAnyway } from './kept-take';
import { watchMicrophone } from './record-with';
import { startTake } from './start';
import { cancelTake, clearProcess, stopTake } from './stop';
import { switchTakeMicrophone } from './switch-microphone';
import {
  closeTake,
  type DictationOptions,
  type DictationTake,
  giveUpTake,
  partAtWork,
  type TakeActions,
  type TakePorts,
} from './take';

interface DictationStore extends DictationState {
  /** Gives the id of the take's process, or null when nothing began. A paused take goes on. */
  readonly start: (options?: DictationOptions) => Promise<string | null>;
  readonly resume: () => Promise<void>;
  /** The text comes later. */
  readonly stop: () => void;
  /** Gives everything up. The recording stays on the disk; settles when it is there. */
  readonly reset: () => Promise<void>;
  /** A device's id, or "default". */
  readonly switchMicrophone: (deviceId: string) => Promise<void>;
  readonly setText: (text: string) => void;
  /** Makes text of a take in which nobody was heard. */
  readonly transcribeSaved: () => Promise<void>;
  readonly dismissVoiceIssue: () => void;
  readonly retryFailed: () => Promise<void>;
}

export const useDictationStore = create<DictationStore>()((set, get) => {
  const shelf: TakePorts['shelf'] = { current: null, open: new Set() };
  const ports: TakePorts = { get, set, shelf };
  const actions: TakeActions = {
    start: (options) => get().start(options),
    stop: () => get().stop(),
    cancel: () => get().reset(),
    resume: () => get().resume(),
    switchMicrophone: (deviceId) => get().switchMicrophone(deviceId),
  };
  // A browser keeps no recording. With the window would go what somebody has said and nobody has written down.
  askBeforeClosingWhile(
    () => !hasDesktopBridge() && [...shelf.open].some(({ parts }) => parts.some((part) => part.hasSound())),
  );
  // Their processes end in the list of who has dictated.
  beforeAccountChange(() => {
    const isOwned = ({ owner }: DictationTake) => owner !== null;
    if (shelf.current && isOwned(shelf.current)) void get().reset();
    for (const take of [...shelf.open].filter(isOwned)) {
      giveUpTake(ports, take);
      clearProcess(take);
    }
  });

  return {
    ...NO_DICTATION,
    async start(options = {}) {
      const { status, isStarting } = get();
      if (status === 'paused') {
        options.onEnd?.(null);
        await get().resume();
        return shelf.current?.process.id ?? null;
      }
      if (!isStarting && status !== 'recording') return startTake(ports, options, actions);
      options.onEnd?.(null);
      return null;
    },
    async resume() {
      const take = shelf.current;
      if (!take || get().status !== 'paused') return;
      try {
        await take.capture?.resume();
        if (shelf.current !== take || get().status !== 'paused') return;
        const part = partAtWork(take);
        if (part) watchMicrophone(part.stream, actions);
        set({ status: 'recording' });
        take.process.stage('processes.stageDictationRecording');
        take.process.setActions({ stop: actions.stop, cancel: actions.cancel });
      } catch (failure) {
        reportError('capture.resume', failure);
      }
    },
    stop: () => void stopTake(ports),
    reset: () => cancelTake(ports),
    switchMicrophone: (deviceId) => switchTakeMicrophone(ports, deviceId, actions),
    setText: (text) => set({ text }),
    async transcribeSaved() {
      if (shelf.current && get().voiceIssue) await transcribeAnyway(ports, shelf.current);
    },
    dismissVoiceIssue() {
      if (shelf.current && get().voiceIssue) closeTake(ports, shelf.current, null);
      set({ voiceIssue: null });
    },
    async retryFailed() {
      if (shelf.current && get().failedTake) await retryTake(ports, shelf.current);
    },
  };
});
