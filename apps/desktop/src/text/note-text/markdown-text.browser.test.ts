/*
 * Builds random lines from signs that Markdown or the editor may read as syntax, escapes each and
 * parses it with the editor's parser. The fixed seed repeats the same lines in each run.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { markdownTextLine } from './markdown-text';

const { parse } = await noteMarkdown();

test('any line reads back in the editor as the words that it was', () => {
  const part = fc.constantFrom(
    ...'-+*#_~`$|<>[]()!\\&=%^:/.1a '.split(''),
    '- ',
    '1. ',
    '[[a]]',
    '$5',
    '&amp;',
    '==a==',
    '<b>',
    ' #tag',
    '%%',
  );
  const line = fc.array(part, { minLength: 1, maxLength: 12 }).map((parts) => parts.join(''));
  fc.assert(
    fc.property(line, (text) => {
      // A blank line has no words to make a paragraph of.
      fc.pre(text.trim() !== '');
      const document = parse(markdownTextLine(text));
      // The words alone could also survive inside a heading or a list.
      expect([document.childCount, document.firstChild?.type.name]).toEqual([1, 'paragraph']);
      expect(document.textContent).toBe(text);
    }),
    { numRuns: 2000, seed: 1 },
  );
});
