/** What the app found in the note, and how it is drawn. */
import type { Node } from '@milkdown/kit/prose/model';
import { type DrawnMatches, drawMatches, followChange, type ShownMatches } from '@/editor/plugins/find/drawn-matches';
import { type MatchRule, type Matches, NO_MATCHES, searchDocument } from '@/editor/plugins/find/matches';
import { foldedSubstringMatches } from '@/text/note-text/case-insensitive-ranges';
import type { FoundHits } from './marks/find-ring';

/**
 * Searches a note for a query and turns the matches into drawn hits that carry the query along.
 * One matching rule serves both the first search and later edits: following a transaction yields a
 * new set of hits that can itself be followed.
 */
export const CURRENT_HIT = 'qv-find-current';
const CLASSES = { match: 'qv-find', current: `qv-find ${CURRENT_HIT}` };

export function findTextMatches(doc: Node, query: string): Matches {
  return query === '' ? NO_MATCHES : searchDocument(doc, hitsOf(query));
}

export function drawHits(doc: Node, query: string, shown: ShownMatches): FoundHits {
  return withQuery(query, drawMatches(doc, shown, CLASSES));
}

function withQuery(query: string, drawn: DrawnMatches): FoundHits {
  const hits: FoundHits = {
    ...drawn,
    query,
    follow: (transaction) => {
      // The current match is mapped through the edit first, so that followChange knows where it
      // now starts. With no match at the current index, the same hits come back unchanged.
      const current = drawn.matches.starts[drawn.currentIndex];
      if (current === undefined) return hits;
      const goesOnAt = transaction.mapping.map(current);
      return withQuery(query, followChange(transaction, drawn, goesOnAt, { rule: hitsOf(query), classes: CLASSES }));
    },
  };
  return hits;
}

/** Finds the query within one block, whatever its formats. */
function hitsOf(query: string): MatchRule {
  return (node, position, add) => {
    if (!node.isTextblock) return true;
    const text = node.textBetween(0, node.content.size, '', '\ufffc');
    // Text offsets become note positions by stepping over the block's opening token: in a block at
    // 10, offsets 3 to 6 become 14 to 17.
    for (const { start, end } of foldedSubstringMatches(text, query)) add(position + 1 + start, position + 1 + end);
    return false;
  };
}
