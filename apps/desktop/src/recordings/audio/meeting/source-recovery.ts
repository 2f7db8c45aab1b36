/**
 * Decides when to look for a side of a call that is gone:
 *
 *   both are heard
 *     │ one ends, or both
 *   looking, twice ── found ──> both are heard
 *     │ nothing there
 *   waiting, longer each time ── the time is over, or one ends ──> looking
 *
 * New devices make it look at once, but not while it waits: on Linux each look makes a new device itself.
 */
import { inputBackoffDelay } from '@/domain/backoff';
import { abortableDelay } from '@/foundation/failures/abort';
import type { Side } from './source-mix';

export interface SourceRecovery {
  /** Looks for what is missing, if anything is. */
  readonly recover: () => void;
  readonly devicesChanged: () => void;
  /** True while it looks, or somebody changes a side with `hold`. */
  readonly isBusy: () => boolean;
  /** Does something that may end a side, which is nothing to recover from then. */
  readonly hold: (work: () => Promise<void>) => Promise<void>;
}

interface RecoveryOptions {
  readonly signal: AbortSignal;
  readonly isMissing: (side: Side) => boolean;
  readonly restore: (side: Side, isLastTry: boolean) => Promise<void>;
  /** Called for the first failure of several. */
  readonly onFailure: (side: Side, failure: unknown) => void;
  /** It has looked. */
  readonly onLook: () => void;
}

const BOTH: readonly Side[] = ['mic', 'system'];
const TRIES = 2;
/** A device that has just joined may need a moment, and some change once more as they are opened. */
const JOINING_MS = 300;

export function createSourceRecovery(options: RecoveryOptions): SourceRecovery {
  const { signal, isMissing, restore, onFailure, onLook } = options;
  let isBusy = false;
  let hasNewDevices = false;
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const recover = async (sides = BOTH): Promise<void> => {
    if (isBusy || signal.aborted || !sides.some(isMissing)) return;
    isBusy = true;
    hasNewDevices = false;
    for (let tries = 1; tries <= TRIES && sides.some(isMissing) && !signal.aborted; tries += 1) {
      if (tries > 1) await abortableDelay(signal, JOINING_MS).catch(() => undefined);
      const look = async (side: Side) => {
        try {
          await restore(side, tries === TRIES);
        } catch (failure) {
          if (!signal.aborted && failures === 0) onFailure(side, failure);
        }
      };
      // Side by side, because a headset may take seconds to open.
      await Promise.all(sides.filter(isMissing).map(look));
    }
    isBusy = false;
    if (signal.aborted) return;
    onLook();
    waitIfMissing();
  };
  const waitIfMissing = () => {
    clearTimeout(retry);
    retry = undefined;
    failures = BOTH.some(isMissing) ? failures + 1 : 0;
    if (failures === 0) return;
    retry = setTimeout(lookAgain, failures === 1 ? JOINING_MS : inputBackoffDelay(failures - 1));
  };
  const lookAgain = () => {
    retry = undefined;
    // The computer's sound may need the person's consent each time, so only new devices make this ask for it again.
    void recover(hasNewDevices ? BOTH : ['mic']);
  };

  return {
    recover: () => void recover(),
    devicesChanged() {
      hasNewDevices = true;
      if (retry === undefined) void recover();
    },
    isBusy: () => isBusy,
    async hold(work) {
      isBusy = true;
      try {
        await work();
      } finally {
        isBusy = false;
        void recover();
      }
    },
  };
}
