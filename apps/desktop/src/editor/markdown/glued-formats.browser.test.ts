/*
 * Seeded property tests of the Markdown round trip, in both directions. The first builds a
 * paragraph of formatted pieces, writes it and reads it back; the second reads a generated line,
 * types one letter near its start or at its end, and expects all other text unchanged. Both use
 * the one parser and writer awaited at load.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { EditorState } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';

const { parse, write } = await noteMarkdown();
const { schema } = parse('').type;

const piece = fc.record({
  text: fc.constantFrom('a', 'two words', '(x)', 'Note:', '5', '“q”', '.', 'é'),
  formats: fc.subarray(['strong', 'emphasis', 'strike_through']),
});

test('formats that touch letters and punctuation read back', () => {
  fc.assert(
    fc.property(fc.array(piece, { minLength: 1, maxLength: 5 }), (pieces) => {
      const texts = pieces.map(({ text, formats }) =>
        schema.text(
          text,
          formats.map((name) => schema.mark(name)),
        ),
      );
      const document = schema.node('doc', null, [schema.node('paragraph', null, texts)]);
      // Emphasis may come back with the other sign, so `_` counts as `*` on both sides.
      const comparable = (text: string) => text.replaceAll('"marker":"_"', '"marker":"*"');
      const written = write(document);
      // The written text stands on both sides only so that a failure shows it.
      expect([written, comparable(JSON.stringify(parse(written)))]).toEqual([
        written,
        comparable(JSON.stringify(document)),
      ]);
    }),
    { numRuns: 500, seed: 1 },
  );
});

const words = fc.constantFrom(
  'two words',
  '5 * 3',
  '==h i==',
  '1 < 2',
  ...'a a_b é. (p) R&D `c` $x$ #tag [info] \\*x\\* \\<b> x<br>y <kbd>k</kbd>'.split(' '),
);
const CLOSINGS: ReadonlyMap<string, string> = new Map([
  ['[', '](u)'],
  ['<u>', '</u>'],
]);

/** Formats stand in each other as the list says, the outermost first, for an author writes them in one order. */
function lineOf(formats: readonly string[]): fc.Arbitrary<string> {
  // Each format holds only later ones, which ends the recursion: from `**`, `<u>` comes `**a
  // <u>é.</u>**`, never `<u>**a**</u>`.
  const formatted = formats.map((opening, index) => {
    const closing = CLOSINGS.get(opening) ?? opening;
    return lineOf(formats.slice(index + 1)).map((text) => opening + text + closing);
  });
  return fc.array(fc.oneof(words, ...formatted), { minLength: 1, maxLength: 3 }).map((pieces) => pieces.join(' '));
}

test('a letter at either end of a line changes nothing between', () => {
  const lines = fc.shuffledSubarray(['**', '*', '~~', '<u>', '['], { maxLength: 3 }).chain(lineOf);
  fc.assert(
    fc.property(lines, (line) => {
      const document = parse(`x ${line} end\n\nnext\n`);
      const typed = (position: number) => write(EditorState.create({ doc: document }).tr.insertText('y', position).doc);
      // Position 1 is where the paragraph's content starts, so 2 is right behind the "x".
      expect(typed(2)).toBe(`xy ${line} end\n\nnext\n`);
      // The paragraph's opening takes one position, hence the 1 added to reach its end.
      expect(typed(document.child(0).content.size + 1)).toBe(`x ${line} endy\n\nnext\n`);
    }),
    { numRuns: 500, seed: 1 },
  );
});
