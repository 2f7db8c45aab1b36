import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type OpenNote, openNote } from '@dev/testing/editor';
import { dictationRevealRuns, isRevealing, withDictationReveal } from './dictation-reveal';

let note: OpenNote;
const stop = vi.fn();

beforeEach(async () => {
  stop.mockClear();
  note = await openNote('One\n');
  note.select('One', 'after');
  const words = [
    { from: 4, to: 8 },
    { from: 8, to: 14 },
  ];
  dictationRevealRuns.set(note.view, stop);
  note.view.dispatch(withDictationReveal(note.view.state.tr.insertText(' two three'), { words, shown: 1 }));
});
afterEach(() => note.close());

const shown = () => [...note.view.dom.querySelectorAll('.qv-reveal-shown')].map(({ textContent }) => textContent);

test('words that appear one after another are text of the note from the start', () => {
  expect(shown()).toEqual([' two']);
  expect(note.text()).toBe('One two three\n');
  note.view.dispatch(note.view.state.tr.setMeta('another plugin', true));
  expect(isRevealing(note.view.state)).toBe(true);
  note.view.dispatch(withDictationReveal(note.view.state.tr, null));
  expect(note.view.dom.querySelector('.qv-reveal')).toBeNull();
});

test.each([
  ['typing', '!', 'One two three!\n'],
  ['undo', 'Control+z', 'One\n'],
  ['a moved caret', 'ArrowLeft', 'One two three\n'],
])('%s shows all of them, and ends the rest', async (_, key, text) => {
  await note.press(key);
  expect(isRevealing(note.view.state)).toBe(false);
  expect(stop).toHaveBeenCalledOnce();
  expect(note.text()).toBe(text);
});
