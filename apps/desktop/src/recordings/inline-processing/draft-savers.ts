/**
 * Who puts a transcript into what is open in an editor, be it a note, a task or a card. Only the editor knows what was typed into it
 * a moment ago.
 */
import type { TranscriptSectionInput } from '@/text/transcript/section-markdown';
import type { TranscriptTurn } from '@/text/transcript/turns';
import { registerAccountSteps } from '@/foundation/account/account-session';

export interface FinishedTranscript extends TranscriptSectionInput {
  readonly text: string;
  /** None where the speakers weren't told apart. */
  readonly turns: readonly TranscriptTurn[];
}

/**
 * Puts the text where the block of the process stands, unless a section with its id is there already. Ends once the text is saved,
 * and fails when it can't be.
 */
export type DraftSaver = (transcript: FinishedTranscript, processId: string) => Promise<void>;

interface OpenSource {
  readonly kind: string;
  readonly id: string;
}

const savers = new Map<string, DraftSaver>();

const keyOf = ({ kind, id }: OpenSource) => `${kind}:${id}`;

/** Gives the function that ends it. */
export function registerDraftSaver(source: OpenSource, save: DraftSaver): () => void {
  const key = keyOf(source);
  savers.set(key, save);
  return () => {
    if (savers.get(key) === save) savers.delete(key);
  };
}

/** The function that saves an open text; undefined for one that isn't open. */
export function draftSaverOf(source: OpenSource): DraftSaver | undefined {
  return savers.get(keyOf(source));
}

registerAccountSteps({ reset: () => savers.clear() });
