/** Reads what rows of the reactive backend share: ids, texts and times. */
import { numberFrom, textOrNull, type UnknownRecord } from '@/domain/unknown-value';

export function recordId(row: UnknownRecord): string {
  const id = row['_id'] ?? row['id'];
  return typeof id === 'string' || typeof id === 'number' ? String(id) : '';
}

/** Empty where there is none. */
export function rowText(value: unknown): string {
  return textOrNull(value) ?? '';
}

/** Texts are dates already. A time that is missing, or that no calendar has, is the epoch. */
export function toIsoDate(value: unknown): string {
  if (typeof value === 'string') return value;
  const date = new Date(numberFrom(value) ?? 0);
  return (Number.isNaN(date.getTime()) ? new Date(0) : date).toISOString();
}

export function toIsoDateOrNull(value: unknown): string | null {
  return value === null || value === undefined ? null : toIsoDate(value);
}

/** Fields that hold null stay: they tell the backend to empty something. */
export function withoutUndefined<Fields extends object>(
  fields: Fields,
): { [Name in keyof Fields]: Exclude<Fields[Name], undefined> } {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as {
    [Name in keyof Fields]: Exclude<Fields[Name], undefined>;
  };
}
