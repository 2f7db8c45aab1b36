/**
 * What became of transcripts that the journal held back. It refuses such a transaction at first, because the host has to
 * keep the whole note before the transcript shows, and remembers here what its caller may wait for.
 */
import type { Transaction } from '@milkdown/kit/prose/state';

interface Publication {
  /** Whether the note shows the transcript. */
  readonly outcome: Promise<boolean>;
  /** Whether the transcript could be put in again, because the note only changed in the meantime. */
  readonly mayTryAgain: () => boolean;
}

const publications = new WeakMap<Transaction, Publication>();

export function rememberTranscriptPublication(transaction: Transaction, publication: Publication): void {
  publications.set(transaction, publication);
}

/** Nothing when the transaction was applied, or refused, at once. */
export function transcriptPublicationOf(transaction: Transaction): Promise<boolean> | undefined {
  return publications.get(transaction)?.outcome;
}

/** Asked once the publication has failed. */
export function mayPlaceTranscriptAgain(transaction: Transaction): boolean {
  return publications.get(transaction)?.mayTryAgain() ?? false;
}
