/*
 * Replays a mouse press and a paste on a mocked clock and looks at whether the note took the
 * words: they are dropped when every one is a snake_case name and the middle button was pressed
 * less than 750 ms before.
 */
import { openNote, pasteData } from '@dev/testing/editor';
import { expect, onTestFinished, test, vi } from 'vitest';

test.each([
  ['snake_case other_name2', 'middle', 749, 'dropped'],
  ['snake_case other_name2', 'middle', 750, 'pasted'],
  ['snake_case other_name2', 'left', 0, 'pasted'],
  ['snake_case word', 'middle', 0, 'pasted'],
  ['camelCase', 'middle', 0, 'pasted'],
] as const)('"%s", behind a click with the %s button by %i ms, is %s', async (words, button, delay, outcome) => {
  // Set before the press, whose time the guard notes as 0; the delay is then the whole distance to
  // the paste.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  const note = await openNote('end\n');
  const { dom } = note.view;
  // A real click would paste, too, and the real clipboards are shared by all tests that run at the same time.
  for (const event of ['mousedown', 'mouseup']) {
    dom.dispatchEvent(new MouseEvent(event, { button: button === 'middle' ? 1 : 0, bubbles: true }));
  }
  clock.mockReturnValue(delay);
  note.select('end', 'after');
  pasteData(note, { 'text/plain': words });
  expect(note.view.state.doc.lastChild!.textContent).toBe(outcome === 'pasted' ? `end${words}` : 'end');
  note.close();
});
