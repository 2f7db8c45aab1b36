import { type Node, Schema } from '@milkdown/kit/prose/model';
import { EditorState, TextSelection } from '@milkdown/kit/prose/state';
import { walkedSeeds, walkedSteps } from '@dev/walk/settings';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { mergeDocument } from './merge-document';

const schema = new Schema({
  nodes: {
    doc: { content: '(paragraph | list)+' },
    list: { content: 'list_item+' },
    list_item: { content: 'paragraph', attrs: { label: { default: '' } } },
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
    lines.map((line, index) => schema.node('list_item', { label: `${index + 1}.` }, line)),
  ),
];

function documentOf(lines: readonly string[], wrap: Wrap) {
  const paragraphs = lines.map((line) => schema.node('paragraph', null, line === '' ? [] : schema.text(line)));
  return schema.node('doc', null, wrap(paragraphs));
}

function merge(base: readonly string[], ours: readonly string[], theirs: readonly string[], wrap = asText): string[] {
  const { tr } = EditorState.create({ doc: documentOf(ours, wrap) });
  return linesOf(mergeDocument(tr, documentOf(base, wrap), documentOf(theirs, wrap))?.doc);
}

function linesOf(doc: Node | undefined): string[] {
  const lines: string[] = [];
  doc?.descendants((node) => {
    if (node.isTextblock) lines.push(node.textContent);
  });
  return lines;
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

test('words go on in their own line, also where others are alike; what the host knows already is not written again', () => {
  expect(merge(['', 'a', '', 'b'], ['', 'a', 'x', 'b'], ['', 'a', '', 'b', 'c'])).toEqual(['', 'a', 'x', 'b', 'c']);
  expect(merge(['', 'a', '', 'b'], ['', 'a', 'x', 'b'], ['c', '', 'a', '', 'b'])).toEqual(['c', '', 'a', 'x', 'b']);
  expect(merge(['a b', 'c'], ['a b d', 'c'], ['A b', 'C'])).toEqual(['A b d', 'C']);
  expect(merge(['a'], ['abc'], ['ab'])).toEqual(['abc']);
  expect(merge(['a b'], ['a one two b'], ['A a one b B'])).toEqual(['A a one two b B']);
  expect(merge(['a b c'], ['a new c'], ['a B c'])).toEqual(['a new B c']);
  expect(merge(['a cat'], ['a big cat'], ['an old cat'])).toEqual(['an old big cat']);
  expect(merge(['a', 'b', 'c'], ['a', 'b one', 'two', 'c'], ['a', 'B b', 'C'], asList)).toEqual([
    'a',
    'B b one',
    'two',
    'C',
  ]);
});

/** What others make of a word. The first is meant as often as all others. */
const rewritten = fc.oneof(
  fc.constant((word: string) => [word]),
  fc.constantFrom(
    () => [],
    (word: string) => [`${word}s`],
    (word: string) => [`other${word}`],
    (word: string) => [`new${word}`, word],
    (word: string) => [word, `next${word}`],
  ),
);

/** By hand, `WALK_SEED=1-40 WALK_STEPS=20000` takes many. */
test.each(walkedSeeds(1))('two who write in one line lose no word, and none is there twice (seed %i)', (seed) => {
  const around = fc.subarray(['above', 'below']);
  const walk = fc.record({
    changes: fc.array(rewritten, { minLength: 1, maxLength: 8 }),
    place: fc.nat(8),
    typed: fc.constantFrom('typed', 'typed words'),
    isDeleted: fc.boolean(),
    kept: around,
    added: around,
    wrap: fc.constantFrom(asText, asList),
  });
  fc.assert(
    fc.property(walk, ({ changes, place, typed, isDeleted, kept, added, wrap }) => {
      const words = changes.map((_, index) => `${index}`);
      const line = changes.flatMap((change, index) => change(`${index}`)).join(' ');
      const between = (own: readonly string[], names: readonly string[], sign = '') => [
        ...names.filter((name) => name === 'above').map((name) => name + sign),
        ...own,
        ...names.filter((name) => name === 'below').map((name) => name + sign),
      ];
      const base = between([words.join(' ')], kept);
      const ours = between([words.toSpliced(place, 0, typed).join(' ')], kept);
      const theirs = between(between(isDeleted ? [] : [line], kept), added, '!');
      if (theirs.length === 0) theirs.push('');

      const doc = documentOf(ours, wrap);
      let caret = 0;
      doc.descendants((node, start) => {
        if (node.text?.includes(typed)) caret = start + node.text.indexOf(typed) + typed.length;
      });
      const { tr } = EditorState.create({ doc, selection: TextSelection.create(doc, caret) });
      const merged = mergeDocument(tr, documentOf(base, wrap), documentOf(theirs, wrap));
      const lines = linesOf(merged?.doc);
      const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean).toSorted();
      expect(wordsOf(lines.join(' '))).toEqual(wordsOf([...theirs, typed].join(' ')));
      if (isDeleted) expect(lines.map((text) => text.trim())).toContain(typed);
      const { parent, parentOffset } = tr.selection.$head;
      expect(parent.textContent.slice(0, parentOffset)).toMatch(new RegExp(`${typed}$`));
    }),
    { seed, numRuns: walkedSteps(500) },
  );
});
