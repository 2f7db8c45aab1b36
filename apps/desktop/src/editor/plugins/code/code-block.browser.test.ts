/*
 * Works on code blocks with keys, clicks and composed input in a real browser, and compares the
 * Markdown that `text()` returns with what should be saved. Colours aren't part of that Markdown,
 * so `painted` reads them from the highlights of the page. Those are shared by the notes that are
 * open, which is why a note has to be closed before the next test counts them.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type OpenNote, openNote, phoneKeyboard, textsAfter } from '@dev/testing/editor';

// The first three keys leave the block from the middle of its line, and " a;" stays behind in the
// code. Enter is the counterpart that breaks the line and stays inside.
test.each([
  ['Control+Enter', 'one\n\n```js\nlet a;\n```\n\nnext\n\ntwo\n'],
  ['Shift+Enter', 'one\n\n```js\nlet a;\n```\n\nnext\n\ntwo\n'],
  ['Escape', 'one\n\n```js\nlet a;\n```\n\nnext\n\ntwo\n'],
  ['Enter', 'one\n\n```js\nlet\nnext a;\n```\n\ntwo\n'],
])('%s in code', async (key, saved) => {
  const note = await openNote('one\n\n```js\nlet a;\n```\n\ntwo\n');
  note.select('let', 'after');
  await note.press(key);
  await note.type('next');
  expect(note.text()).toBe(saved);
  note.close();
});

test('Tab moves code in, and Shift with it out again, line by line', async () => {
  const note = await openNote('```py\nif a:\n    b\nc\nd\n```\n\nend\n');
  // The selection covers just parts of two lines, yet both move as a whole. Of the two steps back,
  // the second finds "c" already at the margin and moves "b" alone.
  note.select('b\nc');
  await note.press('Tab');
  expect(note.text()).toBe('```py\nif a:\n        b\n    c\nd\n```\n\nend\n');
  await note.press('Shift+Tab');
  await note.press('Shift+Tab');
  expect(note.text()).toBe('```py\nif a:\nb\nc\nd\n```\n\nend\n');
  note.select('d', 'after');
  // With a bare caret Tab writes blanks where the caret is, two of them here, and doesn't move the
  // line.
  await note.press('Tab');
  await note.type('e');
  expect(note.text()).toBe('```py\nif a:\nb\nc\nd  e\n```\n\nend\n');
  note.close();
});

test.each([
  ['at the start of a line', '|\treturn 1'],
  ['in front of its first word', '\t|return 1'],
  ['in the middle of a line', '\tre|turn 1'],
  ['behind a tab at its end', '\treturn 1\t|'],
  ['in an empty line', '|'],
])('code with tabs takes every key %s', async (_, line) => {
  const withLine = (text: string) => `\`\`\`go\n\tfor {\n${line.replace('|', text)}\n\t}\n\`\`\`\n\nend\n`;
  // The steps run one after another in the same note, and each text is what should stand at the
  // caret's place by then. "ab" gets a line break, then a composed "wo", which Backspace shortens
  // to "w".
  const steps: readonly [string, (note: OpenNote) => Promise<void>][] = [
    ['ab', ({ type }) => type('ab')],
    ['ab\n', ({ press }) => press('Enter')],
    ['ab\nwo', ({ compose }) => compose('w', 'wo')],
    ['ab\nw', ({ press }) => press('Backspace')],
    ['ab\nw\n', phoneKeyboard.breakLine],
    ['ab\nw', phoneKeyboard.erase],
  ];
  // The sign marks the caret's place, even in an empty line. Deleting it leaves the caret there,
  // with the tabs around it untouched.
  const note = await openNote(withLine('§'));
  note.select('§');
  await note.press('Delete');
  for (const [text, act] of steps) {
    await act(note);
    expect(note.text()).toBe(withLine(text));
  }
  note.close();
});

test('a link or a picture in a line that becomes code is there as Markdown', async () => {
  const line = '[[Plan]] **a** [web](https://x.org)';
  const code = '```js\n[[Plan]] a [web](https://x.org)\n```\n';
  const type = (note: OpenNote, letters: string) => note.type(letters);
  // The blank after "```js" sets off the rule. Bold has no place in code and leaves a bare "a",
  // while both links are written out with their targets.
  expect(await textsAfter(`|${line}\n`, ['```js '], type)).toEqual([code]);
  const toggle = async ({ handle }: OpenNote) => handle.toggleBlock('codeBlock');
  expect(await textsAfter(`|${line}\n`, ['once'], toggle)).toEqual([code.replace('js', '')]);
  expect(await textsAfter(`|${line}\n`, ['Control+Alt+c'])).toEqual([code.replace('js', '')]);

  const note = await openNote('![i](data:,)\n');
  // A picture has no letters to search for, so the object replacement character stands for it.
  note.select('\ufffc', 'before');
  await note.press('Control+Alt+c');
  expect(note.text()).toBe('```\n![i](data:,)\n```\n');
  note.close();
});

test('a picture in a table, where no code can stand, stays one', async () => {
  const table = '| ![i](data:,) x |\n| -------------- |\n';
  const note = await openNote(table);
  note.select('x');
  await note.press('Control+Alt+c');
  expect(note.text()).toBe(table);
  note.close();
});

test('Backspace at the start makes a paragraph of the code, line by line, and one undo brings the code back', async () => {
  const saved = '```js\nlet a;\n\nlet b;\n```\n\nend\n';
  const note = await openNote(saved);
  note.select('let a', 'before');
  await note.press('Backspace');
  // The three lines become one paragraph with hard breaks, which Markdown writes as a backslash at
  // the end of a line. The empty line keeps its own.
  expect(note.text()).toBe('let a;\\\n\\\nlet b;\n\nend\n');
  await note.press('Control+z');
  expect(note.text()).toBe(saved);
  note.close();
});

test('each of two notes gets the language that is chosen in it, and one undo takes it back', async () => {
  const saved = '```\nx = 1\n```\n\nend\n';
  // Both notes are open at the same time, so a choice that reached the wrong editor would show in
  // the text.
  const notes = [await openNote(saved), await openNote(saved)] as const;
  for (const { view, text, press } of notes) {
    const languages = view.dom.querySelector('select')!;
    await userEvent.hover(view.dom.querySelector('pre')!);
    await userEvent.selectOptions(languages, 'python');
    expect(text()).toBe('```python\nx = 1\n```\n\nend\n');
    await press('Control+z');
    expect(text()).toBe(saved);
    // Undo changes the block, and the list has to follow it back to the empty value that stands
    // for "plain".
    expect(languages.value).toBe('');
  }
  for (const note of notes) note.close();
});

test('a click above the code, beside its buttons, is a click into the code', async () => {
  const note = await openNote('one\n\n```js\nlet a;\n```\n');
  note.select('one', 'after');
  const code = note.view.dom.querySelector('pre') ?? note.view.dom;
  // Four pixels below the upper edge lies the strip of the toolbar. The caret has to leave "one"
  // and land before "let".
  await userEvent.click(code, { position: { x: 100, y: 4 } });
  await note.type('x');
  expect(note.text()).toBe('one\n\n```js\nxlet a;\n```\n');
  note.close();
});

test('a language that isn’t in the list shows and stays', async () => {
  const note = await openNote('```mermaid\ngraph TD\n```\n\nend\n');
  expect(note.view.dom.querySelector('select')?.value).toBe('mermaid');
  note.select('TD', 'after');
  await note.type(' x');
  expect(note.text()).toBe('```mermaid\ngraph TD x\n```\n\nend\n');
  note.close();
});

test('copies the code as it is now', async () => {
  // The replaced method records what would be copied, so the test doesn't depend on leave to use
  // the clipboard.
  const written = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const note = await openNote('```js\nlet a;\n```\n\nend\n');
  note.select('let', 'after');
  await note.type('ter');
  await userEvent.click(note.view.dom.querySelector('.qv-code-block-copy')!);
  // "let" became "letter" after the note was opened, so a text remembered from the start would
  // fail here.
  expect(written).toHaveBeenCalledWith('letter a;');
  await expect.poll(() => note.view.dom.querySelector('.qv-code-block-copy--done')).not.toBeNull();
  expect(note.view.hasFocus()).toBe(true);
  note.close();
});

test('code is coloured by its language, else by the one that it looks like, and the colours follow', async () => {
  const note = await openNote('```js\nlet a = "b";\n```\n\n```\ndef f():\n    return "c"\n```\n\nend\n');
  // The colours arrive later than the text, hence the polling. The list mixes both blocks: "let"
  // comes from the first, "def" and "return" from the one without a language.
  await expect.poll(() => painted('keyword')).toEqual(['def', 'let', 'return']);
  expect(painted('text')).toEqual(['"b"', '"c"']);

  note.select('let', 'before');
  await note.compose('if', 'if (');
  await expect.poll(() => painted('keyword')).toEqual(['def', 'if', 'let', 'return']);
  expect(note.text()).toContain('if (let a');
  note.close();
  // A closed note must take its stretches out of the shared highlights.
  await expect.poll(() => painted('keyword')).toEqual([]);
});

/** The stretches of text that have a colour, by the alphabet. */
function painted(colour: string): string[] {
  // A highlight may hold ranges that can't give their text, so a live range is built from the same
  // ends. A colour that isn't registered counts as no stretches.
  const texts = Array.from(CSS.highlights.get(`qv-code-${colour}`) ?? [], (stretch) => {
    const range = document.createRange();
    range.setStart(stretch.startContainer, stretch.startOffset);
    range.setEnd(stretch.endContainer, stretch.endOffset);
    return range.toString();
  });
  return texts.sort();
}
