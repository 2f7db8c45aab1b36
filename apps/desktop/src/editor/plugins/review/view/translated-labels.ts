/** The labels of a review in the language that is chosen now. Who opens one hands them in. */
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { translateNow } from '@/workspace/translate';
import type { ReviewLabels } from './review-labels';
import { reviewTexts } from './review-texts';

// Runs once, when this module is first imported, and so before any call below can ask for an
// `editor.review` key. A module that translates these keys without importing this one can't count
// on them being there.
addDictionaryParts({ review: reviewTexts });

/**
 * Translates anew at each call, so a table handed to a review keeps the language of that moment;
 * after a change of language a new one must be made. The first six labels, from `conflict` to
 * `mergeBlocked`, come from the `notes` texts, which is why `reviewTexts` has no entries for them.
 * The return type demands every label, so a forgotten one doesn't compile.
 */
export function translatedReviewLabels(): ReviewLabels {
  return {
    conflict: translateNow('notes.assistantConcurrentConflict'),
    currentText: translateNow('notes.assistantConcurrentCurrent'),
    useProposal: translateNow('notes.assistantConcurrentUseProposal'),
    keepCurrent: translateNow('notes.assistantConcurrentKeepCurrent'),
    resolveConflicts: translateNow('notes.assistantConcurrentResolve'),
    mergeBlocked: translateNow('notes.assistantConcurrentMergeBlocked'),
    noText: translateNow('editor.review.noText'),
    expandProposed: translateNow('editor.review.expandProposed'),
    acceptChange: translateNow('editor.review.acceptChange'),
    rejectChange: translateNow('editor.review.rejectChange'),
    changeReplaces: translateNow('editor.review.changeReplaces'),
    changeAdds: translateNow('editor.review.changeAdds'),
    changeRemoves: translateNow('editor.review.changeRemoves'),
    editorialChange: translateNow('editor.review.editorialChange'),
    details: translateNow('editor.review.details'),
    before: translateNow('editor.review.before'),
    after: translateNow('editor.review.after'),
    previousText: translateNow('editor.review.previousText'),
    proposedText: translateNow('editor.review.proposedText'),
    reducedText: translateNow('editor.review.reducedText'),
    preserved: translateNow('editor.review.preserved'),
    removed: translateNow('editor.review.removed'),
    noteKeys: translateNow('editor.review.noteKeys'),
    wholeProposal: translateNow('editor.review.wholeProposal'),
    previewKeys: translateNow('editor.review.previewKeys'),
    originalDocument: translateNow('editor.review.originalDocument'),
    proposedDocument: translateNow('editor.review.proposedDocument'),
  };
}
