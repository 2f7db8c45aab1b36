/*
 * Checks how formats kept as HTML tags, and signs that Markdown could misread, get from a note
 * into the editor and back. Samples take two paths: parsed and written without their source, where
 * each comes out in its normal form, and opened in an editor, where an edit beside them must leave
 * their spelling alone. The tests behind these edit with keys and compare the note's text, or look
 * at what is drawn for hidden tags and spoilers.
 */
import { expect, onTestFinished, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { openNote } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';

/** Without its source a text is written anew, in the form that each format has. */
const WRITTEN_ANEW = [
  ['<U class="x">a</U>', '<u>a</u>'],
  ['<span style="color: red; font-size: 12px">a</span>', '<span style="color:red">a</span>'],
  // What was replaced by an inner tag goes on behind it.
  ['a<sub>b<sup>c</sup>d</sub>', 'a<sub>b</sub><sup>c</sup><sub>d</sub>'],
  [
    '<span style="color:red">a<span style="color:blue">b</span>c</span>',
    '<span style="color:red">a</span><span style="color:blue">b</span><span style="color:red">c</span>',
  ],
  ['<a href="x" title="a &amp; b">c</a>', '[c](x "a & b")'],
  ['<span style="font-family:"A B", serif">a</span>', `<span style="font-family:'A B', serif">a</span>`],
  ['5 \\* 3 \\_ \\*a', '5 * 3 _ \\*a'],
  ['=B1\\*2', '=B1*2'],
] as const;

test.each(WRITTEN_ANEW)('%s is written as %s', async (line, anew) => {
  const { parse, write } = await noteMarkdown();
  // The "x " keeps the sample off the start of the line, where signs can mean something else.
  const read = parse(`x ${line}\n`);
  // The trip through JSON builds new node objects, so nothing tied to the parsed ones reaches the
  // writer. In the sub and sup sample the inner mark excludes the outer one, which is opened again
  // for "d": three pairs come out of two.
  expect(write(read.type.schema.nodeFromJSON(read.toJSON()))).toBe(`x ${anew}\n`);
});

test.each([
  ...WRITTEN_ANEW.map(([line]) => line),
  '<u>a</u> <sub>b</sub> <sup>c</sup> <mark>d</mark>',
  '<span style="color:red">a <span class="tg-spoiler">b</span> c</span>',
  '<mark style="background-color:#ff0">a</mark> <span style="font-size:12px">b</span>',
  // A format that begins with another one stays one format.
  '[**Install** guide](url) <u>**Old** price</u> ~~**Old** price~~ <mark>*a* [b](c)</mark>',
  // Tags that cross each other, or that mean no format, stay.
  '<u>a <span style="color:red">b</u> c</span>',
  '<span style="background-color:red">a</span> <a name="x">b</a> <kbd>c</kbd>',
  '<a href="x"> <span></span><br></a>',
  '\\<b \\[a]\\(b) **c**',
  '~10 ms (~5 *ms*)',
  '"*" in `a`',
  '~10 ms \\~5~',
  '[a](b?c=d&e=f) g  \nh',
  '[12:30] [sic] [x] a',
  '\\[12:30] \\[sic] a',
  '[sic] a\n\n[other]: b',
  '=B1\\*2\\*C1',
])('a sign before it changes nothing in %s', async (line) => {
  const note = await openNote(`x ${line}\n`);
  note.select('x', 'after');
  // The edit falls into the sample's own paragraph, so that paragraph has to be written again.
  // Even <U class="x"> must then keep its capital and its class.
  await note.type('&');
  expect(note.text()).toBe(`x& ${line}\n`);
  note.close();
});

test('a blank that Enter leaves at the start of a line is not written, an indent by hand is', async () => {
  const note = await openNote('one two\n\n**three**\n');
  note.select('one', 'after');
  await note.press('Enter');
  expect(note.text()).toBe('one\n\ntwo\n\n**three**\n');
  note.select('three', 'before');
  await note.press('Home');
  // Four blanks stand as a text of their own before the bold word, and are written as "&#x20;" and
  // three blanks.
  await note.type('    ');
  const reopened = await note.reopen();
  expect(reopened.text()).toContain('**three**');
  // Had the line been read as code, the stars would be part of this text.
  expect(reopened.view.state.doc.child(2).textContent).toBe('    three');
  reopened.close();
});

test('a line break that ends a paragraph is not written, nor is the blank behind it', async () => {
  const note = await openNote('one\n\ntwo\n');
  note.select('one', 'after');
  await note.press('Shift+Enter');
  await note.type(' ');
  expect(note.text()).toBe('one\n\ntwo\n');
  note.close();
});

test('a wrapped paragraph that becomes a part of a heading goes on in its line', async () => {
  const note = await openNote('### One\n\ntwo\nthree\n');
  note.select('two', 'before');
  await note.press('Backspace');
  // A heading of this form ends with its line, so a line break kept before "three" would push that
  // word out of it.
  expect(note.text()).toBe('### Onetwo three\n');
  note.close();
});

test('underlines with its key, and hides a tag that shows nothing', async () => {
  const note = await openNote('some <kbd>words</kbd>\n');
  note.select('some');
  await note.press('Control+u');
  expect(note.text()).toBe('<u>some</u> <kbd>words</kbd>\n');
  // innerText leaves out what isn't rendered, so the kbd tags count as hidden here although the
  // note still has them.
  expect(note.view.dom.innerText.trim()).toBe('some words');
});

test('a spoiler covers its words, also where the system forces its colours', async () => {
  const force = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
  await force('active');
  // The emulation belongs to the page and not to the note, so it is taken back even when an
  // expectation fails.
  onTestFinished(async () => {
    await force('none');
  });
  const note = await openNote('a <span class="tg-spoiler">secret</span>\n');
  const { backgroundColor } = getComputedStyle(note.view.dom.querySelector('.qv-spoiler')!);
  expect(backgroundColor).toBe(getComputedStyle(note.view.dom).color);
});

test.each([false, true])('a spoiler shows and hides what it covers (readOnly: %s)', async (readOnly) => {
  const note = await openNote('a <span class="tg-spoiler">secret</span>\n', { readOnly });
  // Looked up anew for each check, as the editor may have drawn the element again.
  const spoiler = () => note.view.dom.querySelector<HTMLElement>('.qv-spoiler');
  const isRevealed = () => spoiler()?.hasAttribute('data-revealed');
  spoiler()?.click();
  await new Promise(requestAnimationFrame);
  expect([isRevealed(), spoiler()?.ariaLabel]).toEqual([true, null]);
  spoiler()?.focus();
  // Enter goes to the focused spoiler: it covers the words again, and the unchanged text below
  // shows that no paragraph was split.
  await note.press('Enter');
  expect([isRevealed(), spoiler()?.ariaLabel]).toEqual([false, 'Spoiler']);
  expect(note.text()).toBe('a <span class="tg-spoiler">secret</span>\n');
});
