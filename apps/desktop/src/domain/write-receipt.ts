/**
 * What became of a write that the assistant asked for: whether it was carried out, is kept, and was read back. The status
 * says the same in one word. Only a write that is all of it counts as confirmed.
 */

export type WriteStatus = 'proposed' | 'rejected' | 'applied' | 'persisted' | 'verified';

export interface WriteOutcome {
  readonly status?: WriteStatus;
  readonly applied: boolean;
  readonly persisted: boolean;
  readonly verified: boolean;
  readonly error?: string;
}

export interface WriteTarget {
  readonly kind: string;
  readonly id: string;
  readonly revisionBefore?: string | number;
  readonly revisionAfter?: string | number;
}

export interface WriteReceipt extends WriteOutcome {
  readonly operationId: string;
  readonly target: WriteTarget;
  /** Whether what was to be written can still be had, if it wasn't. */
  readonly recoveryKept: boolean;
  readonly code?: string;
}

/** Adds the status where the receipt has none. */
export function normalizeWriteReceipt<Receipt extends WriteOutcome>(
  receipt: Receipt,
): Receipt & { readonly status: WriteStatus } {
  return { ...receipt, status: receipt.status ?? statusOf(receipt) };
}

function statusOf({ applied, persisted, verified, error }: WriteOutcome): WriteStatus {
  if (applied && persisted) return verified ? 'verified' : 'persisted';
  if (applied) return 'applied';
  return error ? 'rejected' : 'proposed';
}

export function isWriteConfirmed({ applied, persisted, verified, error }: WriteOutcome): boolean {
  return applied && persisted && verified && !error;
}

/** The same id for every try of one write. */
export function newWriteOperationId(prefix = 'write'): string {
  return `${prefix}:${randomUuid()}`;
}

/** Pages that weren't loaded over a secure connection have no UUIDs. */
function randomUuid(): string {
  const random = () => Math.random().toString(36).slice(2, 10).padEnd(8, '0');
  return globalThis.crypto?.randomUUID?.() ?? `${Date.now().toString(36)}-${random()}`;
}
