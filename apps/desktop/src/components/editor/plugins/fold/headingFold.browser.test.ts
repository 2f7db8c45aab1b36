/*
 * Folds headings in a real browser and compares both what is visible and what is stored. Each test
 * opens a note from Markdown, acts by pointer or keys, then reads the blocks that still have a box
 * on the screen and the Markdown written back. A typed character shows where the caret ended up.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type OpenNote, openNote } from '@dev/testing/editor';

// The buttons stand in the margin.
document.body.style.paddingInline = '2rem';

/** A folded heading as it is stored. */
const folded = (heading: string, size: number) =>
  `<div data-qv-collapsed="true" data-qv-fold="${size}">\n\n${heading}\n\n</div>\n\n`;

const buttons = (note: OpenNote) => [...note.view.dom.querySelectorAll<HTMLElement>('.qv-h-fold')];
const press = async (note: OpenNote, index = 0) => {
  // Without a button at this index nothing is pressed, and the test fails only at its next
  // expectation.
  const button = buttons(note)[index];
  if (button?.parentElement) await userEvent.hover(button.parentElement);
  if (button) await userEvent.click(button);
};
/** The text of the blocks that a person sees. */
const seen = (note: OpenNote) =>
  [...note.view.dom.children]
    .filter((block) => block.getClientRects().length > 0)
    .map((block) => block.textContent.replace('expand_more', ''));

test('the button folds a heading with its section, and opens it again', async () => {
  const text = '# A\n\none\n\n## B\n\ntwo\n\n# C\n\nthree\n';
  const note = await openNote(text);
  note.select('two', 'after');
  await press(note);
  expect(seen(note)).toEqual(['A', 'C', 'three']);
  // The size 3 counts `one`, `B` and `two`: the section runs past the deeper heading up to `# C`.
  expect(note.text()).toBe(text.replace('# A\n\n', folded('# A', 3)));
  // The caret left the hidden text.
  await note.type('!');
  expect(note.text()).toBe(text.replace('# A\n\n', folded('# A!', 3)));

  const reopened = await note.reopen();
  reopened.select('three');
  expect(seen(reopened)).toEqual(['A!', 'C', 'three']);
  await press(reopened);
  expect(seen(reopened)).toEqual(['A!', 'one', 'B', 'two', 'C', 'three']);
  expect(reopened.text()).toBe(text.replace('A', 'A!'));
  // Opening a fold is a step in the history, so undo folds the heading again.
  await reopened.press('Control+z');
  expect(seen(reopened)).toEqual(['A!', 'C', 'three']);
  reopened.close();
});

const FOLD = `${folded('# A', 2)}one\n\ntwo\n\n`;

// The `x` typed after the key marks the caret: `xthree` means behind the fold, `# Ax` means at the
// heading's end.
test.each([
  ['Enter at the end opens a line behind the fold', 'A', 'after', 'Enter', `${FOLD}x\n\nthree\n`],
  ['ArrowDown goes behind the fold', 'A', 'after', 'ArrowDown', `${FOLD}xthree\n`],
  ['ArrowRight goes behind the fold', 'A', 'after', 'ArrowRight', `${FOLD}xthree\n`],
  ['ArrowUp goes to the heading', 'three', 'before', 'ArrowUp', `${FOLD.replace('# A', '# Ax')}three\n`],
  ['ArrowLeft goes to the heading', 'three', 'before', 'ArrowLeft', `${FOLD.replace('# A', '# Ax')}three\n`],
  ['Backspace joins the heading', 'three', 'before', 'Backspace', FOLD.replace('# A', '# Axthree')],
  ['Delete joins the heading', 'A', 'after', 'Delete', FOLD.replace('# A', '# Axthree')],
] as const)('%s', async (_name, words, how, key, expected) => {
  const note = await openNote(`${FOLD}three\n`);
  note.select(words, how);
  await note.press(key);
  await note.type('x');
  // Line ends are trimmed because joining `three` to the heading leaves the blank lines of `FOLD`
  // at the end.
  expect(note.text().trimEnd()).toBe(expected.trimEnd());
  expect(seen(note)).not.toContain('one');
  note.close();
});
