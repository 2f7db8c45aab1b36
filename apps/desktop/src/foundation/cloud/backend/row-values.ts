/** Reads what rows of the reactive backend share: ids and times. */
import type { UnknownRecord } from '@/domain/unknown-value';

export function recordId(row: UnknownRecord): string {
  const id = row['_id'] ?? row['id'];
  return typeof id === 'string' || typeof id === 'number' ? String(id) : '';
}

/** Texts are dates already; a missing time is the epoch. */
export function toIsoDate(value: string | number | null | undefined): string {
  return typeof value === 'string' ? value : new Date(value ?? 0).toISOString();
}

export function toIsoDateOrNull(value: string | number | null | undefined): string | null {
  return value === null || value === undefined ? null : toIsoDate(value);
}

/** Fields that hold null stay: they tell the backend to empty something. */
export function withoutUndefined<Fields extends object>(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;
}
