import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { moveBlockTransaction } from '../blocks/block-moves';
import { applyAsOwnStep } from './changes';

test('the new numbers of a list belong to the step that moved its item', async () => {
  const note = await openNote('1. one\n2. two\n3. three\n');
  const items = () =>
    [...note.view.dom.querySelectorAll('li')].map((item) => `${item.dataset['label']} ${item.textContent}`);
  const before = items();
  note.select('three', 'after');
  await note.type('!');
  const { from } = note.view.state.selection;
  expect(applyAsOwnStep(note.view, (state) => moveBlockTransaction(state, from, 0)?.transaction ?? null)).toBe(true);
  const moved = items();
  expect(moved).toEqual(['1. three!', '2. one', '3. two']);

  note.select('two', 'after');
  await note.type('?');
  note.handle.undo();
  expect(items()).toEqual(moved);
  note.handle.undo();
  expect(items()).toEqual(['1. one', '2. two', '3. three!']);
  note.handle.undo();
  expect(items()).toEqual(before);
  note.close();
});
