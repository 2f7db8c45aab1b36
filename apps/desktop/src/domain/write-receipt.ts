/** What came of a write that the assistant, or a review of its proposals, asked for. */
import type { UnknownRecord } from './unknown-value';

export interface WriteReceipt extends UnknownRecord {
  readonly status: string;
  readonly applied: boolean;
  readonly persisted: boolean;
  /** Read again after the write, and found as it was meant. */
  readonly verified: boolean;
}

export function normalizeWriteReceipt(record: UnknownRecord): WriteReceipt {
  const [applied, persisted, verified] = ['applied', 'persisted', 'verified'].map((name) => record[name] === true);
  const receipt = { applied: applied === true, persisted: persisted === true, verified: verified === true };
  const { status } = record;
  return { ...record, ...receipt, status: typeof status === 'string' ? status : statusOf(receipt, record['error']) };
}

function statusOf(receipt: Pick<WriteReceipt, 'applied' | 'persisted' | 'verified'>, error: unknown): string {
  if (receipt.applied && receipt.persisted) return receipt.verified ? 'verified' : 'persisted';
  if (receipt.applied) return 'applied';
  return error ? 'rejected' : 'proposed';
}

export function isWriteConfirmed(record: UnknownRecord): boolean {
  const { applied, persisted, verified } = record;
  return applied === true && persisted === true && verified === true && !record['error'];
}

export function newWriteOperationId(prefix = 'write'): string {
  return `${prefix}:${crypto.randomUUID()}`;
}
