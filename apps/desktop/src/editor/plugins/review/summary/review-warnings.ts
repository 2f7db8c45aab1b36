/** Which warnings about a proposal still hold after the person took or left some of it, or wrote on. */
import type { Node } from '@milkdown/kit/prose/model';
import { hasVisibleChange } from '@/text/spellcheck/editorial-hunks';
import { isInside } from '../passage';
import type { ReviewHunk, ReviewWarning } from '../review-model';

/** A text as it is, and as it would be. */
export interface TextVersions {
  readonly original: string;
  readonly proposed: string;
}

const ADDED = 'added_';
const FILTERED: ReadonlySet<string> = new Set([
  'missing_numeric_reference',
  'added_numeric_reference',
  'missing_quotation',
  'missing_name_candidate',
  'added_name_candidate',
  'added_reference_prefix',
]);

/** `contexts` are the lines of the changes that are left, `whole` the texts that the warnings were made for. */
export function filterReviewWarnings(
  warnings: readonly ReviewWarning[],
  contexts: readonly TextVersions[],
  whole: TextVersions,
): readonly ReviewWarning[] {
  return warnings.flatMap((warning) => {
    const { code, values } = warning;
    if (!values || !FILTERED.has(code)) return [warning];
    const [side, other] = code.startsWith(ADDED)
      ? (['proposed', 'original'] as const)
      : (['original', 'proposed'] as const);
    const kept = values.filter((value) => {
      const isExplained = contexts.some((context) => hasWord(context[side], value) && !hasWord(context[other], value));
      // What the texts never held as it is can't be judged by them.
      return isExplained || !hasWord(whole[side], value);
    });
    if (kept.length === values.length) return [warning];
    return kept.length > 0 ? [{ ...warning, values: kept }] : [];
  });
}

/** Null where a change doesn't lie in the document. */
export function hunkContexts(document: Node, hunks: readonly ReviewHunk[]): TextVersions[] | null {
  const shown = hunks.filter(hasVisibleChange);
  if (!shown.every((hunk) => isInside(document, hunk))) return null;
  return shown.map(({ from, to, newText }) => {
    const [$from, $to] = [document.resolve(from), document.resolve(to)];
    const start = $from.parent.isTextblock ? document.textBetween($from.start(), from) : '';
    const end = $to.parent.isTextblock ? document.textBetween(to, $to.end()) : '';
    return { original: start + document.textBetween(from, to, '\n') + end, proposed: start + newText + end };
  });
}

const WORD_PART = /[\p{L}\p{N}]/u;

/** Whether a text holds a value, and not just as a part of a longer word or number. */
function hasWord(text: string, value: string): boolean {
  if (value === '') return false;
  for (let at = text.indexOf(value); at >= 0; at = text.indexOf(value, at + 1)) {
    const isWhole = !WORD_PART.test(text.charAt(at - 1)) && !WORD_PART.test(text.charAt(at + value.length));
    if (isWhole) return true;
  }
  return false;
}
