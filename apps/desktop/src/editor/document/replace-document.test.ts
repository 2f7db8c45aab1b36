import { type Node, Schema } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { mergeDocument } from './replace-document';

const schema = new Schema({
  nodes: {
    doc: { content: '(paragraph | list)+' },
    list: { content: 'item+' },
    item: { content: 'paragraph', attrs: { label: { default: '' } } },
    paragraph: { content: 'text*' },
    text: {},
  },
});

type Wrap = (lines: readonly Node[]) => readonly Node[];

const asText: Wrap = (lines) => lines;
const asList: Wrap = (lines) => [
  schema.node(
    'list',
    null,
    lines.map((line, index) => schema.node('item', { label: `${index + 1}.` }, line)),
  ),
];

function documentOf(lines: readonly string[], wrap: Wrap) {
  const paragraphs = lines.map((line) => schema.node('paragraph', null, line === '' ? [] : schema.text(line)));
  return schema.node('doc', null, wrap(paragraphs));
}

function merge(
  base: readonly string[],
  ours: readonly string[],
  theirs: readonly string[],
  wrap = asText,
): string[] | undefined {
  const { tr } = EditorState.create({ doc: documentOf(ours, wrap) });
  const merged = mergeDocument(tr, documentOf(base, wrap), documentOf(theirs, wrap))?.doc;
  const lines: string[] = [];
  merged?.descendants((node) => {
    if (node.isTextblock) lines.push(node.textContent);
  });
  return merged && lines;
}

test.each([
  ['text', asText],
  ['list', asList],
])('a line that was written on keeps its words, whatever changes around it in its %s', (_name, wrap) => {
  const others = fc.array(fc.constantFrom('new', 'other', 'one more'), { maxLength: 3 });
  fc.assert(
    fc.property(others, others, others, others, (above, below, nowAbove, nowBelow) => {
      const merged = merge(
        [...above, 'own', ...below],
        [...above, 'own words', ...below],
        [...nowAbove, 'own', ...nowBelow],
        wrap,
      );
      expect(merged).toEqual([...nowAbove, 'own words', ...nowBelow]);
    }),
    { seed: 1 },
  );
});

test('words go on in their own line, also where others are alike; what both changed is not mixed', () => {
  expect(merge(['', 'a', '', 'b'], ['', 'a', 'x', 'b'], ['', 'a', '', 'b', 'c'])).toEqual(['', 'a', 'x', 'b', 'c']);
  expect(merge(['', 'a', '', 'b'], ['', 'a', 'x', 'b'], ['c', '', 'a', '', 'b'])).toEqual(['c', '', 'a', 'x', 'b']);
  expect(merge(['a b', 'c'], ['a b d', 'c'], ['A b', 'C'])).toEqual(['A b d', 'C']);
  expect(merge(['a'], ['abc'], ['ab'])).toBeUndefined();
});
