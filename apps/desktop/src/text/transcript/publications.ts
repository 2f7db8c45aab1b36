/**
 * Whether the host keeps a transcript that was put into the note. One too large for a record of the journal shows at
 * once, but a page that dies before the host has the whole note loses it.
 */
import type { Transaction } from '@milkdown/kit/prose/state';

const publications = new WeakMap<Transaction, Promise<boolean>>();

/** Called by the journal while it applies the transaction. */
export function rememberTranscriptPublication(transaction: Transaction, outcome: Promise<boolean>): void {
  publications.set(transaction, outcome);
}

/** True as soon as the host keeps the note with the transcript, false when the note closes before. Nothing when it kept the change at once. */
export function transcriptPublicationOf(transaction: Transaction): Promise<boolean> | undefined {
  return publications.get(transaction);
}
