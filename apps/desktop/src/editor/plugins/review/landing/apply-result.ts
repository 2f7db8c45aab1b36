/** What came of accepting a proposed change. */
import {
  newWriteOperationId,
  normalizeWriteReceipt,
  type WriteReceipt,
  type WriteStatus,
} from '@/domain/write-receipt';

export type ReviewFailureCode =
  | 'readonly'
  | 'review_conflict'
  | 'anchor_missing'
  | 'image_count'
  | 'verification_mismatch'
  | 'source_changed'
  | 'not_committed'
  | 'apply_in_progress';

export interface ReviewApplyResult {
  /** The change is in the note, as it was proposed. */
  readonly applied: boolean;
  readonly verified: boolean;
  /** How many decisions are left. */
  readonly pendingAfter: number;
  /** The note's plain text. */
  readonly beforeText: string;
  readonly afterText: string;
  /** Null without a proposal for the whole note. */
  readonly expectedText: string | null;
  /** "deferred": the change lands once the note is stored; `settled` tells what came of it. */
  readonly code?: ReviewFailureCode | 'deferred' | 'already_applied';
  readonly error?: string;
  readonly receipt: ReviewReceipt;
  readonly settled?: Promise<ReviewApplyResult>;
}

export interface ReviewReceipt
  extends WriteReceipt, Pick<ReviewApplyResult, 'beforeText' | 'afterText' | 'expectedText'> {
  readonly status: WriteStatus;
}

type Outcome = Omit<ReviewApplyResult, 'verified' | 'receipt'>;

export function withReceipt(outcome: Outcome): ReviewApplyResult {
  const { applied, pendingAfter, beforeText, afterText, expectedText, code, error } = outcome;
  const receipt = normalizeWriteReceipt({
    operationId: newWriteOperationId('review'),
    target: { kind: 'document-review', id: 'editor' },
    applied,
    persisted: false,
    verified: applied,
    recoveryKept: !applied || pendingAfter > 0,
    beforeText,
    afterText,
    expectedText,
    code,
    error,
  });
  return { ...outcome, verified: applied, receipt };
}

/** How one try to write changes into the note went. */
export type ApplyStep =
  | { readonly status: 'applied' | 'already_applied' }
  /** The editor takes the change once the note is stored. */
  | { readonly status: 'deferred'; readonly settled: Promise<ApplyStep> }
  | { readonly status: 'failed'; readonly code: ReviewFailureCode; readonly detail: string };

export function failed(code: ReviewFailureCode, detail: string): ApplyStep {
  return { status: 'failed', code, detail };
}
