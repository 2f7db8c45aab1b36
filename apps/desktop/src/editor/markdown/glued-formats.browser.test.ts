import { noteMarkdown } from '@dev/testing/markdown';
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
      const comparable = (text: string) => text.replaceAll('"marker":"_"', '"marker":"*"');
      const written = write(document);
      expect([written, comparable(JSON.stringify(parse(written)))]).toEqual([
        written,
        comparable(JSON.stringify(document)),
      ]);
    }),
    { numRuns: 500, seed: 1 },
  );
});
