/** How the backend's records of flows and cards become the client's. */
import { fieldsOf, numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import { recordId, toIsoDateOrNull } from '@/foundation/cloud/backend/row-values';
import type { CrmActivity, CrmCardEvent, CrmFlow, CrmLead } from './flow-records';
import { normalizeCrmActivity, normalizeCrmCardEvent } from './normalize-activity';
import { normalizeCrmLead } from './normalize-card';
import { normalizeCrmFlow } from './normalize-flow';

export function leadFromBackend(value: unknown): CrmLead | null {
  // CHANGE_DATES is declared further down. That works because it is read when the function runs,
  // after the module has loaded.
  const dates = ['generatedAt', 'expectedCloseDate', 'lastActivityAt', 'archivedAt', 'deletedAt', ...CHANGE_DATES];
  return normalizeCrmLead(withIsoDates(value, dates), { allowBlankName: true });
}

export function flowFromBackend(value: unknown): CrmFlow | null {
  return normalizeCrmFlow(withIsoDates(value, ['deletedAt', ...CHANGE_DATES]));
}

export function activityFromBackend(value: unknown): CrmActivity | null {
  return normalizeCrmActivity(withIsoDates(value, ['dueAt', 'completedAt', 'deletedAt', ...CHANGE_DATES]));
}

export function eventFromBackend(value: unknown): CrmCardEvent | null {
  const { leadId, type, eventType, note, payload, createdAt, deletedAt } = fieldsOf(value);
  // The type may come as type or eventType, and is settled first because happenedAt depends on it.
  // The time is worked out next, while the dates are still in the backend's form, and converted
  // last.
  const event = { ...fieldsOf(value), leadId, type: type ?? eventType, note, payload, createdAt, deletedAt };
  const occurredAt = happenedAt(event);
  return normalizeCrmCardEvent(withIsoDates({ ...event, occurredAt }, ['occurredAt', 'createdAt', 'deletedAt']));
}

const CHANGE_DATES = ['createdAt', 'updatedAt'] as const;

function withIsoDates(value: unknown, dates: readonly string[]): UnknownRecord {
  const record = fieldsOf(value);
  // Each listed date is set, with null for one that is missing, empty or 0. The id is spread last
  // so that it replaces whatever id the record had.
  const converted = dates.map((name) => [name, toIsoDateOrNull(record[name] || null)]);
  return { ...record, ...Object.fromEntries(converted), id: recordId(record) };
}

const HOUR_MS = 3_600_000;

/** A card that was made on some day, at no time of that day, was made when its event was written, if that is the same day. */
function happenedAt({ type, occurredAt, createdAt }: UnknownRecord): unknown {
  const [day, written] = [numberFrom(occurredAt), numberFrom(createdAt)];
  const isDay = type === 'lead_created' && day !== undefined && day % (24 * HOUR_MS) === 0;
  // A calendar day begins 14 hours before midnight UTC in the easternmost time zone and ends 36
  // hours after it in the westernmost. A card dated 2 January and written at 10:00 UTC that day
  // gets 10:00; one written three days later keeps midnight.
  const isSameDay = isDay && written !== undefined && written >= day - 14 * HOUR_MS && written < day + 36 * HOUR_MS;
  return isSameDay ? written : (occurredAt ?? createdAt);
}

/**
 * A value that isn't a list gives an empty one, and rows that read returns null for are left out,
 * so one unreadable row doesn't spoil the others.
 */
export function rowsFrom<Row>(list: unknown, read: (value: unknown) => Row | null): Row[] {
  return Array.isArray(list) ? list.flatMap((value: unknown) => read(value) ?? []) : [];
}
