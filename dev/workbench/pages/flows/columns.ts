/** The cards of a flow, stage by stage, in the order that the person gave them. */
import type { CrmFlow, CrmLead } from '@/workspace/crm/flow-records';

export function columnsOf({ id, stages }: CrmFlow, leads: readonly CrmLead[]): readonly (readonly CrmLead[])[] {
  const byStage = new Map<string, CrmLead[]>(stages.map((stage) => [stage.id, []]));
  for (const lead of leads) if (lead.flowId === id) byStage.get(lead.stage)?.push(lead);
  return [...byStage.values()].map((cards) => cards.toSorted((a, b) => a.orderIndex - b.orderIndex));
}
