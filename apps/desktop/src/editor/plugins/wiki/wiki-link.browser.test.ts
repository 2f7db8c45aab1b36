/*
 * Checks the links that stand in a note as chips: when written brackets become one, and how keys,
 * a phone's keyboard, undo and the mouse deal with it. Each test opens its own note, acts on it as
 * a person would, and compares the saved Markdown or the chips found in the page. The Markdown
 * alone can't tell a chip from brackets left as text, so some tests look at both.
 */
import { userEvent } from 'vitest/browser';
import { afterEach, expect, test, vi } from 'vitest';
import { type OpenNote, openNote, phoneKeyboard, settled, textsAfter } from '@dev/testing/editor';
import { useWikiServices } from './wiki-services';

// The services are shared by all notes, so a handler that stayed would be called in later tests.
afterEach(() => useWikiServices.setState({ wikiOpenHandler: undefined }));

const chipsOf = ({ view }: OpenNote) => [...view.dom.querySelectorAll<HTMLElement>('.qv-wikilink')];

// The columns are what is typed, what is saved and the labels of the chips. A "!" before the
// brackets, code, and a format that changes inside them each prevent a chip. In the last row only
// "[[No" is bold, so the brackets stay text.
test.each([
  ['See [[Note|that one]] now', 'See [[Note|that one]] now', ['that one']],
  ['An embed ![[Picture]]', 'An embed ![[Picture]]', []],
  ['`[[Note]]` in code', '`[[Note]]` in code', []],
  ['Half **[[No** te]]', 'Half **\\[\\[No** te]]', []],
])('%j is typed', async (typed, saved, labels) => {
  const note = await openNote('');
  note.view.focus();
  await note.type(typed);
  expect(note.text()).toBe(`${saved}\n`);
  expect(chipsOf(note).map((chip) => chip.textContent)).toEqual(labels);
  note.close();
});

test('a link becomes its text in code, and a link again without it', async () => {
  const note = await openNote('See [[quenvarlis:note:1|Garden]] now\n');
  note.select('See', 'before');
  await note.press('Control+a');
  note.handle.toggle('code');
  expect(note.text()).toBe('`See [[quenvarlis:note:1|Garden]] now`\n');
  // Taking a format away changes no text, yet the selected text has to be looked at again for the
  // link to come back.
  note.handle.toggle('code');
  expect(chipsOf(note)).toHaveLength(1);
  // Takes back the second toggle together with the chip that it brought, so the text is in code
  // again.
  note.handle.undo();
  expect(chipsOf(note)).toHaveLength(0);
  note.close();
});

/**
 * Names of one character are typed as text, longer ones such as "Enter" are pressed as keys.
 */
const type = (note: OpenNote, key: string) => (key.length === 1 ? note.type(key) : note.press(key));

// The "|" outside the brackets is the caret. An arrow that meets a link selects it first: of three
// presses in "a |[[Note]]b" one selects the link, one leaves it and one passes the "b", so the "x"
// comes last.
test.each([
  ['Backspace behind a link takes it', 'a [[Note]]| b', ['Backspace'], 'a  b'],
  ['Delete before a link takes it', 'a |[[Note]] b', ['Delete'], 'a  b'],
  ['a letter leaves the link that an arrow has selected', 'a |[[Note]] b', ['ArrowRight', 'x'], 'a [[Note]]x b'],
  ['Enter leaves it, too', 'a |[[Note]]b', ['ArrowRight', 'Enter'], 'a [[Note]]\n\nb'],
  ['arrows lead past it', 'a |[[Note]]b', ['ArrowRight', 'ArrowRight', 'ArrowRight', 'x'], 'a [[Note]]bx'],
  ['Backspace takes the selected link', 'a [[Note]]|b', ['ArrowLeft', 'Backspace'], 'a b'],
])('%s', async (_what, marked, keys, saved) => {
  expect((await textsAfter(`${marked}\n`, keys, type)).at(-1)).toBe(`${saved}\n`);
});

test('undo takes back what was typed, and no other letters, when a link became one only later', async () => {
  const note = await openNote('first words\n');
  note.select('first ', 'after');
  await note.type('[[]] ');
  // From behind the space, three steps lead over it and both closing brackets, to the place
  // between the pairs.
  for (let step = 0; step < 3; step += 1) await note.press('ArrowLeft');
  // While the caret is inside the brackets they stay text, even though the link is whole by now.
  await note.type('Plan');
  await note.press('End');
  // An edit elsewhere in the paragraph, with the caret outside the brackets, lets them become a
  // chip.
  await note.type('!');
  expect(note.view.dom.querySelector('.qv-wikilink')).not.toBeNull();
  for (let step = 0; step < 5; step += 1) await note.press('Control+z');
  expect(note.text()).toBe('first words\n');
  note.close();
});

test("a phone's keyboard writes and deletes beside a link", async () => {
  const note = await openNote('a [[Note]]\n');
  note.select('a ', 'after');
  await note.press('ArrowRight');
  await note.compose('w', 'wo', 'word ');
  expect(note.text()).toBe('a word [[Note]]\n');
  await note.press('End');
  await phoneKeyboard.show('[[Tw');
  await phoneKeyboard.show('[[Two]]');
  // The second link is whole but still being composed, so it becomes a chip only once the
  // keyboard's text is taken.
  expect(chipsOf(note)).toHaveLength(1);
  await phoneKeyboard.take('[[Two]]');
  await expect.poll(() => chipsOf(note)).toHaveLength(2);
  // One press deletes the whole chip, not just its last bracket.
  await phoneKeyboard.erase();
  expect(note.text()).toBe('a word [[Note]]\n');
  note.close();
});

/** A tag that shows nothing has no side that a person could see. */
test.each([
  ['a [[Note]] c\n', 'a [[Note]]x c\n'],
  ['a [^1] c\n\n[^1]: b\n', 'a [^1]x c\n\n[^1]: b\n'],
  ['a <kbd> c\n', 'a x<kbd> c\n'],
])('in %j the arrow keys select something on their way, and what is written then leaves it', async (text, saved) => {
  // Each way of writing gets a fresh note, as the "x" of the first would change the text for the
  // second.
  for (const write of [(note: OpenNote) => note.type('x'), () => phoneKeyboard.take('x')]) {
    const note = await openNote(text);
    note.select('a ', 'after');
    await note.press('ArrowRight');
    await write(note);
    await settled();
    expect(note.text()).toBe(saved);
    note.close();
  }
});

test('a press opens a link, and sets the caret at its edges', async () => {
  const wikiOpenHandler = vi.fn();
  useWikiServices.setState({ wikiOpenHandler });
  const note = await openNote('a [[quenvarlis:note:1|A note about the garden]] b\n');
  const [chip] = chipsOf(note);
  if (!chip) throw new Error('There is no link.');
  const { offsetWidth: width, offsetHeight: height } = chip;
  const pressAt = (x: number) => userEvent.click(chip, { position: { x, y: height / 2 } });
  // Five pixels from an edge a press sets the caret beside the link and opens nothing, as long as
  // the note can be edited.
  await pressAt(5);
  await note.type('1');
  await pressAt(width - 5);
  await note.type('2');
  expect(wikiOpenHandler).not.toHaveBeenCalled();
  expect(note.text()).toBe('a 1[[quenvarlis:note:1|A note about the garden]]2 b\n');

  await pressAt(width / 2);
  await note.press('Enter');
  await note.give({ readOnly: true });
  await pressAt(5);
  chip.focus();
  await userEvent.keyboard('{Enter}');
  // Four calls: the press in the middle, Enter after it, the press near the edge now that the note
  // is locked, and Enter on the focused chip.
  expect(wikiOpenHandler.mock.calls.map(([target]) => target)).toEqual(Array(4).fill('quenvarlis:note:1'));
  note.close();
});
