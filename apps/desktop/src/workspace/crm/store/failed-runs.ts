/** Tells the person of an automation that failed: once, however often the backend brings the event. */
import { textOrNull } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/workspace/translate';
import type { CrmCardEvent } from '../flow-records';

const MOST_REMEMBERED = 2_000;
const remembered = new Set<string>();

export function notifyFailedAutomationRuns(events: readonly CrmCardEvent[]): void {
  for (const { payload, note } of rememberFailedRuns(events)) {
    const rule = textOrNull(payload['ruleId']) ?? 'unknown';
    useNotificationsStore.getState().pushError({
      message: translateNow('crm.automation.failureTitle'),
      detail: textOrNull(payload['error']) ?? note,
      context: `crm.automation.${rule}`,
      source: 'backend',
    });
  }
}

/** Gives those that weren't known. */
export function rememberFailedRuns(events: readonly CrmCardEvent[]): readonly CrmCardEvent[] {
  const unknown = events.filter(
    ({ id, type, payload }) => type === 'automation_run' && payload['status'] === 'failed' && !remembered.has(id),
  );
  for (const { id } of unknown) {
    remembered.add(id);
    const [oldest] = remembered;
    if (remembered.size > MOST_REMEMBERED && oldest !== undefined) remembered.delete(oldest);
  }
  return unknown;
}

/** For a change of account. */
export function forgetFailedRuns(): void {
  remembered.clear();
}
