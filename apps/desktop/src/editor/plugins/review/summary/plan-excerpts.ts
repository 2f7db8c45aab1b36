/** The texts before and after each group of changes, cut out of the whole proposal. */
import { wholeCharacters } from '@/domain/whole-characters';
import { editorialHunks } from '@/text/spellcheck/editorial-hunks';
import type { ReviewPlanGroup, ReviewProposal } from '../review-model';

export interface SummarizedGroup extends ReviewPlanGroup {
  readonly before: string;
  readonly after: string;
}

type EditorialHunk = ReturnType<typeof editorialHunks>[number];

interface Excerpt {
  readonly before: string;
  readonly after: string;
}

/** How much of a long line is shown on either side of a change. */
const MOST_BESIDE = 280;

const excerpts = new WeakMap<ReviewProposal, readonly SummarizedGroup[]>();

/** All groups of the plan. To compare two long texts takes a while, so it is done once for a proposal. */
export function summarizedGroups(review: ReviewProposal): readonly SummarizedGroup[] {
  const known = excerpts.get(review);
  if (known) return known;
  const groups = review.reviewPlan?.groups ?? [];
  const hunks = groups.length > 0 ? editorialHunks(review.originalText, review.proposedText) : [];
  const summarized = groups.map((group) => ({ ...group, ...excerptOf(group, hunks, review) }));
  excerpts.set(review, summarized);
  return summarized;
}

function excerptOf(group: ReviewPlanGroup, hunks: readonly EditorialHunk[], review: ReviewProposal): Excerpt {
  const { originalText, proposedText, originalMarkdown, proposedMarkdown } = review;
  const ids = new Set(group.hunkIds);
  const own = hunks.filter(({ id }) => ids.has(id));
  const isWhole = own.length === hunks.length && own.length === ids.size;
  if (group.changeType === 'rewrite' && isWhole) return { before: originalText, after: proposedText };
  const pairs = own.map((hunk) => windowAround(originalText, hunk));
  const isOnlyMarkdown = pairs.length === 0 && originalMarkdown !== undefined && proposedMarkdown !== undefined;
  if (isOnlyMarkdown && originalMarkdown !== proposedMarkdown) {
    return { before: originalMarkdown, after: proposedMarkdown };
  }
  return {
    before: pairs.map(({ before }) => before).join('\n…\n'),
    after: pairs.map(({ after }) => after).join('\n…\n'),
  };
}

/** A change in its line. */
function windowAround(text: string, { originalFrom, originalTo, originalText, proposedText }: EditorialHunk): Excerpt {
  const lineStart = originalFrom === 0 ? 0 : text.lastIndexOf('\n', originalFrom - 1) + 1;
  const lineBreak = text.indexOf('\n', originalTo);
  const lineEnd = lineBreak < 0 ? text.length : lineBreak;
  const from = Math.max(lineStart, originalFrom - MOST_BESIDE);
  const to = Math.min(lineEnd, originalTo + MOST_BESIDE);
  const start = (from > lineStart ? '…' : '') + wholeCharacters(text.slice(from, originalFrom));
  const end = wholeCharacters(text.slice(originalTo, to)) + (to < lineEnd ? '…' : '');
  return { before: start + originalText + end, after: start + proposedText + end };
}
