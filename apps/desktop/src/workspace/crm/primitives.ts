/** How the values of a stored CRM record are read: nothing that comes from outside is taken as it is. */
import { finiteNumber, numberFrom, trimmedText } from '@/domain/unknown-value';

/** The canonical form of a date; null for what is none. */
export function isoDateOrNull(value: unknown): string | null {
  const time = Date.parse(trimmedText(value));
  return Number.isNaN(time) ? null : new Date(time).toISOString();
}

/** A text between 0 and 100 counts, too; undefined for what is no number. */
export function percentFrom(value: unknown): number | undefined {
  const number = numberFrom(value);
  return number === undefined ? undefined : Math.min(100, Math.max(0, number));
}

export function positiveNumber(value: unknown): number | undefined {
  const number = finiteNumber(value);
  return number !== undefined && number > 0 ? number : undefined;
}

export function textOrUndefined(value: unknown): string | undefined {
  return trimmedText(value) || undefined;
}

/** A text that isn't blank, as it was given. */
export function nonBlankText(value: unknown): string | undefined {
  return trimmedText(value) ? String(value) : undefined;
}
