/** Follows the times of changes of tags, and asks what changed. */
import { backendQuery } from '@/foundation/cloud/backend/backend-client';
import { reportError } from '@/foundation/failures/report-error';
import type { CrmPorts } from '../store/crm-state';
import { applyTagChanges, readTagChanges } from './tag-changes';

/** Brings changes of tags to the cards. What happened before the first head is in the cards already. */
export function tagWatch({ get, set }: CrmPorts, fetchCrm: () => Promise<void>, isStopped: () => boolean) {
  let known: number | undefined;
  let latest = 0;
  let isRunning = false;

  const pull = async (after: number): Promise<number> => {
    const page = readTagChanges(await backendQuery('tags:listTagChangesSince', { after }));
    if (isStopped()) return after;
    if (!page.complete) await fetchCrm();
    else if (page.changes.length > 0) {
      const { leads } = get();
      const changed = leads.map((lead) => {
        const tags = applyTagChanges(lead.tags, page.changes);
        return tags === lead.tags ? lead : { ...lead, tags };
      });
      if (changed.some((lead, index) => lead !== leads[index])) set({ leads: changed });
    }
    return Math.max(after, page.at);
  };

  const catchUp = async (from: number): Promise<void> => {
    isRunning = true;
    try {
      let before;
      do {
        before = known ?? from;
        known = await pull(before);
      } while (!isStopped() && known > before && known < latest);
    } catch (failure) {
      // The next head tries again.
      if (!isStopped()) reportError('crm.tagChanges', failure);
    } finally {
      isRunning = false;
    }
  };

  return {
    follow(watermark: number): void {
      latest = watermark;
      if (known === undefined) known = watermark;
      else if (watermark > known && !isRunning) void catchUp(known);
    },
  };
}
