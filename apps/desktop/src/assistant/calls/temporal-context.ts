/** Tells a model which day it is for the person, so that "yesterday" and the age of what it finds are right. */
import { isTimeZone } from '@quenvarlis/api-client';

interface TemporalContext {
  /** "2026-01-04" */
  readonly date: string;
  /** In English. */
  readonly weekday: string;
  readonly timeZone: string;
  /** "UTC-05:00" */
  readonly offset: string;
}

export function resolveTemporalContext(moment = new Date(), zone = localTimeZone()): TemporalContext {
  // Systems name zones that browsers don't know.
  const timeZone = isTimeZone(zone) ? zone : 'UTC';
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    weekday: 'long',
    timeZoneName: 'longOffset',
  });
  const parts = new Map(format.formatToParts(moment).map(({ type, value }) => [type, value]));
  const part = (type: Intl.DateTimeFormatPartTypes) => parts.get(type) ?? '';
  return {
    date: `${part('year')}-${part('month')}-${part('day')}`,
    weekday: part('weekday'),
    timeZone,
    offset: part('timeZoneName').replace(/^GMT$/, 'GMT+00:00').replace('GMT', 'UTC'),
  };
}

export function localTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
}

function temporalContextText(moment?: Date, zone?: string): string {
  const { date, weekday, timeZone, offset } = resolveTemporalContext(moment, zone);
  return [
    `Current date: ${date} (${weekday}). The person's time zone: ${timeZone} (${offset}).`,
    'Resolve relative dates such as today, yesterday, this week or latest against this date, not against your training data.',
    'Before presenting web results as current, compare their publication dates with it and state plainly when they are older than the request.',
  ].join('\n');
}

export function withTemporalContext(system: string, moment?: Date, timeZone?: string): string {
  const context = temporalContextText(moment, timeZone);
  return system.trim() === '' ? context : `${system}\n\n${context}`;
}
