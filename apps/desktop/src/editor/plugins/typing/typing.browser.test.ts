/*
 * Types, deletes, selects and composes in notes opened in a browser, and compares the Markdown
 * that comes out. In the rows given to textsAfter the first "|" is the caret, and one text comes
 * back for each key or piece of text, so an index picks the moment that is checked. The other
 * tests open a note themselves, place the selection by its words and close the note at the end.
 * Several run the same case through phoneKeyboard too, since a phone's input has to end in the
 * same text as keys do.
 */
import { expect, test } from 'vitest';
import { NodeSelection } from '@milkdown/kit/prose/state';
import { type OpenNote, openNote, phoneKeyboard, settled, textsAfter } from '@dev/testing/editor';

/** Keys by their names; anything else is typed. */
const pressOrWrite = (note: OpenNote, key: string) =>
  /^(?:[A-Z]\w+\+)*(?:[a-z]|[A-Z]\w+)$/.test(key) ? note.press(key) : note.type(key);

// The four inputs give four texts: the format, the format with "!", the format again, and the
// plain letters. The first undo may take back only "!", because leaveRule closes the history
// before a letter that follows a format. The second takes back what the rule made, and the letters
// that are left are saved with escapes, as "\---" for the divider.
test.each([
  ['a\n\n|\n', '---', 'a\n\n***\n', 'a\n\n\\---\n'],
  ['a\n\n|\n', '1. ', 'a\n\n1.\n', 'a\n\n1\\. \n'],
  ['a |\n', '**b**', 'a **b**\n', 'a \\*\\*b\\*\\*\n'],
])('in %j one undo gives back %j as it was typed', async (marked, letters, made, typed) => {
  const texts = await textsAfter(marked, [letters, '!', 'Control+z', 'Control+z'], pressOrWrite);
  // The place of "!" differs from row to row, so the second text is left out here and only
  // searched for the sign below.
  expect(texts.filter((_text, index) => index !== 1)).toEqual([made, made, typed]);
  expect(texts[1]).toContain('!');
});

// Enter has already begun the next item or quote, so typing its marker again must not nest a
// second one. A marker of another kind stays text: in a bullet list "1. c" is saved as "1\. c".
// After a divider the first Enter adds no empty line, but a second one does.
test.each([
  ['a\n\n|\n', ['---', 'Enter', 'b'], 'a\n\n***\n\nb\n'],
  ['a\n\n|\n', ['---', 'Enter', 'Enter', 'b'], 'a\n\n***\n\n<br />\n\nb\n'],
  ['- a|\n', ['Enter', '- ', 'b', 'Enter', '1. ', 'c'], '- a\n- b\n- 1\\. c\n'],
  ['1. a|\n', ['Enter', '2. ', 'b'], '1. a\n2. b\n'],
  ['- [ ] a|\n', ['Enter', '- ', 'b'], '- [ ] a\n- [ ] b\n'],
  ['- [ ] a|\n', ['Enter', '- [ ] ', 'b', 'Enter', '[x] ', 'c'], '- [ ] a\n- [ ] b\n- [x] c\n'],
  ['> a|\n', ['Enter', '> ', 'b'], '> a\n>\n> b\n'],
  [
    'x|\n',
    ['Enter', '| a | b |', 'Enter', '|-|-|', 'Enter', '1', 'Tab', '2'],
    'x\n\n| a | b |\n| - | - |\n| 1 | 2 |\n',
  ],
  ['`a\\\nb` |\n', ['Control+e', 'c d', 'Control+e', ' e'], '`a\\\nb` `c d` e\n'],
])('in %j whoever types the Markdown of each line (%j) gets no line or mark too many', async (marked, keys, saved) => {
  // Only the last text counts, as those before it hold lines that are still half typed.
  expect((await textsAfter(marked, keys, pressOrWrite)).at(-1)).toBe(saved);
});

test('each line is a step for undo, however fast it was typed', async () => {
  // Index 3 is the text after "c ". Each undo takes a line's letters together with the Enter
  // before them, so "b " is followed by no empty line after the first one.
  const texts = await textsAfter('a|\n', ['Enter', 'b ', 'Enter', 'c ', 'Control+z', 'Control+z'], pressOrWrite);
  expect(texts.slice(3)).toEqual(['a\n\nb \n\nc \n', 'a\n\nb \n', 'a\n']);
});

/**
 * Both markers have to outlive an edit beside or across them, so the expected texts are wrapped in
 * the same way as the marked ones.
 */
const region = (text: string) => `<!--qv-android-source-start:1-->\n\n${text}\n\n<!--qv-android-source-end:1-->`;
const toggle = (...lines: string[]) =>
  `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="false">\n\n${lines.join('\n\n')}\n\n</details>`;

/**
 * A string pattern replaces only the first match. That is the attribute, since the lines stand
 * behind it.
 */
const folded = (...lines: string[]) => toggle(...lines).replace('"false"', '"true"');

// Backspace takes away one thing at a time: an empty line above a heading goes and the heading
// stays, while below a text the heading itself first turns into a paragraph. Below hidden markers
// the text joins the toggle's title and the end marker stays behind it.
test.each([
  ['at a callout’s title', 'x\n\n> [!tip] |a\n> b\n\ny\n', 'x\n\na\n\nb\n\ny\n'],
  ['at the start of a quote that begins the note', '> |a\n\nb\n', 'a\n\nb\n'],
  ['in an emptied toggle between hidden markers', `${region(toggle('|'))}\n\nb\n`, `${region('<br />')}\n\nb\n`],
  ['below an empty line that stands above a heading', 'a\n\n<br />\n\n## |b\n', 'a\n\n## b\n'],
  ['at the start of a heading', 'a\n\n## |b\n', 'a\n\nb\n'],
  ['below hidden markers', `${region(toggle('T'))}\n\n|b\n`, `${region(toggle('Tb'))}\n`],
])('Backspace %s', async (_where, marked, saved) => {
  expect(await textsAfter(marked, ['Backspace'])).toEqual([saved]);
  // A phone erases without the key, and must come to the same text.
  expect(await textsAfter(marked, ['Backspace'], phoneKeyboard.erase)).toEqual([saved]);
});

// Delete pulls up only the first line of what follows, and the rest keeps its form: "c" stays an
// item, or the body of a callout that now has no title. Code is the exception, as its remaining
// lines join the paragraph with hard breaks. Code before a link stays unchanged.
test.each([
  ['before a list', 'a|\n\n- b\n- c\n', 'ab\n\n- c\n'],
  ['before a callout', 'a|\n\n> [!tip] b\n> c\n', 'ab\n\n> [!tip]\n> c\n'],
  ['before code', 'a|\n\n```\nb\nc\n```\n\nd\n', 'ab\\\nc\n\nd\n'],
  ['in code before a link', '```\na|\n```\n\n[[b]]\n', '```\na\n```\n\n[[b]]\n'],
  ['above hidden markers', `a|\n\n${region(toggle('T', 'b'))}\n`, `aT\n\n${region(toggle('b'))}\n`],
  ['before an item with a list of its own', 'a|\n\n- b\n  - c\n', 'ab\n\n- - c\n'],
  ['in a quote before a callout', '> a|\n\n> [!tip] b\n> c\n', '> ab\n\n> [!tip]\n> c\n'],
  ['in an empty line above a heading', 'a\n\n|\n\n# b\n', 'a\n\n# b\n'],
  ['at the start of an item', '- a\n- |bc\n', '- a\n- c\n'],
  ['at the start of a heading', '# |bc\n', '# c\n'],
])('Delete %s', async (_where, marked, saved) => {
  expect(await textsAfter(marked, ['Delete'])).toEqual([saved]);
});

// Backspace straight after Enter has to restore the block, even at the title of a folded toggle.
// With two Enters a callout keeps no empty line above "x", but an open toggle does.
test.each([
  ['- a\n- b|c\n', ['Home', 'Enter', 'Backspace'], '- a\n- bc\n'],
  ['## a|b\n', ['Enter', 'Backspace'], '## ab\n'],
  ['> [!tip] a|\n> b\n', ['Enter', 'Enter', 'x'], '> [!tip] a\n> x\n>\n> b\n'],
  [`${folded('a|', 'b')}\n`, ['Enter', 'Backspace', 'x'], `${folded('ax', 'b')}\n`],
  [`${toggle('a|', 'b')}\n`, ['Enter', 'Enter', 'x'], `${toggle('a', '<br />', 'x', 'b')}\n`],
])('in %j Enter takes no block apart for good: %j', async (marked, keys, saved) => {
  expect((await textsAfter(marked, keys)).at(-1)).toBe(saved);
});

test.each([
  ['# a|\n', '# aword\n\nnext\n'],
  ['- [x] a|\n', '- [x] aword\n- [ ] next\n'],
  ['> [!tip] a\n> b|\n', '> [!tip] a\n> bword\n>\n> next\n'],
])('in %j a phone keyboard starts a line in the middle of a composed word', async (marked, saved) => {
  const { show, breakLine } = phoneKeyboard;
  // The line break comes while "word" is still being composed, so the word must be neither lost
  // nor doubled. A new item below a ticked one starts unticked.
  const texts = await textsAfter(marked, ['word', 'next'], async (_note, word) => {
    await show(word);
    if (word === 'word') await breakLine();
  });
  expect(texts[1]).toBe(saved);
});

// A line break inside one piece of text stays in its block, as a hard break in a paragraph and as
// a break tag in a table cell. The "x" shows that the caret stands behind "two" and not at the end
// of the line.
test.each([
  ['a| b\n', 'aone\\\ntwox b\n'],
  ['a| | b\n--- | ---\n', '| aone<br>twox | b |\n| ------------ | - |\n'],
])('in %j lines that a phone keyboard writes at once stay whole, and the caret behind them', async (marked, saved) => {
  const texts = await textsAfter(marked, ['one\ntwo', 'x'], (_note, text) => phoneKeyboard.take(text));
  expect(texts[1]).toBe(saved);
});

/** The second block as a whole, or text from one block into another. */
test.each<[what: string, text: string, words: [string, string] | null, written: string, deleted: string]>([
  ['a divider', 'a\n\n---\n\nb\n', null, 'a\n\nx\n\nb\n', 'a\n\nb\n'],
  ['a table', 'a\n\n| b |\n| - |\n| c |\n\nd\n', null, 'a\n\nx\n\nd\n', 'a\n\nd\n'],
  ['a heading and a list', '# ab\n\n- c\n- de\n', ['b', 'd'], '# axe\n', '# ae\n'],
  ['a text and code', 'ab\n\n```\ncd\n```\n', ['b', 'c'], 'axd\n', 'ad\n'],
  ['a text and lines of code', 'ab\n\n```\ncd\nef\ngh\n```\n', ['b', 'e'], 'axf\\\ngh\n', 'af\\\ngh\n'],
])('keys and phone keyboards replace and delete %s alike', async (_what, text, words, written, deleted) => {
  // Three ways of writing share one result and two ways of deleting the other.
  const ways: [(note: OpenNote) => Promise<void>, string][] = [
    [(note) => note.type('x'), written],
    [() => phoneKeyboard.take('x'), written],
    [(note) => note.compose('x'), written],
    [(note) => note.press('Backspace'), deleted],
    [() => phoneKeyboard.erase(), deleted],
  ];
  for (const [act, saved] of ways) {
    // Each way gets a fresh note, so that nothing of the one before remains in its text or
    // history.
    const note = await openNote(text);
    const { view } = note;
    // The first paragraph holds one letter and so fills positions 0 to 3, which makes 3 the start
    // of the second block. Rows without words need a first block of just that size.
    if (words) note.selectThrough(...words);
    else view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 3)));
    view.focus();
    await act(note);
    await settled();
    expect(note.text()).toBe(saved);
    note.close();
  }
});

/** The caret's way there is a key, and an x follows it. */
test.each([
  ['Backspace', 'a\n\n---\n\n|b\n', 'a\n\nxb\n'],
  ['Delete', 'a|\n\n---\n\nb\n', 'ax\n\nb\n'],
  ['ArrowDown', 'a|\n\n---\n\nb\n', 'a\n\n---\n\nxb\n'],
  ['ArrowLeft', 'a\n\n---\n\n|b\n', 'ax\n\n---\n\nb\n'],
  ['Backspace', '```\na\n```\n\n|b [[c]]\n', '```\na\n```\n\nxb [[c]]\n'],
])('%s selects no block in %j, whose place the next letter would take', async (key, marked, saved) => {
  // Had the key selected the divider or the code as a whole, "x" would replace it and be missing
  // beside the letter.
  const texts = await textsAfter(marked, [key, 'x']);
  expect(texts[1]).toBe(saved);
});

// The second Backspace would delete a table that the first had merely selected. The "X" shows that
// the caret never left the start of "c".
test('Backspace below a table leaves it alone', async () => {
  const table = '| a |\n| - |\n| b |\n';
  const note = await openNote(`${table}\nc\n`);
  note.select('c', 'before');
  await note.press('Backspace');
  await note.press('Backspace');
  await note.type('X');
  expect(note.text()).toBe(`${table}\nXc\n`);
  note.close();
});

// The " c" lands in the note only if neither Tab nor Shift+Tab moved the focus. Escape lets the
// next Tab out, and a transaction without any change to the text, sent in between, must not cancel
// that. Back in the note, Tab stays inside again until another Escape.
test('Tab stays in the note, and leaves it behind Escape', async () => {
  const note = await openNote('a\n\n# b\n');
  const elsewhere = document.body.appendChild(document.createElement('button'));
  note.select('a', 'after');
  await note.press('Tab');
  await note.press('Shift+Tab');
  await note.type(' c');
  expect(note.text()).toBe('a c\n\n# b\n');
  await note.press('Escape');
  // Marks that come by themselves, as those of the spelling do
  note.view.dispatch(note.view.state.tr.setMeta('marks', true));
  await note.press('Tab');
  expect(document.activeElement).toBe(elsewhere);
  note.view.focus();
  await note.press('Tab');
  expect(note.view.hasFocus()).toBe(true);
  elsewhere.remove();
  note.close();
});

test('Escape and Tab lead out of lists and tables, too', async () => {
  const text = '- one\n- two\n\n| three |\n| --- |\n| four |\n';
  const note = await openNote(text);
  const elsewhere = document.body.appendChild(document.createElement('button'));
  for (const words of ['two', 'three']) {
    // The round before left the focus on the button.
    note.view.focus();
    note.select(words, 'after');
    await note.press('Escape');
    await note.press('Tab');
    expect(document.activeElement).toBe(elsewhere);
  }
  // Equal text means that Tab neither indented the item nor added a row on its way out.
  expect(note.text()).toBe(text);
  elsewhere.remove();
  note.close();
});
