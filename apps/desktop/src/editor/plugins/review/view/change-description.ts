/**
 * What a decision changes, in a few words. The buttons of all changes have the same names, so whoever hears them needs to hear
 * this, too.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { interpolate } from '@/foundation/i18n/translate';
import { textOfPassage } from '../passage';
import type { ReviewHunk } from '../review-model';
import { excerptOf, shortened, visibleChanges } from '../summary/review-shape';
import type { ReviewLabels } from './review-labels';

const MOST_CHANGES = 3;

/** Empty where only a picture or a format changes. */
export function changeDescription(hunks: readonly ReviewHunk[], doc: Node, labels: ReviewLabels): string {
  const changes = visibleChanges(hunks);
  const said = changes.slice(0, MOST_CHANGES).map((change) => {
    const texts = { before: shortened(textOfPassage(doc, change) ?? ''), after: excerptOf(change.newText) };
    if (!texts.before) return texts.after && interpolate(labels.changeAdds, texts);
    return interpolate(texts.after ? labels.changeReplaces : labels.changeRemoves, texts);
  });
  return said.filter(Boolean).join(', ') + (changes.length > MOST_CHANGES ? ' …' : '');
}
