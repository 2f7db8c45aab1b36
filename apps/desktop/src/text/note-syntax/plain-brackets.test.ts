/*
 * Parses the same text with two readers, one of which also has the bracket construct, and expects
 * equal trees, positions included. So the construct may change how fast a text is read, but not
 * what is found in it.
 */
import fc from 'fast-check';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { expect, test } from 'vitest';
import { plainBracketsConstruct } from './plain-brackets';

const without = unified().use(remarkParse).use(remarkGfm);
const reader = unified()
  .use(remarkParse)
  .use(remarkGfm)
  .use(function addBrackets() {
    // `remarkGfm` has created this list by now. Were it attached later, `?.` would add nothing,
    // and both readers would be the same.
    this.data().micromarkExtensions?.push({ text: { [91]: plainBracketsConstruct } });
  });

test('what stands in brackets reads the same, only faster', () => {
  const signs = ['[', ']', '[[', ']]', '(', ')', '(u)', '!', '\\', '*b*', '_', '^a', ':', ' ', '\n', '|', '\n-|-\n'];
  const words = ['a', 'b c', 'x', '12:30', '[info]', '[www.a.b]', '[a@b.c]', '[http://a.b]', '- [ ] ', '- [x] ', '[x]'];
  // `[info]: u` turns each `[info]` into a link, the case in which the construct gives way.
  const definitions = ['\n\n[info]: u\n\n', '\n\n[^a]: b\n\n', '[^a]'];
  fc.assert(
    fc.property(fc.array(fc.constantFrom(...signs, ...words, ...definitions), { maxLength: 12 }), (found) => {
      const text = found.join('');
      expect(reader.parse(text)).toEqual(without.parse(text));
    }),
    { numRuns: 3_000, seed: 1 },
  );
});

test('a log without empty lines is read at once', () => {
  const start = performance.now();
  reader.parse('[12:30] [info] some_long_name\n'.repeat(10_000));
  expect(performance.now() - start).toBeLessThan(10_000);
});
