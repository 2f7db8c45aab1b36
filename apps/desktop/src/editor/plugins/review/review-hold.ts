/**
 * What one editor's review knows beside its state: whether a change waits to land, how often the review was given up, and who
 * else holds the note.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { ReviewApplyResult } from './landing/apply-result';
import { reviewHeld } from './review-events';

const HELD_CLASS = 'qv-diff-held';

const held = new WeakMap<EditorView, Promise<ReviewApplyResult>>();

/** The change that waits. Until it lands, or fails to, no other decision is taken. */
export function heldApply(view: EditorView): Promise<ReviewApplyResult> | undefined {
  return held.get(view);
}

/** A later wait takes the place of this one. */
export function holdReview(view: EditorView, settled: Promise<ReviewApplyResult>): void {
  held.set(view, settled);
  view.dom.classList.add(HELD_CLASS);
  reviewHeld.send({ view, held: true });
  void settled.finally(() => {
    if (held.get(view) !== settled) return;
    held.delete(view);
    view.dom.classList.remove(HELD_CLASS);
    reviewHeld.send({ view, held: false });
  });
}

const generations = new WeakMap<EditorView, number>();

/** The number of the editor's current review; another one means that it was given up meanwhile. */
export function reviewGeneration(view: EditorView): number {
  return generations.get(view) ?? 0;
}

export function nextReviewGeneration(view: EditorView): void {
  generations.set(view, reviewGeneration(view) + 1);
}

/** Answers who else is changing the note, in words for the person; null when nobody is. */
export type ConflictGuard = () => string | null;

const guards = new WeakMap<EditorView, Set<ConflictGuard>>();

/** Holds decisions back while a screen changes the note by itself. Answers how to take the guard off again. */
export function guardReview(view: EditorView, guard: ConflictGuard): () => void {
  const own = guards.get(view) ?? new Set();
  guards.set(view, own.add(guard));
  return () => own.delete(guard);
}

export function reviewConflict(view: EditorView): string | null {
  for (const guard of guards.get(view) ?? []) {
    const message = guard();
    if (message !== null) return message;
  }
  return null;
}
