/**
 * Whoever writes "- " or "2. " at the beginning of an item means the next item of the list, and that is where they are. So do those
 * who write "> " on the next line of a quote.
 */
import { inputRulesCtx, SchemaReady } from '@milkdown/kit/core';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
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

const quoteLineRule = new InputRule(/^>\s$/, ({ doc, tr }, _match, start, end) => {
  const place = doc.resolve(start);
  const quote = place.depth > 1 ? place.node(-1) : null;
  const isInQuote = isNode(quote, 'blockquote') || isNode(quote, 'callout_block');
  return isInQuote && place.index(-1) > 0 ? tr.delete(start, end) : null;
});

/** Stands before the framework's rule, which would begin a quote inside the quote. */
export const quoteMarkerRule: MilkdownPlugin = (ctx) => async () => {
  await ctx.wait(SchemaReady);
  ctx.update(inputRulesCtx, (rules) => [quoteLineRule, ...rules]);
};
