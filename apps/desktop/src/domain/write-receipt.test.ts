/*
 * Runs one table of outcomes through both functions, so that the status and the yes-or-no
 * confirmation are always checked against the same input.
 */
import { expect, test } from 'vitest';
import { isWriteConfirmed, normalizeWriteReceipt, type WriteOutcome } from './write-receipt';

const NOTHING = { applied: false, persisted: false, verified: false };

// The two answers can part: an error beside three true flags leaves the status 'verified', yet
// nothing is confirmed. A status already given outweighs the error.
test.each<[WriteOutcome, status: string, isConfirmed: boolean]>([
  [{ applied: true, persisted: true, verified: true }, 'verified', true],
  [{ applied: true, persisted: true, verified: true, error: 'late' }, 'verified', false],
  [{ applied: true, persisted: true, verified: false }, 'persisted', false],
  [{ applied: true, persisted: false, verified: true }, 'applied', false],
  [{ ...NOTHING, error: 'no room' }, 'rejected', false],
  [{ ...NOTHING, verified: true }, 'proposed', false],
  [{ ...NOTHING, error: 'no room', status: 'proposed' }, 'proposed', false],
])('%j is %s', (outcome, status, isConfirmed) => {
  expect(normalizeWriteReceipt(outcome)).toEqual({ ...outcome, status });
  expect(isWriteConfirmed(outcome)).toBe(isConfirmed);
});
