/*
 * Checks copying and deleting on bare editor states, without a view, for runs of several blocks.
 */
import { foldSchema as schema } from '@dev/testing/fold-schema';
import { EditorState } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { copyRun, deleteRun } from './block-copies';

test('neighbours are copied and deleted as one, but never a recording that runs', () => {
  const recording = schema.node('blockquote', null, [schema.node('processing_block')]);
  const lines = ['a', 'b', 'c'].map((text) => schema.node('paragraph', null, schema.text(text)));
  const state = EditorState.create({ doc: schema.node('doc', null, [...lines, recording]) });
  // Each one-letter paragraph takes three positions, so the copy of the first two begins at 6.
  expect(copyRun(state, { first: 0, last: 1 })).toMatchObject({
    at: 6,
    transaction: { doc: { textContent: 'ababc' } },
  });
  expect(deleteRun(state, { first: 0, last: 1 })?.doc.textContent).toBe('c');
  // One recording in the run is enough to refuse all of it, "c" included.
  expect([copyRun(state, { first: 2, last: 3 }), deleteRun(state, { first: 2, last: 3 })]).toEqual([null, null]);
});
