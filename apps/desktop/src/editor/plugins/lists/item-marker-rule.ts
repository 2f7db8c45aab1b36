/** Whoever writes "- " or "2. " at the beginning of an item means the next item of the list, and that is where they are. */
import { InputRule } from '@milkdown/kit/prose/inputrules';
import { $inputRule } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { isListItem } from '../../schema/lists';

export const itemMarkerRule = $inputRule(
  () =>
    new InputRule(/^(?:([-*+])|\d{1,9}[.)])\s$/, ({ doc, tr }, [, bullet], start, end) => {
      const place = doc.resolve(start);
      const isItemStart = place.depth > 2 && isListItem(place.node(-1)) && place.index(-1) === 0;
      const isSameKind = isItemStart && isNode(place.node(-2), bullet ? 'bullet_list' : 'ordered_list');
      return isSameKind ? tr.delete(start, end) : null;
    }),
);
