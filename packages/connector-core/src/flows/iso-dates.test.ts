/*
 * Holds requireIsoDates to one dueAt at a time: text with a zone or empty comes back unchanged,
 * local text becomes a moment of this device's clock, and February 30 throws. The expected local
 * moments are computed, so they hold in any zone.
 */
import { expect, test } from 'vitest';
import { requireIsoDates } from './iso-dates';

test.each([
  ['2027-02-28T15:00:00+02:00', '2027-02-28T15:00:00+02:00'],
  ['2027-02-28T15:00', new Date(2027, 1, 28, 15).toISOString()],
  ['2027-02-28', new Date(2027, 1, 28).toISOString()],
  ['2027-02-30', undefined],
  ['', ''],
])('what is due at "%s" is due at one moment everywhere', (dueAt, moment) => {
  const read = () => requireIsoDates({ dueAt });
  if (moment === undefined) expect(read).toThrow('must be a date');
  else expect(read()).toEqual({ dueAt: moment });
});
