/** Makes a whole card out of whatever is stored of one. */
import { fieldsOf, finiteNumber, isRecord, numberFrom, oneOf, textOrNull, trimmedText } from '@/domain/unknown-value';
import { CRM_COUNTRIES, CRM_CURRENCIES, type CrmCountry, DEFAULT_FLOW_ID } from './crm-constants';
import { normalizeCustomFields } from './field-configs';
import type { CrmFlow, CrmLead } from './flow-records';
import { isoDateOrNull, percentFrom } from './primitives';

const MOST_TAGS = 12;

interface CardOptions {
  /** By default a card without a name is none. */
  readonly allowBlankName?: boolean;
}

/**
 * Null for what isn't a record or, unless allowed, has no name. All other gaps get a default, so
 * one damaged field doesn't cost the card.
 */
export function normalizeCrmLead(raw: unknown, { allowBlankName = false }: CardOptions = {}): CrmLead | null {
  const card = fieldsOf(raw);
  const text = (name: string) => trimmedText(card[name]);
  if (!isRecord(raw) || (!allowBlankName && !text('name'))) return null;

  const requestId = text('requestId');
  // An unknown code gives the first country of the list. The country is settled early because it
  // also supplies the currency when the stored one is unknown.
  const country = CRM_COUNTRIES.find(({ code }) => code === card['country']) ?? CRM_COUNTRIES[0];
  const createdAt = text('createdAt') || new Date().toISOString();
  const revenue = numberFrom(card['expectedRevenue']) ?? 0;
  // Null is a value of its own and is kept, while undefined leaves the field out of the card
  // altogether.
  const probability = card['probability'] === null ? null : percentFrom(card['probability']);
  // Numbers are brought into range: a cycleCount of 2.7 becomes 2 and one of -1 becomes 0, as does
  // a negative revenue. A missing id is made from the present time, so it differs between
  // readings.
  return {
    id: text('id') || `crm-${Date.now()}`,
    ...(requestId && { requestId }),
    userId: text('userId'),
    flowId: text('flowId') || DEFAULT_FLOW_ID,
    name: text('name'),
    company: text('company'),
    trackingStatus: trackingStatusOf(card['trackingStatus']),
    nextStepTaskId: text('nextStepTaskId') || null,
    cycleCount: Math.max(0, Math.floor(finiteNumber(card['cycleCount']) ?? 0)),
    phone: text('phone'),
    country: country.code satisfies CrmCountry,
    email: text('email'),
    address: text('address'),
    note: text('note'),
    stage: text('stage') || 'lead',
    generatedAt: isoDateOrNull(card['generatedAt']),
    createdAt,
    updatedAt: text('updatedAt') || createdAt,
    expectedRevenue: Math.max(0, revenue),
    currency: oneOf(CRM_CURRENCIES, card['currency'], country.defaultCurrency),
    revenueKind: oneOf(['one_time', 'recurring'], card['revenueKind'], 'one_time'),
    billingCadence: oneOf(['weekly', 'biweekly', 'monthly', 'quarterly', 'annual'], card['billingCadence'], 'monthly'),
    ...(probability !== undefined && { probability }),
    expectedCloseDate: isoDateOrNull(card['expectedCloseDate']) ?? '',
    tags: tagsOf(card['tags']),
    source: text('source'),
    origin: text('origin') || 'manual',
    lastActivityAt: isoDateOrNull(card['lastActivityAt']),
    nextActivityId: text('nextActivityId') || null,
    lostReason: text('lostReason'),
    orderIndex: finiteNumber(card['orderIndex']) ?? 0,
    customFields: normalizeCustomFields(card['customFields']),
    cover: textOrNull(card['cover']) || null,
    icon: textOrNull(card['icon']) || null,
    archivedAt: isoDateOrNull(card['archivedAt']),
    deletedAt: isoDateOrNull(card['deletedAt']),
  };
}

export function trackingStatusOf(value: unknown): CrmLead['trackingStatus'] {
  return oneOf(['active', 'paused', 'completed'], value, 'active');
}

function tagsOf(value: unknown): string[] {
  const tags = Array.isArray(value) ? value.map(trimmedText) : [];
  // Doubles and empty texts go before the cut, so they don't take up any of the places: ['a', '',
  // 'a', 'b'] gives ['a', 'b']. The first of equal tags keeps its place.
  return [...new Set(tags)].filter((tag) => tag !== '').slice(0, MOST_TAGS);
}

/** The card in the first stage of its flow, when its own stage isn't there any more. */
export function reconcileLeadStage(card: CrmLead, flows: readonly CrmFlow[]): CrmLead {
  // A flow that is missing or deleted gives no stages, and the card then stays as it is.
  const stages = flows.find(({ id, deletedAt }) => id === card.flowId && deletedAt === null)?.stages ?? [];
  const [first] = stages;
  // Gives back the same object if nothing has to change, and otherwise a copy; the card handed in
  // isn't altered.
  return !first || stages.some(({ id }) => id === card.stage) ? card : { ...card, stage: first.id };
}

/** Newest first by when it left the lists. Rows of the backend and of the client are taken alike. */
export function sortByArchivedNewestFirst<Row extends { readonly id: string }>(rows: readonly Row[]): Row[] {
  // Works out each time once before sorting and leaves the given list as it was. With equal times
  // the higher id comes first, "b" before "a", so the order doesn't depend on how the rows came
  // in.
  return rows
    .map((row) => ({ row, time: leavingTime(row) }))
    .toSorted((a, b) => b.time - a.time || (a.row.id < b.row.id ? 1 : -1))
    .map(({ row }) => row);
}

/**
 * Takes the first time that is neither null nor undefined: archived, then deleted, then changed,
 * then created. A row with archivedAt null and a deletedAt is thus placed by its deletion.
 */
function leavingTime(row: object): number {
  const fields = fieldsOf(row);
  const time =
    fields['archivedAt'] ??
    fields['archived_at'] ??
    fields['deletedAt'] ??
    fields['updatedAt'] ??
    fields['updated_at'] ??
    fields['createdAt'];
  // Numbers are taken as they are, and texts are parsed. What can't be read would be NaN, which no
  // sorting can compare, so it becomes 0 and goes to the end.
  return typeof time === 'number' ? time : Date.parse(String(time)) || 0;
}
