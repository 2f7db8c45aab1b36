import { history, redo, undo } from '@milkdown/kit/prose/history';
import { Schema } from '@milkdown/kit/prose/model';
import { EditorState, type Transaction } from '@milkdown/kit/prose/state';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openNote } from '@dev/testing/editor';
import { registerDiscoverListener } from '@/guide/discover-moments';
import { watchUsage } from './usage-moments';

let moments: string[] = [];

beforeEach(() => {
  moments = [];
  registerDiscoverListener((moment) => moments.push(moment));
});
afterEach(() => registerDiscoverListener());

/** A note without a view, and a clock that stands still until it is moved. */
function quietNote() {
  const schema = new Schema({ nodes: { doc: { content: 'text*' }, text: {} } });
  const clock = { now: 1_000_000 };
  let state = EditorState.create({ schema, plugins: [history(), watchUsage(() => clock.now)] });
  const apply = (transaction: Transaction) => {
    state = state.apply(transaction);
  };
  return {
    clock,
    apply,
    state: () => state,
    type: (count: number) => {
      for (let index = 0; index < count; index += 1) apply(state.tr.insertText('x'));
    },
  };
}

test('long typing counts without long pauses, and a paste begins anew', () => {
  const { clock, type, apply, state } = quietNote();
  type(299);
  clock.now += 11_000;
  type(299);
  apply(state().tr.insertText('p'.repeat(500)).setMeta('uiEvent', 'paste'));
  type(299);
  expect(moments).toEqual([]);
  type(301);
  expect(moments).toEqual(['long_typing', 'long_typing']);
});

test('a big undo is told, its redo is not', () => {
  const { apply, state } = quietNote();
  apply(state().tr.insertText('p'.repeat(250)));
  undo(state(), apply);
  redo(state(), apply);
  expect(moments).toEqual(['big_undo']);
});

test('copying some words is told and still copies; a failing listener disturbs nobody', async () => {
  const note = await openNote('some words\n');
  note.select('words', 'after');
  note.view.dom.dispatchEvent(new ClipboardEvent('copy', { bubbles: true }));
  expect(moments).toEqual([]);

  note.select('words');
  const listener = vi.fn(() => {
    throw new Error('broken');
  });
  registerDiscoverListener(listener);
  const clipboardData = new DataTransfer();
  note.view.dom.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
  expect(listener).toHaveBeenCalledWith('copy_text');
  expect(clipboardData.getData('text/plain')).toBe('words');
  note.close();
});
