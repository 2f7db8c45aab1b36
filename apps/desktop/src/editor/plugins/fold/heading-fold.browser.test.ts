/*
 * Drives the whole editor in a browser with real clicks and keys. Each test opens a note from its
 * Markdown, places the selection by words in the text, acts, and then compares two things: the
 * top-level blocks that have a box on the page, and the text that would be stored. A letter typed
 * after a key shows in that text where the caret went.
 */
import { expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { type OpenNote, openNote, phoneKeyboard } from '@dev/testing/editor';
import { revealPlace } from '../../handle/reveal-place';

// The buttons stand in the margin.
document.body.style.paddingInline = '2rem';

/** A folded heading as it is stored. */
const folded = (heading: string, size: number) =>
  `<div data-qv-collapsed="true" data-qv-fold="${size}">\n\n${heading}\n\n</div>\n\n`;

/**
 * Looked up anew at each call and in the order of the note, so index 0 is the first heading's
 * button.
 */
const buttons = (note: OpenNote) => [...note.view.dom.querySelectorAll<HTMLElement>('.qv-h-fold')];
const press = async (note: OpenNote, index = 0) => {
  // A missing button passes silently here and shows only in the checks that follow.
  const button = buttons(note)[index];
  if (button?.parentElement) await userEvent.hover(button.parentElement);
  if (button) await userEvent.click(button);
};
/** The text of the blocks that a person sees. */
const seen = (note: OpenNote) =>
  [...note.view.dom.children].filter((block) => block.getClientRects().length > 0).map((block) => block.textContent);

test('the button folds a heading with its section, and opens it again', async () => {
  // The section of A runs to C, the next heading of its level, so it takes in "one", "B" and
  // "two": three blocks.
  const text = '# A\n\none\n\n## B\n\ntwo\n\n# C\n\nthree\n';
  const note = await openNote(text);
  // Puts the caret into text that the fold is about to hide.
  note.select('two', 'after');
  await press(note);
  expect(seen(note)).toEqual(['A', 'C', 'three']);
  // Folding changes only how the heading is written; the hidden blocks stay in the text as they
  // were.
  expect(note.text()).toBe(text.replace('# A\n\n', folded('# A', 3)));
  // The caret left the hidden text.
  await note.type('!');
  expect(note.text()).toBe(text.replace('# A\n\n', folded('# A!', 3)));

  // A note opened from the stored text has no earlier state to lean on, so the fold must come from
  // the Markdown alone.
  const reopened = await note.reopen();
  reopened.select('three');
  expect(seen(reopened)).toEqual(['A!', 'C', 'three']);
  await press(reopened);
  expect(seen(reopened)).toEqual(['A!', 'one', 'B', 'two', 'C', 'three']);
  expect(reopened.text()).toBe(text.replace('A', 'A!'));
  // Opening by the button is a step that undo takes back, so the heading folds again.
  await reopened.press('Control+z');
  expect(seen(reopened)).toEqual(['A!', 'C', 'three']);
  reopened.close();
});

/**
 * Heading A with "one" and "two" hidden, stored with a size of 2.
 */
const FOLD = `${folded('# A', 2)}one\n\ntwo\n\n`;

// Each row gives the words to select, the side for the caret, the key, and the text expected after
// typing "x". After a join the caret stays at the seam, so "A" and "three" become "Axthree".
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
  expect(note.text().trimEnd()).toBe(expected.trimEnd());
  // No key may reach its goal by opening the fold.
  expect(seen(note)).not.toContain('one');
  note.close();
});

test.each([
  ['a heading', 'before\n\n# A\n', 'x A'],
  // A part of a folded heading is selected only together with what it hides, in plain sight.
  ['a heading behind a fold', `${folded('# before', 1)}hidden\n\n# A\n`, 'x hidden A'],
  ['a task', '- [ ] before\n- [ ] A\n', 'x A'],
])('ArrowLeft leads out of %s, and selects with Shift', async (_name, text, selected) => {
  const note = await openNote(text);
  note.select('A', 'before');
  await note.press('ArrowLeft');
  await note.type('x');
  expect(note.text()).toBe(text.replace('before', 'beforex'));
  note.select('A', 'after');
  // The first press takes in "A", the second crosses into the block before, and the third takes in
  // the "x" typed above. In the row with a fold, the second press selects hidden text without its
  // whole heading, which opens the fold.
  for (let times = 0; times < 3; times += 1) await note.press('Shift+ArrowLeft');
  expect(getSelection()?.toString().replace(/\s+/g, ' ')).toBe(selected);
  note.close();
});

test('boxes of every kind are hidden with their section', async () => {
  // The toggle is open itself, so its content can disappear only through the heading's fold.
  const toggle = '<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="false">\n\na\n\n</details>';
  // Toggle, tip, table and code block make up the size of 4. A kind whose own styles won over the
  // hiding would turn up in `seen`.
  const note = await openNote(
    `${folded('# A', 4)}${toggle}\n\n> [!tip]\n> b\n\n| c |\n| - |\n\n\`\`\`\nd\n\`\`\`\n\nend\n`,
  );
  expect(seen(note)).toEqual(['A', 'end']);
  note.close();
});

test('a phone keyboard, which names no keys, joins nothing with hidden text either', async () => {
  // The key's name matches no entry of the fold's keymap, so the deletion arrives as an editing
  // command and must still end like Backspace.
  const note = await openNote(`${FOLD}three\n`);
  note.select('three', 'before');
  await cdp().send('Input.dispatchKeyEvent', {
    type: 'keyDown',
    key: 'Unidentified',
    windowsVirtualKeyCode: 229,
    commands: ['deleteBackward'],
  });
  await note.type('x');
  expect(note.text().trimEnd()).toBe(FOLD.replace('# A', '# Axthree').trimEnd());
  note.close();
});

test('a selection that lands in a fold opens it, and undo goes on from there', async () => {
  const text = `x\n\n${FOLD}three\n`;
  const note = await openNote(text);
  note.select('x', 'after');
  await note.type('y');
  // Opens the fold by the selection alone, without its button.
  note.select('one');
  expect(seen(note)).toEqual(['xy', 'A', 'one', 'two', 'three']);
  await note.press('Control+z');
  // Undo takes back the "y" at once, because opening the fold left no step of its own in the
  // history.
  expect(seen(note)[0]).toBe('x');

  const other = await openNote(text);
  other.select('x');
  // This selects the heading together with all that it hides, so the fold may stay closed.
  await other.press('Control+a');
  expect(seen(other)).toEqual(['x', 'A', 'three']);
  note.close();
  other.close();
});

test('a fold grows with what comes into it, and only once a word is written to its end', async () => {
  const note = await openNote(`${FOLD}three\n`);
  const { view } = note;
  // The heading takes 3 positions, "one" 5.
  const size = () => view.state.doc.firstChild?.attrs['foldSize'];
  note.select('three', 'after');
  // Leaves a word half written, with the composition still running.
  await phoneKeyboard.show('wor');
  const paragraph = view.state.schema.node('paragraph', null, view.state.schema.text('new'));
  // Position 8 lies between "one" and "two", so the new block comes in among the hidden ones.
  view.dispatch(view.state.tr.insert(8, paragraph));
  expect(size()).toBe(2);
  await phoneKeyboard.take('word');
  // The size catches up only after the composition has ended, so the check has to wait for it.
  await vi.waitFor(() => expect(size()).toBe(3));
  note.close();
});

test('a long fold hides its blocks by a rule that follows every change', async () => {
  // More than the 100 blocks from which a style sheet takes over from marks on each block.
  const lines = Array.from({ length: 120 }, (_, index) => `line ${index}`);
  const note = await openNote(`before\n\n# A\n\n${lines.join('\n\n')}\n\n# B\n\nend\n`);
  await press(note);
  expect(seen(note)).toEqual(['before', 'A', 'B', 'end']);
  // No mark on any block proves that the sheet does the hiding.
  expect(note.view.dom.querySelector('.qv-folded')).toBeNull();
  note.select('before', 'after');
  // A block above the heading moves every hidden block's index up by one; a rule with the old
  // numbers would show the last line and hide the heading.
  await note.press('Enter');
  await note.type('new');
  expect(seen(note)).toEqual(['before', 'new', 'A', 'B', 'end']);
  await press(note);
  // "before", "new", "A", 120 lines, "B" and "end" make 125.
  expect(seen(note)).toHaveLength(125);
  note.close();
});

test('whoever is led to a heading or a moment sees it, whatever was folded around it', async () => {
  const turn = (start: number, words: string) => `<div class="qv-turn" data-start="${start}">\n\n${words}\n\n</div>`;
  const talk = `<section class="qv-transcription-block">\n\n${turn(0, 'Hello')}\n\n${turn(70, 'Sow the péas')}\n\n</section>`;
  // A hides five blocks: "two", B, "three", C and the transcription. B is folded within it and
  // hides "three", so leading someone to B has to open the outer fold.
  const note = await openNote(`one\n\n${folded('# A', 5)}two\n\n${folded('## B  b', 1)}three\n\n## C\n\n${talk}\n`);
  expect(seen(note)).toEqual(['one', 'A']);
  // The headings come back with runs of spaces made one, so "B  b" is listed as "B b".
  expect(revealPlace(note.view, { heading: 'D' })).toEqual({
    status: 'heading_missing',
    headings: ['A', 'B b', 'C'],
  });
  // The heading is found, but its section has no recording to look in.
  expect(revealPlace(note.view, { heading: 'b b', moment: '0:10' })).toEqual({
    status: 'moment_missing',
    reason: 'no_recording',
  });
  expect(revealPlace(note.view, { moment: 'beans' })).toEqual({ status: 'moment_missing', reason: 'not_said' });
  // Searches that failed have opened nothing.
  expect(seen(note)).toEqual(['one', 'A']);

  // Case and the number of spaces don't count in the match.
  expect(revealPlace(note.view, { heading: 'b b' })).toEqual({ status: 'shown', heading: 'B b' });
  expect(seen(note).slice(0, 5)).toEqual(['one', 'A', 'two', 'B  b', 'three']);
  // "the peas" finds "the péas", so accents don't count either. The turn begins at 70 seconds.
  expect(revealPlace(note.view, { heading: 'C', moment: 'the peas' })).toMatchObject({ heading: 'C', seconds: 70 });
  // 1:05 is 65 seconds, before the turn at 70, so the caret goes to the one that began at 0, while
  // the answer keeps the moment asked for.
  expect(revealPlace(note.view, { moment: '1:05' })).toMatchObject({ status: 'shown', seconds: 65 });
  expect(note.view.state.selection.$from.parent.textContent).toBe('Hello');
  note.close();
});
