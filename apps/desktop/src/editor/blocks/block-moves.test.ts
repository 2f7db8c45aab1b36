/*
 * Checks on bare editor states where blocks may go, without a view. Notes are written as short
 * words and read back the same way, so each row of a table shows the order before and after. An
 * undefined result means that the move was refused.
 */
import { foldSchema as schema } from '@dev/testing/fold-schema';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState, TextSelection } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { blockContainerAt, moveBlockTransaction, moveByOneTransaction, topLevelBlockAt } from './block-moves';

/** "a b" are paragraphs, "H2" is a folded heading that hides two blocks, "!" is being processed, "(!)" holds such a block. */
function note(...blocks: (string | Node)[]): EditorState {
  const processing = schema.node('processing_block');
  const nodes = blocks.map((block) => {
    if (typeof block !== 'string') return block;
    if (block === '!') return processing;
    if (block === '(!)') return schema.node('blockquote', null, [processing]);
    // The digit becomes the fold's size, and the heading's text remains the whole word.
    const foldSize = /^H(\d)$/.exec(block)?.[1];
    if (foldSize) return schema.node('heading', { collapsed: true, foldSize: Number(foldSize) }, schema.text(block));
    return schema.node('paragraph', null, schema.text(block));
  });
  return EditorState.create({ doc: schema.node('doc', null, nodes) });
}

const startOf = ({ doc }: EditorState, index: number): number =>
  doc.children.slice(0, index).reduce((start, block) => start + block.nodeSize, 0);
/**
 * Blocks without text are shown as "!", whether it is the processing block itself or a quote
 * around it.
 */
const shown = (doc: Node | undefined): string | undefined =>
  doc?.children.map((block) => block.textContent || '!').join(' ');

test('a position belongs to the block around it or below it', () => {
  const { doc } = note('a', 'bc', 'd');
  // The blocks span 0 to 3, 3 to 7 and 7 to 10. So 3, between two blocks, belongs to the lower
  // one, while -5 and 99 are clamped to the ends.
  expect([-5, 0, 1, 3, 5, 10, 99].map((pos) => topLevelBlockAt(doc, pos)?.index)).toEqual([0, 0, 0, 1, 1, 2, 2]);
  expect(topLevelBlockAt(doc, Number.NaN)).toBeNull();
  expect(topLevelBlockAt(schema.topNodeType.create(), 0)).toBeNull();
});

// Moving "c" up in "H2 a b c d" would make the fold hide "a c" instead of "a b", so it is refused.
// Swapping "a" and "b" fails too, since the order of the hidden blocks counts. "c" and "d" are
// both visible and may change places.
test.each([
  ['a b c', 1, -1, 'b a c'],
  ['a b c', 1, 1, 'a c b'],
  ['a b c', 0, -1, undefined],
  ['a b c', 2, 1, undefined],
  ['a ! b', 0, 1, undefined],
  ['a (!) b', 2, -1, undefined],
  ['a !', 1, -1, undefined],
  // Nothing enters a fold, leaves it, or changes places in it unseen.
  ['H2 a b c d', 3, -1, undefined],
  ['H2 a b c d', 2, 1, undefined],
  ['H2 a b c d', 1, 1, undefined],
  ['x H2 a b', 1, -1, undefined],
  ['H2 a b c d', 3, 1, 'H2 a b d c'],
] as const)('%s: the block at %i moves by %i', (blocks, index, direction, expected) => {
  const state = note(...blocks.split(' '));
  expect(shown(moveByOneTransaction(state, startOf(state, index), direction)?.doc)).toBe(expected);
});

// An index beyond the end means the end. A block's own index and the one after it both leave it
// where it is, which counts as no move. "x" may land before "c", behind all that the heading
// hides, but not before "b", and the heading can't leave its hidden blocks behind.
test.each([
  ['a b c d', 2, 0, 'c a b d'],
  ['a b c d', 0, 99, 'b c d a'],
  ['a b c d', 1, 1, undefined],
  ['a b c d', 1, 2, undefined],
  ['a ! b c', 0, 3, undefined],
  ['a ! b c', 3, 2, 'a ! c b'],
  ['x H2 a b c', 0, 4, 'H2 a b x c'],
  ['x H2 a b c', 0, 3, undefined],
  ['x H2 a b c', 4, 0, 'c x H2 a b'],
  ['x H2 a b c', 1, 5, undefined],
] as const)('%s: the block at %i moves before the one at %i', (blocks, index, insertIndex, expected) => {
  const state = note(...blocks.split(' '));
  expect(shown(moveBlockTransaction(state, startOf(state, index), insertIndex)?.transaction.doc)).toBe(expected);
});

test('a list item moves within the innermost list that holds it', () => {
  const paragraph = (text: string) => schema.node('paragraph', null, schema.text(text));
  const list = (...items: Node[][]) =>
    schema.node(
      'bullet_list',
      null,
      items.map((item) => schema.node('list_item', null, item)),
    );
  // The second item holds a paragraph and a list of its own, so "x" and "y" have two lists around
  // them.
  const state = note('before', list([paragraph('a')], [paragraph('b'), list([paragraph('x')], [paragraph('y')])]));
  const inside = (text: string): number => {
    let found = -1;
    state.doc.descendants((node, pos) => {
      if (node.text === text) found = pos;
    });
    return found;
  };
  // The list's children begin one position after the list itself.
  expect(blockContainerAt(state.doc, inside('b'))).toMatchObject({
    fromIndex: 1,
    containerStart: startOf(state, 1) + 1,
  });
  const textAfter = (text: string, index: number) =>
    moveBlockTransaction(state, inside(text), index)?.transaction.doc.textContent;
  // "b" takes its inner list along, whereas "y" only changes places with "x".
  expect(textAfter('b', 0)).toBe('beforebxya');
  expect(textAfter('y', 0)).toBe('beforeabyx');
  expect(textAfter('y', 2)).toBeUndefined();
});

test('a selection inside the block goes with it', () => {
  const state = note('first', 'second');
  // The anchor lies behind the head, so this also shows that a backward selection keeps its
  // direction.
  const selected = state.apply(state.tr.setSelection(TextSelection.create(state.doc, 11, 9)));
  const moved = moveByOneTransaction(selected, 8, -1);
  // "first" takes seven positions, so moving before it shifts both ends by -7: 11 becomes 4, and 9
  // becomes 2.
  expect(moved?.selection).toMatchObject({ anchor: 4, head: 2 });
});
