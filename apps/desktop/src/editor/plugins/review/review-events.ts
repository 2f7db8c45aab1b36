/** What a review tells the panel around the note, and what the panel tells the review. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import type { ReviewApplyResult } from './landing/apply-result';

type Listener<Event> = (event: Event) => void;

export interface ReviewEvent<Event> {
  /** Answers how to stop listening. */
  listen(listener: Listener<Event>): () => void;
  send(event: Event): void;
}

export interface ReviewHunkDecision extends TextRange {
  readonly view: EditorView;
  /** The changes came with a proposal for the whole note. */
  readonly editorial: boolean;
  readonly hunkId: string;
  readonly decision: 'accepted' | 'rejected';
  readonly newText: string;
  /** The passage before the decision. */
  readonly oldText: string;
  readonly stableId: string | null;
  readonly sourceIds?: readonly string[];
  /** The person had written the proposal already. */
  readonly alreadyApplied?: true;
}

export interface ReviewOutcome {
  readonly view: EditorView;
  readonly editorial: boolean;
  readonly outcome: 'accepted' | 'rejected';
  readonly origin: 'hunk' | 'clear';
  /** The person asked for it. */
  readonly explicit: boolean;
}

/** One for each change that is accepted or rejected. */
export const hunkDecided = reviewEvent<ReviewHunkDecision>();
/** The last decision was made. */
export const reviewEnded = reviewEvent<ReviewOutcome>();
/** An accepted change is not in the note, or not yet. */
export const applyFailed = reviewEvent<{ readonly view: EditorView; readonly result: ReviewApplyResult }>();
/** A change waits until the note is stored, and no decision is taken meanwhile. */
export const reviewHeld = reviewEvent<{ readonly view: EditorView; readonly held: boolean }>();
/** A review was given up. What was drawn for it alone can be forgotten. */
export const reviewCleared = reviewEvent<EditorView>();

export function reviewEvent<Event>(): ReviewEvent<Event> {
  const listeners = new Set<Listener<Event>>();
  return {
    listen: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    send: (event) => {
      for (const listener of listeners) listener(event);
    },
  };
}
