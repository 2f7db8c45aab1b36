/*
 * Checks what a review's summary tells of its changes, groups and warnings, and which counts
 * listeners hear as summaries change. Most tests hand made-up changes of one short paragraph
 * straight to the builders. The last one goes through the store of published summaries, which all
 * callers share, and withdraws both of its editors again.
 */
import { foldSchema } from '@dev/testing/fold-schema';
import type { EditorView } from '@milkdown/kit/prose/view';
import { expect, test } from 'vitest';
import type { ReviewHunk, ReviewPlanGroup, ReviewProposal } from '../review-model';
import { NO_REVIEW } from '../review-state';
import { pendingCountChanged, publishSummary, withdrawSummary } from './published-summary';
import { summarizeReviewShape } from './review-shape';
import { buildReviewSummary, NO_REVIEW_SUMMARY } from './review-summary';

const TEXT = 'Pay 120 € to Anna on Friday.';
const doc = foldSchema.node('doc', null, [foldSchema.node('paragraph', null, [foldSchema.text(TEXT)])]);

function change(old: string, newText: string, id = old): ReviewHunk {
  // The text begins at position 1, behind the paragraph's opening: '120' at index 4 lies from 5 to
  // 8. An empty old text is found at index 0 and makes an insertion at 1.
  const from = TEXT.indexOf(old) + 1;
  return { id, stableId: null, from, to: from + old.length, newText };
}

function proposal(more: Partial<ReviewProposal>): ReviewProposal {
  const texts = { originalText: TEXT, proposedText: TEXT.replace('Friday', 'Monday') };
  return { ...texts, organizerError: null, warnings: [], concurrent: false, excludedHunks: 0, ...more };
}

test('tells what kind of change a proposal makes', () => {
  const figures = { added: 0, removed: 0, replaced: 1, paragraphs: 0, figures: true, excerpt: '1.350' };
  expect(summarizeReviewShape([change('120', '1.350')], doc)).toEqual(figures);
  const more = [
    change('120', '1.350'),
    change('Anna', ''),
    change('', '## New\n\n- **one** [two](https://example.org)'),
    { ...change('Pay', 'Give'), silent: true },
  ];
  // The silent change isn't counted, or two would be replaced. The one addition holds two
  // paragraphs, split at its blank line.
  expect(summarizeReviewShape(more, doc)).toMatchObject({ added: 1, removed: 1, replaced: 1, paragraphs: 2 });
  expect(summarizeReviewShape([change('Anna', 'Ben'), ...more], doc).figures).toBe(false);
  // Without the first two changes, as '1.350' would be the excerpt otherwise.
  expect(summarizeReviewShape(more.slice(2), doc).excerpt).toBe('New one two');
  expect(summarizeReviewShape([change('Anna', 'x'.repeat(200))], doc).excerpt).toBe(`${'x'.repeat(89)}…`);
});

test('shows each group that is left with its line before and after, and a long line only around the change', () => {
  const line = 'word '.repeat(200);
  const originalText = `First.\n${line}old ${line}\nLast.`;
  const group: ReviewPlanGroup = {
    id: 'a',
    kind: 'sensitive',
    title: 'A',
    changeType: 'text',
    hunkIds: ['editorial-hunk-1'],
  };
  // Its only change is not among the hunks, so this group drops out.
  const done = { ...group, id: 'b', hunkIds: ['editorial-hunk-9'] };
  const review = proposal({
    originalText,
    proposedText: originalText.replace('old', 'new'),
    reviewPlan: { groups: [group, done] },
  });
  const hunks = [change('Friday', 'Monday', 'editorial-hunk-1')];
  const { groups, ...counts } = buildReviewSummary({ ...NO_REVIEW, hunks, review }, doc);
  expect(counts).toMatchObject({ pending: 1, changes: 1, sensitive: 1, editorial: 0, fallback: false });
  // 280 characters are 56 whole words of five; behind the change the 280th is a space, which the
  // excerpt leaves off.
  const around = [line.slice(-280), line.slice(0, 279)];
  expect(groups).toEqual([{ ...group, before: `…${around.join('old ')}…`, after: `…${around.join('new ')}…` }]);
});

test('a warning goes once no change that is left explains it, and never before the person did anything', () => {
  const warnings = [
    { code: 'missing_numeric_reference', values: ['120', '7'] },
    { code: 'added_name_candidate', values: ['Ben'] },
    { code: 'other', values: ['120'] },
  ];
  const review = proposal({ warnings, proposedText: TEXT.replace('120 ', '').replace('Anna', 'Ben') });
  const state = { ...NO_REVIEW, review, hunks: [change('Anna', 'Ben')] };
  const warningsOf = (more: object) => buildReviewSummary({ ...state, ...more }, doc).warnings;
  expect(warningsOf({})).toEqual(warnings);
  // Nobody knows where a number comes from that the text never held.
  const left = { code: 'missing_numeric_reference', values: ['7'] };
  // '120' stands in the line both with and without the change to 'Ben', so no change that is left
  // explains it.
  expect(warningsOf({ decided: true })).toEqual([left, warnings[1], warnings[2]]);
  // Now the change that is left takes '120' out, while 'Ben' is in the whole proposal but in none
  // of its lines.
  expect(warningsOf({ sourceEdited: true, hunks: [change('120 ', '')] })).toEqual([warnings[0], warnings[2]]);
});

test('the review that changed last is told, and the other one again when it ends', () => {
  const told: number[] = [];
  const stop = pendingCountChanged.listen((count) => told.push(count));
  const [first, second] = [{}, {}] as [EditorView, EditorView];
  publishSummary(first, { ...NO_REVIEW_SUMMARY, pending: 3 });
  publishSummary(second, { ...NO_REVIEW_SUMMARY, pending: 5 });
  // The same as this editor's last summary, so nothing is sent and the second editor stays the
  // latest.
  publishSummary(first, { ...NO_REVIEW_SUMMARY, pending: 3 });
  publishSummary(second, NO_REVIEW_SUMMARY);
  withdrawSummary(first);
  // Tells no count, as 0 was the last one sent.
  withdrawSummary(second);
  stop();
  expect(told).toEqual([3, 5, 3, 0]);
});
