/**
 * What the app has stored, as far as the page knows. Only receipts move it; a revision never goes down, and within one
 * generation of the journal neither does the sequence.
 */
import { fieldsOf } from '@/domain/unknown-value';

export interface DurableReceipt {
  readonly ok: boolean;
  /** A code, when the app refused. */
  readonly error?: string;
  readonly generation?: string;
  readonly txSeq?: number;
  readonly revision?: number;
}

export interface DurableState {
  readonly revision: number;
  /** The journal that the app has last confirmed; empty before the first receipt. */
  readonly generation: string;
  /** The last transaction of that journal. */
  readonly sequence: number;
}

export function readReceipt(message: unknown): DurableReceipt {
  const { ok, error, generation, txSeq, revision } = fieldsOf(message);
  return {
    ok: ok === true,
    ...(typeof error === 'string' && { error }),
    ...(typeof generation === 'string' && { generation }),
    ...(typeof txSeq === 'number' && { txSeq }),
    ...(typeof revision === 'number' && { revision }),
  };
}

export function afterReceipt(state: DurableState, receipt: DurableReceipt): DurableState {
  const { generation, txSeq = 0 } = receipt;
  const revision = Math.max(state.revision, receipt.revision ?? 0);
  if (!generation) return { ...state, revision };
  const sequence = generation === state.generation ? Math.max(state.sequence, txSeq) : txSeq;
  return { revision, generation, sequence };
}
