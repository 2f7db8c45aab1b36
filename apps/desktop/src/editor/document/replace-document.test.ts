import { Schema } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { mergeDocument } from './replace-document';

const schema = new Schema({ nodes: { doc: { content: 'paragraph+' }, paragraph: { content: 'text*' }, text: {} } });

function documentOf(lines: readonly string[]) {
  return schema.node(
    'doc',
    null,
    lines.map((line) => schema.node('paragraph', null, line === '' ? [] : schema.text(line))),
  );
}

function merge(base: readonly string[], ours: readonly string[], theirs: readonly string[]): string[] | undefined {
  const { tr } = EditorState.create({ doc: documentOf(ours) });
  return mergeDocument(tr, documentOf(base), documentOf(theirs))?.doc.children.map(({ textContent }) => textContent);
}

test('a line that was written on keeps its words, whatever changes in the lines around it', () => {
  const others = fc.array(fc.constantFrom('new', 'other', 'one more'), { maxLength: 3 });
  fc.assert(
    fc.property(others, others, others, others, (above, below, nowAbove, nowBelow) => {
      const merged = merge(
        [...above, 'own', ...below],
        [...above, 'own words', ...below],
        [...nowAbove, 'own', ...nowBelow],
      );
      expect(merged).toEqual([...nowAbove, 'own words', ...nowBelow]);
    }),
    { seed: 1 },
  );
});

test('words go on in their own line, also where others are alike; what both changed is not mixed', () => {
  expect(merge(['', 'a', '', 'b'], ['', 'a', 'x', 'b'], ['', 'a', '', 'b', 'c'])).toEqual(['', 'a', 'x', 'b', 'c']);
  expect(merge(['', 'a', '', 'b'], ['', 'a', 'x', 'b'], ['c', '', 'a', '', 'b'])).toEqual(['c', '', 'a', 'x', 'b']);
  expect(merge(['a'], ['abc'], ['ab'])).toBeUndefined();
});
