/*
 * Checks `updateMatches` against a full search: random notes are edited at random, and the updated
 * matches must equal those of `searchDocument` on the result. The blocks mix formats, lists,
 * quotes and tables, so edits also cross the borders of nested blocks.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { Transform } from '@milkdown/kit/prose/transform';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { type MatchRule, searchDocument, updateMatches } from './matches';

const { parse } = await noteMarkdown();

const block = fc.constantFrom(
  'ab',
  'aab **ab** b',
  '- a\n- ab\n\n  ba',
  '> ab\n>\n> b',
  '# ab',
  '| ab | a |\n| - | - |\n| b | ab |',
);
const randomNote = fc.array(block, { minLength: 1, maxLength: 6 }).map((blocks) => parse(blocks.join('\n\n')));

const everyAb: MatchRule = (node, position, add) => {
  for (const { index } of node.text?.matchAll(/ab/g) ?? []) add(position + index, position + index + 2);
  return true;
};

test('after any change the matches are those that a new search finds', () => {
  fc.assert(
    fc.property(randomNote, randomNote, fc.nat(), fc.nat(), fc.boolean(), (before, other, one, two, isPaste) => {
      // The remainder turns any number into a position from 0 to the note's size, both included;
      // sorting puts `from` before `to`.
      const [from, to] = [one, two].map((place) => place % (before.content.size + 1)).toSorted((a, b) => a - b);
      const start = Math.min(one, two) % (other.content.size + 1);
      const change = new Transform(before);
      if (isPaste) change.replaceRange(from ?? 0, to ?? 0, other.slice(start, other.content.size));
      else change.deleteRange(from ?? 0, to ?? 0);
      const { matches } = updateMatches(searchDocument(before, everyAb), before, change.doc, everyAb);
      expect(matches).toEqual(searchDocument(change.doc, everyAb));
    }),
    { numRuns: 300, seed: 1 },
  );
});
