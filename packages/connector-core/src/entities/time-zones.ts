/** Names of time zones, as callers and this platform give them. */
import { isTimeZone } from '@quenvarlis/api-client';

const LONGEST_NAME = 64;

/** Undefined for what this platform can't format dates for. */
export function validTimeZone(value: unknown): string | undefined {
  const timeZone = typeof value === 'string' ? value.trim() : '';
  return timeZone && timeZone.length <= LONGEST_NAME && isTimeZone(timeZone) ? timeZone : undefined;
}

/** That of the device or server on which this runs. */
export function systemTimeZone(): string | undefined {
  return validTimeZone(new Intl.DateTimeFormat().resolvedOptions().timeZone);
}
