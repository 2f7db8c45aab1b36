/** Makes whole activities and events of a card out of whatever is stored of them. */
import { fieldsOf, isRecord, oneOf, trimmedText } from '@/domain/unknown-value';
import { CRM_ACTIVITY_TYPES, CRM_CARD_EVENT_TYPES } from './crm-constants';
import type { CrmActivity, CrmCardEvent } from './flow-records';
import { isoDateOrNull } from './primitives';

export function normalizeCrmActivity(raw: unknown): CrmActivity | null {
  const activity = fieldsOf(raw);
  const text = (name: string) => trimmedText(activity[name]);
  if (!text('leadId') || !text('summary')) return null;
  // Without a stored time this is the present, so reading the same data later gives another one.
  const createdAt = text('createdAt') || new Date().toISOString();
  // Needed before the due date: without a readable one, an activity with a task gets an empty
  // text, and one without a task is due at createdAt.
  const taskId = text('taskId') || null;
  return {
    id: text('id') || `crm-act-${Date.now()}`,
    leadId: text('leadId'),
    type: oneOf(CRM_ACTIVITY_TYPES, activity['type'], 'todo'),
    summary: text('summary'),
    note: text('note'),
    dueAt: isoDateOrNull(activity['dueAt']) ?? (taskId ? '' : createdAt),
    status: oneOf(['planned', 'done', 'canceled'], activity['status'], 'planned'),
    completedAt: isoDateOrNull(activity['completedAt']),
    createdAt,
    updatedAt: text('updatedAt') || createdAt,
    taskId,
    meetingMode: oneOf(['in_person', 'virtual', null], activity['meetingMode'], null),
    deletedAt: isoDateOrNull(activity['deletedAt']),
  };
}

/**
 * Needs only the card, not a note. An event of unknown type is kept as "lead_updated", and
 * occurredAt falls back to createdAt.
 */
export function normalizeCrmCardEvent(raw: unknown): CrmCardEvent | null {
  const event = fieldsOf(raw);
  const text = (name: string) => trimmedText(event[name]);
  if (!text('leadId')) return null;
  const createdAt = text('createdAt') || new Date().toISOString();
  // Anything but a record is replaced by an empty one, so that readers can look up fields without
  // checking.
  const { payload } = event;
  return {
    id: text('id') || `crm-event-${Date.now()}`,
    leadId: text('leadId'),
    type: oneOf(CRM_CARD_EVENT_TYPES, event['type'], 'lead_updated'),
    note: text('note'),
    payload: isRecord(payload) ? payload : {},
    occurredAt: text('occurredAt') || createdAt,
    createdAt,
    deletedAt: isoDateOrNull(event['deletedAt']),
  };
}
