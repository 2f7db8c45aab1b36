/**
 * Numbers as people type them, and times as people say them. A number is read alike in every language, so one that was written
 * here always reads as the same number again.
 */
import { intlLocale } from './locales';

// Numbers

/** Takes a comma or a point before the decimals, and the other one, or either alone, between groups of three digits. */
export function parseLocaleNumber(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'string') return null;
  const plain = withDecimalPoint(value.replace(/\s/g, '').replace('−', '-'));
  return /^[+-]?(?:\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null;
}

function withDecimalPoint(written: string): string {
  if (/^[+-]?[1-9]\d{0,2}(?:(?:\.\d{3})+|(?:,\d{3})+)$/.test(written)) return written.replace(/[.,]/g, '');
  const isComma = written.lastIndexOf(',') > written.lastIndexOf('.');
  return isComma ? written.replaceAll('.', '').replace(',', '.') : written.replaceAll(',', '');
}

export function formatLocaleNumber(value: number, locale = 'es'): string {
  const format = new Intl.NumberFormat(locale, {
    useGrouping: false,
    maximumFractionDigits: 20,
    numberingSystem: 'latn',
  });
  // Some languages have a minus of their own, which no keyboard types, or an unseen mark in front of it.
  const written = format
    .formatToParts(value)
    .map((part) => (part.type === 'minusSign' ? '-' : part.type === 'literal' ? '' : part.value))
    .join('');
  // Three decimals would read as a group of thousands.
  return /^-?[1-9]\d{0,2}[.,]\d{3}$/.test(written) ? `${written}0` : written;
}

// Times

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;

/** A time in few words: "3h ago", "Yesterday 18:20", "Mar 4, 9:05". Empty for a text that is no time. */
export function formatRelativeTime(isoText: string, uiLanguage: string, timeZone?: string, now = Date.now()): string {
  const time = Date.parse(isoText);
  if (Number.isNaN(time)) return '';
  const say = wordsOf(uiLanguage);
  const format = (options: Intl.DateTimeFormatOptions) =>
    dateFormat(intlLocale(uiLanguage), { ...options, timeZone }).format(time);
  const clock = format({ hour: 'numeric', minute: '2-digit' });

  const passed = now - time;
  const minutes = Math.floor(passed / MINUTE_MS);
  const today = calendarDay(now, timeZone);
  const day = calendarDay(time, timeZone);
  const days = today.number - day.number;

  if (Math.abs(passed) < MINUTE_MS) return say.now;
  if (passed < 0 && days === 0) return `${say.today} ${clock}`;
  if (days === -1) return `${say.tomorrow} ${clock}`;
  if (passed > 0 && minutes < 60) return say.minutesAgo(minutes);
  if (days === 0) return say.hoursAgo(Math.floor(minutes / 60));
  if (days === 1) return `${say.yesterday} ${clock}`;
  if (Math.abs(days) < 7) return `${format({ weekday: 'long' })} ${clock}`;
  const year = day.year === today.year ? undefined : 'numeric';
  return `${format({ month: 'short', day: 'numeric', year })}, ${clock}`;
}

/** Empty for a text that is no time. */
export function formatCrmDateTime(isoText: string, uiLanguage: string, timeZone?: string): string {
  const time = Date.parse(isoText);
  if (Number.isNaN(time)) return '';
  const date = { month: 'short', day: 'numeric', year: 'numeric' } as const;
  return dateFormat(intlLocale(uiLanguage), { ...date, hour: 'numeric', minute: '2-digit', timeZone }).format(time);
}

/** The time of day alone: "18:05". */
export function formatClockTime(time: number, uiLanguage: string): string {
  return dateFormat(intlLocale(uiLanguage), { hour: '2-digit', minute: '2-digit' }).format(time);
}

interface TimeWords {
  readonly now: string;
  readonly today: string;
  readonly tomorrow: string;
  readonly yesterday: string;
  readonly minutesAgo: (minutes: number) => string;
  readonly hoursAgo: (hours: number) => string;
}

const SPANISH: TimeWords = {
  now: 'Ahora',
  today: 'Hoy',
  tomorrow: 'Mañana',
  yesterday: 'Ayer',
  minutesAgo: (minutes) => `hace ${minutes}m`,
  hoursAgo: (hours) => `hace ${hours}h`,
};
const ENGLISH: TimeWords = {
  now: 'Just now',
  today: 'Today',
  tomorrow: 'Tomorrow',
  yesterday: 'Yesterday',
  minutesAgo: (minutes) => `${minutes}m ago`,
  hoursAgo: (hours) => `${hours}h ago`,
};

function wordsOf(uiLanguage: string): TimeWords {
  if (uiLanguage === 'es') return SPANISH;
  if (uiLanguage === 'en') return ENGLISH;
  const locale = intlLocale(uiLanguage);
  const phrases = new Intl.RelativeTimeFormat(locale, { style: 'narrow', numeric: 'auto' });
  const opening = (count: number, unit: Intl.RelativeTimeFormatUnit) => {
    const [first = '', ...rest] = phrases.format(count, unit);
    return first.toLocaleUpperCase(locale) + rest.join('');
  };
  return {
    now: opening(0, 'second'),
    today: opening(0, 'day'),
    tomorrow: opening(1, 'day'),
    yesterday: opening(-1, 'day'),
    minutesAgo: (minutes) => phrases.format(-minutes, 'minute'),
    hoursAgo: (hours) => phrases.format(-hours, 'hour'),
  };
}

/** The day on the calendar of the zone, counted on from day to day, whatever its clocks do at night. */
function calendarDay(time: number, timeZone: string | undefined): { readonly number: number; readonly year: number } {
  const parts = dateFormat('en-US', { year: 'numeric', month: 'numeric', day: 'numeric', timeZone }).formatToParts(
    time,
  );
  const numberOf = (type: string) => Number(parts.find((part) => part.type === type)?.value);
  const year = numberOf('year');
  return { number: Date.UTC(year, numberOf('month') - 1, numberOf('day')) / DAY_MS, year };
}

const dateFormats = new Map<string, Intl.DateTimeFormat>();

/** Keeps each formatter, because making one takes far longer than using it. */
function dateFormat(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = `${locale} ${JSON.stringify(options)}`;
  const known = dateFormats.get(key);
  if (known) return known;
  const format = new Intl.DateTimeFormat(locale, options);
  dateFormats.set(key, format);
  return format;
}

// Titles

/** Whether nobody has given the note a title: it has none but what the app puts there, perhaps with a number. */
export function isUntitledTitle(title: string | null | undefined): boolean {
  return /^(?:untitled|sin t[ií]tulo)(?: \(\d+\))?$/i.test((title ?? '').normalize('NFC').trim());
}
