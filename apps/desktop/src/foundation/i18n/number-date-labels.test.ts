/*
 * Pins down how typed numbers are read, how written ones survive being read again, and how times
 * are worded around midnight. The time tests share one fixed "now" and name their zone wherever a
 * label depends on it, so neither the clock nor the zone of the computer affects them.
 */
import { expect, test } from 'vitest';
import { UI_LOCALE_META } from './ui-locale-meta';
import {
  formatCrmDateTime,
  formatLocaleNumber,
  formatRelativeTime,
  isUntitledTitle,
  parseLocaleNumber,
} from './number-date-labels';

// A single separator before exactly three digits marks thousands, so "1,234" is 1234, but a group
// can't begin with zero, so "0,123" is a decimal. In "1.234,567.8" the last separator is the
// point; dropping the comma leaves "1.234567.8", whose two points make it null. A blank gives null
// and not the 0 that Number('') would return.
test.each<[string, number | null]>([
  ['1.234,5', 1234.5],
  ['1,234.5', 1234.5],
  ['1234,5', 1234.5],
  [' 1 234,5 ', 1234.5],
  ['1,234', 1234],
  ['-12.345.678', -12_345_678],
  ['1.234.567,8', 1_234_567.8],
  ['0,123', 0.123],
  ['1.23', 1.23],
  ['+5', 5],
  ['1.2.3', null],
  ['1,2,3', null],
  ['1.234,567.8', null],
  ['0x10', null],
  ['12 apples', null],
  [' ', null],
])('“%s” is read as %s', (written, number) => expect(parseLocaleNumber(written)).toBe(number));

test('a number that was written reads as the same one, in every language', () => {
  // Without the added zero, "-1,234" would be read back as -1234. The number 1234.5 needs none,
  // having four digits before its comma.
  expect([-1.234, 0.123, 1234.5, 1234].map((number) => formatLocaleNumber(number))).toEqual([
    '-1,2340',
    '0,123',
    '1234,5',
    '1234',
  ]);
  // 0.1 + 0.2 and 1 / 3 need all their decimals to come back as the identical number, which
  // rounding to a few places would break.
  const numbers = [0, 7, -1.234, 12.345, 999.999, -0.5, 1234.567, 1e15, 0.1 + 0.2, 1 / 3];
  // Swedish and Persian are added for their signs: Swedish has a minus that differs from the
  // hyphen on the keyboard, and Persian has digits of its own.
  for (const { intl } of [...UI_LOCALE_META, { intl: 'sv' }, { intl: 'fa' }]) {
    expect(numbers.map((number) => parseLocaleNumber(formatLocaleNumber(number, intl)))).toEqual(numbers);
  }
});

/**
 * Ten minutes past midnight on 10 March in Madrid, but still 9 March in UTC and New York.
 */
const now = Date.parse('2027-03-10T00:10:00+01:00');

// The row at 22:50Z is 23:50 of the day before in Madrid, yet minutes win over "Yesterday" while
// less than an hour has passed. The two rows around 23:00Z on 31 December fall on either side of
// the Madrid new year: 22:59Z still belongs to 2026 and shows its year, 23:01Z is already 2027 and
// leaves it out.
test.each([
  ['2027-03-09T23:09:40Z', 'es', 'Ahora'],
  ['2027-03-09T22:50:00Z', 'es', 'hace 20m'],
  ['2027-03-09T20:05:00Z', 'en', 'Yesterday 9:05 PM'],
  ['2027-03-10T08:30:00Z', 'es', 'Hoy 9:30'],
  ['2027-03-11T08:30:00Z', 'en', 'Tomorrow 9:30 AM'],
  ['2027-03-07T08:30:00Z', 'es', 'domingo 9:30'],
  ['2027-03-12T08:30:00Z', 'en', 'Friday 9:30 AM'],
  ['2027-02-01T08:30:00Z', 'en', 'Feb 1, 9:30 AM'],
  ['2026-12-31T22:59:00Z', 'es', '31 dic 2026, 23:59'],
  ['2026-12-31T23:01:00Z', 'es', '1 ene, 0:01'],
  ['2027-03-09T08:30:00Z', 'fr', 'Hier 9:30'],
  ['no time', 'en', ''],
])('%s is told in %s as “%s”', (time, language, label) =>
  // Browsers part the clock from its "AM" by a narrow blank.
  expect(formatRelativeTime(time, language, 'Europe/Madrid', now).replace('\u202f', ' ')).toBe(label),
);

// 185 minutes have passed, which rounds down to 3 hours. The same moment is "Yesterday" in the
// Madrid row above, since there midnight lies in between.
test('hours are counted while it is the same day', () => {
  const told = (timeZone: string) => formatRelativeTime('2027-03-09T20:05:00Z', 'en', timeZone, now);
  expect([told('America/New_York'), told('UTC')]).toEqual(['3h ago', '3h ago']);
});

test('a time stands with its date in the zone that is asked for', () => {
  // Unlike the relative form, this one gives the year even when it is the current one.
  expect(formatCrmDateTime('2026-12-31T23:01:00Z', 'es', 'Europe/Madrid')).toBe('1 ene 2027, 0:01');
  expect(formatCrmDateTime('', 'es')).toBe('');
});

test('a title that only the app gave is none', () => {
  // The third title spells its "í" as an i followed by a combining accent; it matches because the
  // title is normalized to NFC first.
  expect(['Untitled', 'SIN TITULO', ' Sin Ti\u0301tulo (3) '].filter(isUntitledTitle)).toHaveLength(3);
  // An empty or null title doesn't count as untitled here, and a suffix in parentheses must
  // consist of digits.
  expect(['', 'Untitled plans', 'Untitled (a)', null].filter(isUntitledTitle)).toEqual([]);
});
