/** Runs the one kind of automation that is known here: a card that enters a stage goes on to another one. */
import type { Database } from '../database';
import { addEvent, cardOf, cardsOf, liveFlow } from './stored-crm';

export function runStageAutomations(db: Database, cardId: string): void {
  const card = cardOf(db, cardId);
  const { automations = [], stages } = liveFlow(db, card.flowId);
  for (const { id: ruleId, enabled, trigger, action } of automations) {
    const isMeant = enabled && trigger.type === 'stage_entered' && trigger.stageIds?.includes(card.stage);
    if (!isMeant || action.type !== 'move_stage') continue;
    const target = stages.find(({ id }) => id === action.stageId);
    if (target) cardsOf(db).patch(cardId, { stage: target.id });
    const outcome = target ? { status: 'success' } : { status: 'failed', error: 'The stage of the automation is gone' };
    addEvent(db, cardId, 'automation_run', '', { ruleId, ...outcome });
  }
}
