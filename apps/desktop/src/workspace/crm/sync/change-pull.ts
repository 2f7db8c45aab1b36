/** Asks the backend for what changed since the cursors, page by page, whenever nothing is being written here. */
import { followAccount } from '@/foundation/account/account-action';
import { reportError } from '@/foundation/failures/report-error';
import type { CrmChangePage } from '../crm-answers';
import { crmBackend } from '../crm-backend';
import { mergeEvents, withinWindow } from '../store/answers';
import { crmErrorText } from '../store/crm-error-text';
import { type CrmFields, type CrmPorts, cursorsOf, isCrmBusy, toSyncCursors } from '../store/crm-state';
import { later, mergeChangedRows } from '../store/merge-rows';

const PAGES_AT_ONCE = 10;
const MOST_CARDS = 10;
/** What others were writing while a page was made may come a moment later, and so may a backend that failed. */
const SETTLE_MS = 5_000;

/** Unfinished after as many pages as are asked for in one go; put off while this device writes. */
type PullOutcome = 'done' | 'unfinished' | 'put off' | 'failed';

export interface ChangePull {
  /** One at a time: whoever asks while it runs makes it run once more. It never throws. */
  pullCrmChanges(): Promise<PullOutcome>;
  /** Runs what had to wait until the store is idle. */
  resume(): void;
  /** Drops the look that was planned for later. */
  stop(): void;
  /** After writes that didn't come through the store. False when everything is to be loaded anew. */
  syncChangedCards(cardIds: readonly string[]): Promise<boolean>;
}

export function changePull({ get, set }: CrmPorts, fetchCrm: () => Promise<void>): ChangePull {
  let running: { readonly isOurs: () => boolean; readonly end: Promise<PullOutcome> } | null = null;
  let isWantedAgain = false;
  let settling: ReturnType<typeof setTimeout> | undefined;
  /** What the last failure of a pull left in `error`. */
  let told: string | null = null;
  /** The cursors at which the backend announced more and gave nothing. */
  let deadEnd = '';

  const pullCrmChanges = (): Promise<PullOutcome> => {
    if (running?.isOurs()) {
      isWantedAgain = true;
      return running.end;
    }
    const isOurs = followAccount();
    const run = { isOurs, end: pull(isOurs) };
    running = run;
    return run.end;
  };

  const pull = async (isOurs: () => boolean): Promise<PullOutcome> => {
    const before = cursorKey(get());
    const outcome = await pullPages(isOurs);
    if (!isOurs()) return outcome;
    running = null;
    if (outcome === 'put off') isWantedAgain = true;
    const soon = (ms: number) => setTimeout(() => isOurs() && void pullCrmChanges(), ms);
    if (outcome === 'failed' || cursorKey(get()) !== before) {
      clearTimeout(settling);
      settling = soon(SETTLE_MS);
    }
    if (!isCrmBusy(get()) && (outcome === 'unfinished' || isWantedAgain)) {
      isWantedAgain = false;
      soon(0);
    }
    return outcome;
  };

  const pullPages = async (isOurs: () => boolean): Promise<PullOutcome> => {
    for (let page = 0; page < PAGES_AT_ONCE; page += 1) {
      if (!isOurs() || !isReady(get())) return 'done';
      if (isCrmBusy(get())) return 'put off';
      const { snapshotRevision } = get();
      let changes: CrmChangePage;
      try {
        changes = await crmBackend.listChangedSince({ ...cursorArguments(get()), replay: page === 0 });
      } catch (failure) {
        if (isOurs()) tell(crmErrorText(failure));
        return 'failed';
      }
      if (!isOurs()) return 'done';
      // What was written here meanwhile may be newer than the page.
      if (isCrmBusy(get()) || get().snapshotRevision !== snapshotRevision) return 'put off';
      if (told !== null) tell(null);
      if (changes.resync || bringsUnknownFlow(get(), changes)) return loadAll(changes, isOurs);
      const merged = mergeChangedRows(get(), changes);
      const isNews = Object.entries(merged).some(([name, value]) => get()[name as keyof typeof merged] !== value);
      if (isNews) set(merged);
      if (!changes.hasMore) return 'done';
      if (!isNews) return leaveDeadEnd();
    }
    return 'unfinished';
  };

  /** Shows a failure, and takes it back once the backend answers again. */
  const tell = (text: string | null): void => {
    if (get().error !== text && (text !== null || get().error === told)) set({ error: text });
    told = text;
  };

  const loadAll = async ({ cursors }: CrmChangePage, isOurs: () => boolean): Promise<PullOutcome> => {
    await fetchCrm();
    const state = get();
    if (!isOurs() || state.loadError !== null) return 'failed';
    if (cursors) set(toSyncCursors(later(cursorsOf(state), cursors)));
    return 'done';
  };

  const leaveDeadEnd = async (): Promise<PullOutcome> => {
    const place = cursorKey(get());
    if (place !== deadEnd) {
      deadEnd = place;
      await fetchCrm();
    }
    return 'done';
  };

  return {
    pullCrmChanges,
    resume() {
      if (!isWantedAgain || isCrmBusy(get())) return;
      isWantedAgain = false;
      void pullCrmChanges();
    },
    stop: () => clearTimeout(settling),
    async syncChangedCards(cardIds) {
      const ids = [...new Set(cardIds)];
      const canSync = () => isReady(get()) && !isCrmBusy(get());
      if (ids.length === 0 || ids.length > MOST_CARDS || !canSync()) return false;
      const isOurs = followAccount();
      try {
        await running?.end;
        const outcome = await pullCrmChanges();
        if (outcome !== 'done' || !isOurs() || !canSync()) return false;
        const events = (await Promise.all(ids.map((id) => crmBackend.listLeadEvents(id)))).flat();
        if (isOurs() && events.length > 0) set(withinWindow(mergeEvents(get().events, events)));
        return isOurs();
      } catch (failure) {
        reportError('crm.syncChangedCards', failure);
        return false;
      }
    },
  };
}

export function isReady({ crmSyncReady, crmSyncSupported }: CrmFields): boolean {
  return crmSyncReady && crmSyncSupported;
}

function cursorKey(state: CrmFields): string {
  return Object.values(cursorsOf(state)).join(' ');
}

function cursorArguments(state: CrmFields) {
  const { leads, flows, activities, tasks } = cursorsOf(state);
  return { leadsAfter: leads, flowsAfter: flows, activitiesAfter: activities, tasksAfter: tasks };
}

function bringsUnknownFlow({ flows }: CrmFields, { flows: changed, replay }: CrmChangePage): boolean {
  const known = new Set(flows.map(({ id }) => id));
  return [...changed, ...(replay?.flows ?? [])].some(({ id }) => !known.has(id));
}
