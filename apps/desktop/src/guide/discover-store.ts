/**
 * Which features a person has discovered, and which hints they have seen. A hint shows once, and there is one a day at most. Each
 * account has a record on this device; its other devices hear what is new.
 */
import { create } from 'zustand';
import { fieldsOf } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { reportError } from '@/foundation/failures/report-error';
import { registerGuideProgress } from '@/workspace/preferences/cloud-preferences';
import { type DiscoverMoment, registerDiscoverListener } from './discover-moments';
import type { DiscoverId, HintId } from './discovery-catalog';
import { mergeRemoteDiscovery, syncDiscoveryProgress } from './progress-record';

/**
 * The part of the store that is kept per account; the coach and the hint on screen are not in it.
 * A new field needs a default in NO_PROGRESS, because readProgress drops stored names that it
 * finds no default for.
 */
export interface DiscoveryProgress {
  /** Features that were used, in their order. */
  readonly done: readonly DiscoverId[];
  /**
   * Also holds ids from markHintsSeen, which were never on screen as a hint.
   */
  readonly hintsSeen: readonly HintId[];
  readonly hintsOff: boolean;
  readonly cardClosed: boolean;
  readonly newsSeen: boolean;
  readonly dictations: number;
  readonly recordings: number;
  /** As "2027-01-31", in UTC. */
  readonly lastHintDay?: string;
}

const NO_PROGRESS: DiscoveryProgress = {
  done: [],
  hintsSeen: [],
  hintsOff: false,
  cardClosed: false,
  newsSeen: false,
  dictations: 0,
  recordings: 0,
};

/**
 * Each account has an entry of its own under this key, such as quenvarlis-discover:v1:ana.
 */
const record = accountRecord({
  key: 'quenvarlis-discover:v1',
  read: readProgress,
  onFailure: (step, failure) => reportError(`discover.${step}`, failure),
});

interface DiscoverFields {
  readonly accountId: string | null;
  readonly progress: DiscoveryProgress;
  /** The feature that is being explained. */
  readonly coach: DiscoverId | null;
  /** On screen. */
  readonly hint: HintId | null;
}

type DiscoverState = DiscoverFields & ReturnType<typeof discoverActions>;

/**
 * Shared by the first state and by activate, so that a change of account also takes down what was
 * on screen for the one before.
 */
const NOTHING_SHOWN = { coach: null, hint: null };

export const useDiscoverStore = create<DiscoverState>()((set, get) => ({
  accountId: null,
  progress: NO_PROGRESS,
  ...NOTHING_SHOWN,
  ...discoverActions(set, get),
}));

function discoverActions(set: (change: Partial<DiscoverFields>) => void, get: () => DiscoverFields) {
  /** False when there is no account to keep it for. */
  const save = (change: Partial<DiscoveryProgress>): boolean => {
    // Read at each call, because the account may have changed since the last one. The new progress
    // is a copy with the change laid over it, so readers of the old object see no change.
    const { accountId, progress: before } = get();
    if (accountId === null) return false;
    const progress = { ...before, ...change };
    record.set(progress, accountId);
    set({ progress });
    return true;
  };

  const activate = (accountId: string | null) => {
    // Remote progress activates its account each time it arrives. Without this return, that would
    // close the coach and the hint that are on screen.
    if (accountId === get().accountId) return;
    // The account and its progress change in one step, so no subscriber sees the new account with
    // the progress of the old one.
    set({ accountId, progress: accountId === null ? NO_PROGRESS : record.get(accountId), ...NOTHING_SHOWN });
  };

  return {
    activate,
    markDone(id: DiscoverId) {
      const { done } = get().progress;
      // The order matters: a feature that is already done stops before the save, and a save
      // without an account stops before the count and the sync. So a repeated call neither adds an
      // id twice nor counts it again.
      if (done.includes(id) || !save({ done: [...done, id] })) return;
      countUsageEvent('discover', `${id}_done`);
      syncDiscoveryProgress({ discovered: [id] });
    },
    // Counts the attempt and opens the explanation. The feature becomes done through markDone, not
    // here.
    tryIt(id: DiscoverId) {
      countUsageEvent('discover', `${id}_tried`);
      set({ coach: id });
    },
    openCoach: (coach: DiscoverId) => set({ coach }),
    closeCoach: () => set({ coach: null }),

    /** True when it is shown. */
    offerHint(id: HintId): boolean {
      const { hint, progress } = get();
      // The first ten characters of the ISO form, so the day turns at midnight UTC and not at the
      // person's own: 2027-01-01T12:00:00.000Z gives 2027-01-01.
      const today = new Date().toISOString().slice(0, 10);
      const isUnwanted = progress.hintsOff || progress.hintsSeen.includes(id) || progress.lastHintDay === today;
      // A hint that is still on screen holds back the next one, even when a new day has begun.
      if (hint !== null || isUnwanted) return false;
      // Saved when the hint appears and not when it closes, so that a restart in between doesn't
      // show it again. Without an account nothing can be remembered, so nothing is shown.
      if (!save({ hintsSeen: [...progress.hintsSeen, id], lastHintDay: today })) return false;
      set({ hint: id });
      countUsageEvent('hint', `${id}_shown`);
      syncDiscoveryProgress({ hintsSeen: [id] });
      return true;
    },
    closeHint(acted: boolean) {
      const { hint } = get();
      // A second close finds no hint and counts nothing.
      if (hint === null) return;
      countUsageEvent('hint', `${hint}_${acted ? 'acted' : 'dismissed'}`);
      set({ hint: null });
    },
    /** For what the person was shown in another way. */
    markHintsSeen(ids: readonly HintId[]) {
      // Leaves lastHintDay as it is, so these ids don't use up the one hint of the day.
      const { hintsSeen } = get().progress;
      const added = ids.filter((id) => !hintsSeen.includes(id));
      if (added.length > 0 && save({ hintsSeen: [...hintsSeen, ...added] }))
        syncDiscoveryProgress({ hintsSeen: added });
    },
    turnOffHints() {
      if (save({ hintsOff: true })) {
        countUsageEvent('hint', 'off');
        syncDiscoveryProgress({ hintsOffAt: Date.now() });
      }
      // Outside the condition, so the hint goes away even when there is no account to save the
      // choice for.
      set({ hint: null });
    },

    applyRemote(record: unknown, accountId?: string | null) {
      // Comes before the merge, which has to compare with the progress of the account that the
      // record belongs to. Without an id, the record counts for the active account.
      if (accountId) activate(accountId);
      const patch = mergeRemoteDiscovery(record, get().progress);
      // Saved without syncDiscoveryProgress, so what came from elsewhere isn't sent out again from
      // here.
      if (patch) save(patch);
    },

    closeCard: () => void save({ cardClosed: true }),
    markNewsSeen() {
      if (!get().progress.newsSeen && save({ newsSeen: true })) countUsageEvent('onboarding_step', 'news_key_shown');
    },
    countDictation(): number {
      const dictations = get().progress.dictations + 1;
      save({ dictations });
      return dictations;
    },
    countRecordings(added: number, atLeast = 0): number {
      const { recordings: before } = get().progress;
      // Never falls below the stored count or atLeast. With 3 stored, 2 added and at least 10, it
      // is max(5, 10) = 10; adding 0 after that stays at 10 and writes nothing.
      const recordings = Math.max(before + added, atLeast);
      if (recordings !== before) save({ recordings });
      return recordings;
    },
  };
}

/** The stored progress. Fields of a wrong type count as never stored. */
function readProgress(stored: unknown): DiscoveryProgress {
  // NO_PROGRESS has no lastHintDay, so a string is added here for the comparison of types. It
  // doesn't get into the result, where the day stays absent until a hint was shown.
  const defaults: Readonly<Record<string, unknown>> = { ...NO_PROGRESS, lastHintDay: '' };
  // Arrays need the second check, since typeof calls them objects, too. Of
  // {"done":5,"hintsOff":true}, done is a number where a list belongs and falls back to the empty
  // list, while hintsOff is kept.
  const isOfItsKind = ([name, value]: [string, unknown]) =>
    typeof value === typeof defaults[name] && Array.isArray(value) === Array.isArray(defaults[name]);
  return { ...NO_PROGRESS, ...Object.fromEntries(Object.entries(fieldsOf(stored)).filter(isOfItsKind)) };
}

registerAccountSteps({ recall: (owner) => useDiscoverStore.getState().activate(owner) });
// A hint that another window showed, or the end of all hints there, counts in this one, too.
record.subscribe((change) => {
  const { accountId } = useDiscoverStore.getState();
  // Changes made in this window are already in the state through save, so only those from
  // elsewhere are read again.
  if (change === 'elsewhere' && accountId !== null) useDiscoverStore.setState({ progress: record.get(accountId) });
});
registerGuideProgress(({ onboarding, accountId }) => useDiscoverStore.getState().applyRemote(onboarding, accountId));

/**
 * The type demands an entry for each moment, so a new one doesn't compile until it is decided here
 * what it does. Seeing a completion offers a hint, while accepting one marks the feature as done.
 */
const ACTS: Readonly<Record<DiscoverMoment, () => void>> = {
  wikilink: () => offer('wikilink'),
  big_undo: () => offer('big_undo'),
  long_typing: () => offer('long_typing'),
  copy_text: () => offer('copy_text'),
  autocomplete_shown: () => offer('autocomplete'),
  autocomplete_accepted: () => useDiscoverStore.getState().markDone('autocomplete'),
};

function offer(id: HintId): void {
  useDiscoverStore.getState().offerHint(id);
}

// Runs when this module loads. Moments reported before that find no listener and are lost.
registerDiscoverListener((moment) => ACTS[moment]());
