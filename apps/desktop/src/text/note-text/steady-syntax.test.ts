/*
 * Parses random mixes of HTML, bracket and footnote pieces with two processors that differ only in
 * steadySyntax, and expects equal trees, positions included.
 */
import fc from 'fast-check';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { expect, test } from 'vitest';
import { steadySyntax } from './steady-syntax';

const without = unified().use(remarkParse).use(remarkGfm).freeze();
const reader = unified().use(remarkParse).use(remarkGfm).use(steadySyntax).freeze();

test('a text with comments and footnotes reads the same, only faster', () => {
  const html = ['<!--', '-->', '->', '<!', '<?', '?>', '<![CDATA[', ']]>', '<!a', '>', '<', '<b>', '<!---', '!', '?'];
  // The last piece defines the footnote, so both branches of the patched footnote construct run:
  // with definitions, and without any.
  const others = ['a', ' ', '\n', '[', ']', '![', '[^a]', '![^a]', '(b)', '`', '\\', '|', '\n-|-\n', '\n\n[^a]: c\n\n'];
  fc.assert(
    fc.property(fc.array(fc.constantFrom(...html, ...others), { maxLength: 14 }), (found) => {
      const text = `x ${found.join('')}`;
      expect(reader.parse(text)).toEqual(without.parse(text));
    }),
    { numRuns: 3_000, seed: 1 },
  );
});
