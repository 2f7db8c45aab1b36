/** What a review says to people. Who opens one hands in its own table; without one it speaks English. */

export const DEFAULT_REVIEW_LABELS = {
  conflict: 'You and the assistant changed this passage. Choose which version to keep.',
  currentText: 'Your current text',
  useProposal: 'Use the proposal',
  keepCurrent: 'Keep my text',
  resolveConflicts: 'Choose a version for the conflicting passages below. Your work is preserved.',
  mergeBlocked:
    'These overlapping changes could not be combined safely. Both versions are preserved below so you can copy the parts you want.',
  noText: 'No text',
  expandProposed: 'Click to expand the full proposed text',
  acceptChange: 'Accept and apply this change',
  rejectChange: 'Reject and discard this change',
  changeReplaces: '“{before}” becomes “{after}”',
  changeAdds: '“{after}” is added',
  changeRemoves: '“{before}” is removed',
  editorialChange: 'Editorial change',
  details: 'View before, after and traceability',
  before: 'Before',
  after: 'After',
  previousText: 'Previous text',
  proposedText: 'Proposed text',
  reducedText: 'Text reduced from {before} to {after} characters.',
  preserved: 'Preserved',
  removed: 'Content not present in the proposal',
  noteKeys: 'Changes are proposed here: from a paragraph Tab leads to them, and Escape rejects all of them.',
  wholeProposal: 'Proposed change of the whole note',
  previewKeys: 'Escape rejects it.',
  originalDocument: 'Original document',
  proposedDocument: 'Proposed document',
};

/**
 * Its keys are taken from the English table, so a label added there makes each object typed as
 * `ReviewLabels` fail to compile until it has the label too, as in `translatedReviewLabels`. The
 * values are widened to `string`, which lets another language in but leaves the placeholders
 * unchecked: a `changeReplaces` without `{before}` or `{after}` still compiles and has no place
 * for that text. Keep the names in braces as they are when wording changes.
 */
export type ReviewLabels = Readonly<Record<keyof typeof DEFAULT_REVIEW_LABELS, string>>;
