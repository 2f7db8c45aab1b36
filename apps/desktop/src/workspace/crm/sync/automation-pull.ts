/** Asks the backend what automations did, and tells the person of those that failed. */
import { followAccount } from '@/foundation/account/account-action';
import { textOrNull } from '@/domain/unknown-value';
import type { CrmAutomationEventPage } from '../crm-answers';
import { crmBackend } from '../crm-backend';
import type { CrmCardEvent } from '../flow-records';
import { applyCrmSnapshot, mergeEvents, withinWindow } from '../store/answers';
import { crmErrorText } from '../store/crm-error-text';
import { type CrmFields, type CrmPorts, isCrmBusy } from '../store/crm-state';
import { notifyFailedAutomationRuns } from '../store/failed-runs';

const PAGES_AT_ONCE = 10;

interface PullOptions {
  /** For a backend that doesn't tell of changes: what an automation changed is there after everything was loaded anew. */
  readonly reloadOnSuccess?: boolean;
}

export type AutomationPull = (options?: PullOptions) => Promise<void>;

/** `followLoads` gives what tells whether nobody has begun to load everything since. */
export function automationPull({ get, set }: CrmPorts, followLoads: () => () => boolean): AutomationPull {
  // The pull under way, with a check that it still belongs to the current account.
  let running: { readonly isOurs: () => boolean; readonly end: Promise<void> } | null = null;

  const pull = async (isOurs: () => boolean, options: PullOptions): Promise<void> => {
    // Each round reads the store again, because the page before has moved the cursors there. The
    // limit ends a long backlog for now; the next pull goes on from the stored page cursor.
    for (let page = 0; page < PAGES_AT_ONCE; page += 1) {
      const state = get();
      if (!isOurs() || !state.automationEngineAvailable || !state.automationEventPollingReady) return;
      const isWanted = followLoads();
      try {
        const isDone = await pullPage(state, isWanted, options);
        if (isDone) return;
      } catch (failure) {
        // A failure is shown only if the store is still the very object from before the request,
        // so it can't cover anything newer.
        if (isWanted() && get() === state) set({ error: crmErrorText(failure) });
        return;
      }
    }
  };

  /** Gives whether there is nothing more to ask for. */
  const pullPage = async (
    asked: CrmFields,
    isWanted: () => boolean,
    { reloadOnSuccess = false }: PullOptions,
  ): Promise<boolean> => {
    const { automationEventCursor: cursor, automationEventPageCursor: pageCursor } = asked;
    const answer = await crmBackend.listAutomationEventsSince(cursor, pageCursor);
    const state = get();
    // Moved cursors mean that the answer belongs to an older place, and storing it would set them
    // back.
    const isMoved = state.automationEventCursor !== cursor || state.automationEventPageCursor !== pageCursor;
    if (!isWanted() || isMoved) return true;
    const known = new Set(state.events.map(({ id }) => id));
    const events = answer.events.filter(({ id }) => !known.has(id));
    const cursors = cursorsAfter(state, answer);
    const isSame = Object.entries(cursors).every(([name, value]) => state[name as keyof typeof cursors] === value);
    // Without this stop, an answer that brings nothing and moves nothing would be asked for again
    // in every remaining round.
    if (events.length === 0 && isSame) return true;

    let reloaded: Partial<CrmFields> = {};
    if (reloadOnSuccess && events.some(({ payload }) => payload['status'] === 'success')) {
      // It is asked for again with the next look.
      if (isCrmBusy(state)) return true;
      const snapshot = await crmBackend.list();
      // The snapshot may be older than what was set during this second wait. Leaving here keeps
      // the cursors unmoved, so the same events come again.
      if (!isWanted() || get() !== state) return true;
      reloaded = { ...applyCrmSnapshot(snapshot), error: null };
    }
    notifyFailedAutomationRuns(events);
    // Events and cursors are set together and last, so they hold over those of the snapshot.
    set({ ...reloaded, ...shownEvents(state, events, reloaded.events), ...cursors });
    return answer.isDone;
  };

  return (options = {}) => {
    // Callers for the same account share one pull; the options of whoever comes later have no
    // effect on it.
    if (running?.isOurs()) return running.end;
    const isOurs = followAccount();
    const end = pull(isOurs, options).finally(() => {
      // After a change of account a newer pull may stand here, which the end of the old one must
      // not clear.
      if (running?.end === end) running = null;
    });
    running = { isOurs, end };
    return end;
  };
}

function shownEvents(
  { events }: CrmFields,
  found: readonly CrmCardEvent[],
  reloaded: readonly CrmCardEvent[] = [],
): Partial<CrmFields> {
  if (found.length === 0) return {};
  return withinWindow(mergeEvents(events, found, reloaded));
}

function cursorsAfter(state: CrmFields, { isDone, continueCursor, watermark }: CrmAutomationEventPage) {
  const { automationEventCursor: cursor, automationEventPageWatermark } = state;
  // With cursor 100, a first page with watermark 140 that isn't done leaves the cursor at 100 and
  // keeps 140. If the last page then says 130, the cursor becomes 140, so it never goes back.
  const latest = Math.max(automationEventPageWatermark, watermark, cursor);
  return isDone
    ? { automationEventCursor: latest, automationEventPageCursor: null, automationEventPageWatermark: latest }
    : {
        automationEventCursor: cursor,
        automationEventPageCursor: textOrNull(continueCursor),
        automationEventPageWatermark: latest,
      };
}
