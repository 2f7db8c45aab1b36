/** Finds a card that the store of flows may not know yet, as when the assistant has just made it. */
import { describeError } from '@/foundation/failures/technical-text';
import { crmBackend } from '@/workspace/crm/crm-backend';
import { useCrmStore } from '@/workspace/crm/crm-store';
import type { CrmLead } from '@/workspace/crm/flow-records';

const isLive = ({ deletedAt, archivedAt }: CrmLead) => !deletedAt && !archivedAt;

export async function findLiveFlowCard(id: string): Promise<CrmLead | undefined> {
  const { syncChangedCards, fetchCrm } = useCrmStore.getState();
  const known = () => useCrmStore.getState().leads.find((card) => card.id === id && isLive(card));
  const card = known();
  if (card) return card;
  const stored = await crmBackend.getLead(id).catch((failure: unknown) => {
    // The backend refuses an id that can't be one.
    if (/not found|validator/i.test(describeError(failure))) return null;
    throw failure;
  });
  if (!stored || !isLive(stored)) return undefined;
  if (!(await syncChangedCards([id]))) await fetchCrm();
  return known();
}
