/**
 * Keeps what the assistant proposes for a note until the person has decided on all of it: the note may be left meanwhile, and its window
 * may end.
 */
import { useEffect } from 'react';
import type { EditorView } from '@milkdown/kit/prose/view';
import { splitDocumentText } from '@host-shared/document-text';
import { mergeTexts } from '@/domain/merging/merge-texts';
import { propose } from '@/editor/plugins/review/propose';
import { hunkDecided, reviewEnded } from '@/editor/plugins/review/review-events';
import { pendingReviewCount } from '@/editor/plugins/review/review-model';
import { textsOfReview } from '@/editor/plugins/review/texts-of-review';
import type { SessionHandle } from '@/editor/session/session-handle';
import {
  clearReviewCheckpoint,
  loadReviewCheckpoint,
  type ReviewCheckpoint,
  saveReviewCheckpoint,
} from '@/workspace/notes/review-checkpoint';
import { noteShownIn } from '@/workspace/open-editors/note-editors';
import { onceShown } from './once-shown';

type Proposal = Pick<ReviewCheckpoint, 'entityId' | 'noteTitle' | 'request' | 'revision'> & {
  /** Whole texts of the note. */
  readonly before: string;
  readonly proposed: string;
};

const bodyOf = (text: string) => splitDocumentText(text).body;

export function keepProposal({ before, proposed, ...proposal }: Proposal): void {
  saveReviewCheckpoint({
    version: 1,
    ...proposal,
    status: 'finished',
    session: { original: bodyOf(before), working: bodyOf(proposed) },
    toolCalls: [],
    updatedAt: new Date().toISOString(),
    hunkDecisions: [],
  });
}

/** Several changes may be decided with one press. */
const decidedIn = new Set<EditorView>();

hunkDecided.listen(({ view }) => {
  if (decidedIn.size === 0) queueMicrotask(keepWhatIsLeft);
  decidedIn.add(view);
});

function keepWhatIsLeft(): void {
  const views = [...decidedIn];
  decidedIn.clear();
  for (const view of views) {
    const kept = loadReviewCheckpoint(noteShownIn(view) ?? '');
    const session = kept && textsOfReview(view.state);
    if (session) saveReviewCheckpoint({ ...kept, session, updatedAt: new Date().toISOString() });
  }
}

reviewEnded.listen(({ view }) => clearReviewCheckpoint(noteShownIn(view) ?? ''));

/** Proposes again what waits for the person, once the note is on screen. What was written there since stays. */
export function useKeptReview(noteId: string, handle: SessionHandle | null): void {
  useEffect(() => {
    if (!handle || !loadReviewCheckpoint(noteId)) return undefined;
    return onceShown(handle, () => proposeKept(noteId, handle));
  }, [noteId, handle]);
}

function proposeKept(noteId: string, { view, flushPendingChange }: SessionHandle): void {
  const kept = loadReviewCheckpoint(noteId);
  const text = flushPendingChange();
  if (kept?.status !== 'finished' || text === null || pendingReviewCount(view.state) > 0) return;
  const { original, working } = kept.session;
  const body = bodyOf(text);
  const proposed = mergeTexts(original, body, working);
  const hunks = proposed === null ? [] : propose(view, text, text.slice(0, text.length - body.length) + proposed);
  // Somebody wrote something else in the same place, or the same.
  if (hunks.length === 0) clearReviewCheckpoint(noteId);
}
