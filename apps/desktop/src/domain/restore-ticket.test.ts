/*
 * Takes one ticket through a restore and a reset in turn, so the order of the calls matters.
 */
import { expect, test } from 'vitest';
import { createRestoreTicket } from './restore-ticket';

test('what was restored while a list was on its way stays out of that list, and of no later one', () => {
  const { ticket, restored, fresh, reset } = createRestoreTicket();
  const rows = [{ id: 'x' }, { id: 'y' }];
  const before = ticket();
  restored(['x']);
  expect(fresh(rows, before)).toEqual([{ id: 'y' }]);
  expect(fresh(rows, ticket())).toEqual(rows);
  reset();
  // With nothing remembered, `fresh` returns the very array it got, hence `toBe`.
  expect(fresh(rows, before)).toBe(rows);
});
