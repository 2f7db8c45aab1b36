/*
 * Runs the upkeep of folds on bare editor states, with no view or page. Each test builds a small
 * note, sends it edits through a shared helper, and reads from the first heading whether it is
 * still folded and how many blocks it hides. The helper keeps the current state, so the steps of a
 * test build on each other and their order matters.
 */
import { foldSchema as schema } from '@dev/testing/fold-schema';
import { history, undo } from '@milkdown/kit/prose/history';
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState, type Transaction } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { EXTERNAL_SYNC_META, REVEAL_FOLDED_CHANGE_META } from '@/domain/transaction-meta';
import { toggleFold } from './fold-button';
import { foldUpkeepPlugin } from './fold-upkeep';

const text = (words: string): Node => schema.node('paragraph', null, schema.text(words));
/**
 * A leaf of size 1, so behind the heading it takes 3 to 4.
 */
const recording = schema.node('processing_block', { processId: '1' });
const heading = (collapsed: boolean, foldSize: number | null = null): Node =>
  schema.node('heading', { collapsed, foldSize }, schema.text('H'));

/**
 * The folded heading must come first among the blocks and have a size, since `fold` reads only the
 * first child and a missing size would look like an open heading.
 */
function editor(...blocks: Node[]) {
  // With a delay of -1 every edit becomes an undo step of its own, even two within the same
  // millisecond.
  let state = EditorState.create({
    doc: schema.node('doc', null, blocks),
    plugins: [history({ newGroupDelay: -1 }), foldUpkeepPlugin()],
  });
  const dispatch = (transaction: Transaction) => (state = state.apply(transaction));
  return {
    edit: (change: (tr: Transaction) => Transaction) => dispatch(change(state.tr)),
    undo: () => undo(state, dispatch),
    /** Null for an open heading. */
    fold: (): unknown => {
      const { collapsed, foldSize } = state.doc.firstChild?.attrs ?? {};
      return collapsed === true ? foldSize : null;
    },
  };
}

// The heading takes 0 to 3, "a" 3 to 6, "b" 6 to 9.
test('a fold follows its blocks, but not what comes from outside', () => {
  const note = editor(heading(true, 2), text('a'), text('b'), text('c'));
  note.edit((tr) => tr.insert(6, text('new')));
  expect(note.fold()).toBe(3);
  note.edit((tr) => tr.delete(3, 6));
  expect(note.fold()).toBe(2);
  note.undo();
  expect(note.fold()).toBe(3);
  // The block lands among the hidden ones, yet the size stays 3, because only a person's edits
  // move a fold's end.
  note.edit((tr) => tr.insert(6, text('sent')).setMeta(EXTERNAL_SYNC_META, true));
  expect(note.fold()).toBe(3);
  // This merges "a" into the heading, so hidden text comes into sight and the fold opens.
  note.edit((tr) => tr.join(3));
  expect(note.fold()).toBe(null);
});

test('a running recording is never hidden, and its result is shown', () => {
  expect(toggleFold(EditorState.create({ doc: schema.node('doc', null, [heading(false), recording]) }), 0)).toBe(null);

  const begun = editor(heading(true, 2), text('a'), text('b'));
  begun.edit((tr) => tr.insert(3, recording));
  expect(begun.fold()).toBe(null);

  // The recording is hidden from the start, and replacing it makes its key vanish from the new
  // note. Its old range, mapped through the edit, tells which fold to open.
  const ended = editor(heading(true, 2), recording, text('b'));
  ended.edit((tr) => tr.replaceWith(3, 4, text('What was said')));
  expect(ended.fold()).toBe(null);
});

test('changed text that must be seen opens its fold', () => {
  // `true` takes the ranges from the transaction itself. The explicit range 4 to 5 is the inserted
  // "x" in the note after the edit.
  for (const mark of [true, { from: 4, to: 5 }]) {
    const note = editor(heading(true, 1), text('a'), text('b'));
    // Position 7 is in "b", behind the single hidden block.
    note.edit((tr) => tr.insertText('x', 7));
    expect(note.fold()).toBe(1);
    note.edit((tr) => tr.insertText('x', 4).setMeta(REVEAL_FOLDED_CHANGE_META, mark));
    expect(note.fold()).toBe(null);
  }
});
