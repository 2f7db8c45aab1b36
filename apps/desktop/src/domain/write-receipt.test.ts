import { expect, test } from 'vitest';
import { isWriteConfirmed, normalizeWriteReceipt } from './write-receipt';

test.each([
  [{ applied: true, persisted: true, verified: true }, 'verified', true],
  [{ applied: true, persisted: true, verified: 1 }, 'persisted', false],
  [{ applied: true }, 'applied', false],
  [{ error: 'refused' }, 'rejected', false],
  [{ applied: true, persisted: true, verified: true, error: 'late' }, 'verified', false],
  [{ status: 'own' }, 'own', false],
  [{}, 'proposed', false],
])('%o is %s', (record, status, isConfirmed) => {
  const receipt = normalizeWriteReceipt(record);
  expect([receipt.status, isWriteConfirmed(receipt)]).toEqual([status, isConfirmed]);
});
