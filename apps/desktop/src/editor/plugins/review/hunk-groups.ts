/** Which proposed changes are decided on together, and which one of them carries the buttons. */
import { hasVisibleChange, isVisibleChange } from '@/text/spellcheck/editorial-hunks';
import { decisionKey, needsDecision, type ReviewHunk, type ReviewInnerChange } from './review-model';

/** A conflict is always decided on by itself. Automatic changes are one decision once nothing else is left. */
export function leadingHunks(hunks: readonly ReviewHunk[]): ReadonlySet<ReviewHunk> {
  const shown = hunks.filter(hasVisibleChange);
  const leading = new Set(shown.filter(({ conflict }) => conflict));
  if (!shown.some(needsDecision)) return new Set([...leading, ...shown.slice(0, 1)]);
  const led = new Set<string>();
  for (const hunk of shown) {
    const key = decisionKey(hunk);
    if (hunk.reviewGroup?.folded || led.has(key)) continue;
    led.add(key);
    leading.add(hunk);
  }
  return leading;
}

/** The shown changes that a card or a panel of this one stands for, in the order of the note. */
export function hunksDecidedWith(hunk: ReviewHunk, hunks: readonly ReviewHunk[]): readonly ReviewHunk[] {
  if (hunk.conflict || !hunk.reviewGroup) return [hunk];
  const key = decisionKey(hunk);
  return hunks.filter((other) => !other.conflict && decisionKey(other) === key && hasVisibleChange(other));
}

/** The words inside a shown change that are shown, or the change as a whole. */
export function visibleChangesOf(hunk: ReviewHunk): readonly ReviewInnerChange[] {
  return hunk.innerChanges?.length ? hunk.innerChanges.filter(isVisibleChange) : [hunk];
}
