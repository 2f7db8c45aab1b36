/*
 * Drives the task boxes through a real editor in the browser and compares the Markdown that comes
 * back. Clicks, the shortcut, typed markers, Enter and composed words each change a note, and most
 * tests read the result with `note.text()`. Where the text can't tell enough, the tests also look
 * at the box element, the scroll place or the DOM. A test closes the note it opened, so that the
 * next one starts with its own.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type OpenNote, openNote, phoneKeyboard, settled, textsAfter } from '@dev/testing/editor';

/**
 * Queries anew at each call, in document order, so a test can hold on to an element and ask later
 * whether it is still the one in use.
 */
const boxes = (note: OpenNote) => [...note.view.dom.querySelectorAll<HTMLElement>('.qv-task-check')];

test('a box ticks its task and takes nothing else from the person', async () => {
  // Blocks that are skipped have no certain height.
  document.documentElement.dataset['lazy'] = 'false';
  // Sixty paragraphs push the tasks far down, so that reaching them needs scrolling while the
  // caret stays at the top.
  const lines = Array.from({ length: 60 }, (_, index) => `Line ${index}`).join('\n\n');
  const note = await openNote(`${lines}\n\n1. [ ] *buy*   milk\n2. [x]\n`);
  note.select('Line 0', 'after');
  const [box] = boxes(note);
  box!.scrollIntoView();
  const place = scrollY;
  expect(place).toBeGreaterThan(0);

  await userEvent.click(box!);
  expect(note.text()).toContain('1. [x] *buy*   milk\n2. [x]\n');
  // The element itself has to survive the tick, not just an equal one; the focus further down goes
  // to this same box.
  expect(boxes(note)).toContain(box);
  expect(box).toMatchObject({ ariaChecked: 'true', ariaLabel: 'Task: buy milk' });
  expect(boxes(note)[1]!.ariaLabel).toBe('Empty task');
  await note.press('Control+z');
  expect(note.text()).toContain('1. [ ] *buy*   milk\n');
  expect(scrollY).toBe(place);

  box!.focus();
  await userEvent.keyboard('{ >5/}');
  expect(note.text()).toContain('1. [x] *buy*   milk\n');
  note.close();
  // The flag sits on the document element, which outlives the note, so closing the note would not
  // take it away.
  delete document.documentElement.dataset['lazy'];
});

test('the shortcut gives all selected tasks the state that the first one lacks', async () => {
  const note = await openNote('- [x] a\n- b\n- [ ] c\n  - [x] d\n\ne\n');
  note.view.focus();
  await note.press('Control+a');
  await note.press('Control+Enter');
  // `a` comes first and is done, so all tasks become open: `c` already is, the nested `d` changes,
  // and `b` gets no box.
  expect(note.text()).toBe('- [ ] a\n- b\n- [ ] c\n  - [ ] d\n\ne\n');
  await note.press('Control+Enter');
  expect(note.text()).toBe('- [x] a\n- b\n- [x] c\n  - [x] d\n\ne\n');
  await note.press('Control+z');
  expect(note.text()).toBe('- [ ] a\n- b\n- [ ] c\n  - [ ] d\n\ne\n');
  note.close();
});

test('nothing is ticked where the note or its format can’t hold it', async () => {
  const note = await openNote('- [ ] a\n', { documentFormat: 'docx' });
  const [box] = boxes(note);
  // The first round tests the format alone; the second drops the format and makes the note
  // read-only.
  for (const props of [{}, { documentFormat: undefined, readOnly: true }]) {
    await note.give(props);
    await expect.poll(() => box!.ariaDisabled).toBe('true');
    // A direct DOM click reaches the box even while it is marked as disabled.
    box!.click();
    expect(note.text()).toBe('- [ ] a\n');
  }
  await note.give({ readOnly: false });
  await expect.poll(() => box!.ariaDisabled).toBe('false');
  box!.click();
  expect(note.text()).toBe('- [x] a\n');
  note.close();
});

// The bar marks the caret. In the last two rows the marker stays text, so its bracket is saved
// with a backslash.
test.each([
  ['a paragraph', 'x\n\n|a\n', '[ ] ', 'x\n\n* [ ] a\n'],
  ['a paragraph, with a blank left over', '|  a\n', '[x] ', '* [x] a\n'],
  ['a paragraph below a list', '- x\n\n|a\n', '[] ', '- x\n- [ ] a\n'],
  ['a list item', '1. |a\n2. b\n', '[X] ', '1. [x] a\n2. b\n'],
  ['a task', '- [ ] |a\n', '[x] ', '- [x] a\n'],
  ["an item's second paragraph", '- x\n\n  |a\n', '[x] ', '- x\n\n  \\[x] a\n'],
  ['a heading', '# |a\n', '[x] ', '# \\[x] a\n'],
])('a box typed at the start of %s', async (_where, marked, typed, saved) => {
  expect(await textsAfter(marked, [typed], (note, letters) => note.type(letters))).toEqual([saved]);
});

test('what was said keeps its box as text', async () => {
  const note = await openNote('');
  const { schema, tr } = note.view.state;
  const paragraph = schema.node('paragraph', null, schema.text('said'));
  const body = schema.node('transcription_body', null, schema.node('transcript_turn', null, paragraph));
  note.view.dispatch(tr.replaceWith(0, tr.doc.content.size, schema.node('transcription_block', null, body)));
  note.select('said', 'before');
  await note.type('[x] ');
  // Had the marker become a box, only `said` would be left.
  expect(note.view.state.doc.textContent).toBe('[x] said');
  note.close();
});

test.each([
  ['at the end of a done task', '- [x] a|\n', ['- [x] a\n- [ ]\n']],
  ['at its start', '- [x] |a\n', ['- [ ]\n- [x] a\n']],
  ['within', '- [x] a|b\n', ['- [x] a\n- [x] b\n']],
  ['out of a list in a done task', '- [x] a\n  - b|\n', ['- [x] a\n  - b\n  -\n', '- [x] a\n  - b\n- [ ]\n']],
])('Enter %s', async (_where, marked, saved) => {
  // Presses Enter once for each expected text. In the last row the first press leaves an empty
  // nested item, and the second turns it into an open task of the outer list.
  expect(
    await textsAfter(
      marked,
      saved.map(() => 'Enter'),
    ),
  ).toEqual(saved);
});

test('a word that is being composed survives a tick of its own task', async () => {
  const note = await openNote('- [ ] a\n- [ ] b\n');
  note.select('a', 'after');
  await phoneKeyboard.show('wo');
  await settled();
  await userEvent.click(boxes(note)[0]!);
  expect(note.view.composing).toBe(true);
  await note.compose('wor', 'word');
  expect(note.text()).toBe('- [x] aword\n- [ ] b\n');
  // The DOM is compared as well, since a redraw during composition could double or drop letters
  // that the document has right.
  expect(note.view.dom.textContent).toBe('awordb');
  note.close();
});
