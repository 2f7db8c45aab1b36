/*
 * Copies words, clicks the last paragraph with a given button and pastes after a set delay. Only
 * the two names with underscores, behind a middle click less than 750 ms old, are expected to be
 * dropped.
 */
import { openNote, settled } from '@dev/testing/editor';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

test.each([
  ['snake_case other_name2', 'middle', 749, 'dropped'],
  ['snake_case other_name2', 'middle', 750, 'pasted'],
  ['snake_case other_name2', 'left', 0, 'pasted'],
  ['snake_case word', 'middle', 0, 'pasted'],
  ['camelCase', 'middle', 0, 'pasted'],
] as const)('"%s", behind a click with the %s button by %i ms, is %s', async (words, button, delay, outcome) => {
  // The clock stands still, so the delay is exact to the millisecond.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
  const note = await openNote(`${words}\n\nend\n`);
  note.select(words);
  await userEvent.copy();
  await userEvent.click(note.view.dom.lastElementChild!, { button });
  clock.mockReturnValue(delay);
  note.select('end', 'after');
  await userEvent.paste();
  await settled();
  expect(note.view.state.doc.lastChild!.textContent).toBe(outcome === 'pasted' ? `end${words}` : 'end');
  note.close();
});
