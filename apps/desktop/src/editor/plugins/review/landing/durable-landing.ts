/**
 * Waits for a change that the editor only takes once the whole note is stored. One that comes too late, or after the review
 * was given up, is taken back: the person was told that it isn't there.
 */
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { transcriptPublicationOf } from '@/text/transcript/publications';
import { type ApplyStep, failed } from './apply-result';
import { reviewGeneration } from '../review-hold';
import { sameNote } from './same-content';
import { backTo } from './take-back';

const LONGEST_WAIT_MS = 20_000;

/** True when the change landed, false when it could not be stored. Nothing for a change that the editor refuses for good. */
function landingOf(transaction: Transaction): Promise<boolean> | undefined {
  return transcriptPublicationOf(transaction);
}

/** `finish` looks at what landed. Null where there is nothing to wait for. */
export function awaitDurableLanding(
  view: EditorView,
  transaction: Transaction,
  before: EditorState,
  finish: () => ApplyStep,
): ApplyStep | null {
  const landing = landingOf(transaction);
  if (!landing) return null;
  const generation = reviewGeneration(view);
  const revert = () => {
    if (!view.isDestroyed && sameNote(view.state.doc, transaction.doc)) view.dispatch(backTo(before, view.state));
  };

  const settle = (hasLanded: boolean): ApplyStep => {
    if (view.isDestroyed) return failed('not_committed', 'the editor closed before the change landed');
    if (hasLanded && reviewGeneration(view) === generation) return finish();
    if (hasLanded) {
      revert();
      return failed('source_changed', 'the review changed while the change was being saved');
    }
    return sameNote(view.state.doc, before.doc)
      ? failed('not_committed', NOT_SAVED)
      : failed('source_changed', 'the note changed while the change was being saved');
  };

  const settled = new Promise<ApplyStep>((resolve) => {
    let isLate = false;
    const timer = setTimeout(() => {
      isLate = true;
      resolve(failed('not_committed', 'the note snapshot took too long to save'));
    }, LONGEST_WAIT_MS);
    landing.then(
      (hasLanded) => {
        clearTimeout(timer);
        if (!isLate) resolve(settle(hasLanded));
        else if (hasLanded) revert();
      },
      (error: unknown) => {
        clearTimeout(timer);
        const message = error instanceof Error ? error.message : '';
        resolve(failed('not_committed', message || NOT_SAVED));
      },
    );
  });
  return { status: 'deferred', settled };
}

const NOT_SAVED = 'the editor could not save the change durably';
