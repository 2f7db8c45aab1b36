/*
 * Opens notes with callouts in a real browser, edits them by click, key, composition and paste,
 * and compares the saved Markdown with the exact text expected. The comparison covers the whole
 * note in nearly all cases, so a change to lines that nobody touched fails as well. What the page
 * shows is checked apart from what is saved, because a callout can stand open on screen while its
 * text still says that it is folded.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type OpenNote, openNote } from '@dev/testing/editor';

/**
 * The `-` behind the bracket marks the callout as folded. The empty quoted lines, two of them in a
 * row within the code, are there because writing the note anew could easily lose or add one.
 */
const WARNING = '> [!WARNING]- Check\n> one\n> two\n>\n> ```\n> first\n>\n>\n> last\n> ```\n';

/**
 * Finds just the first callout of the note, so a test with several would look at the wrong one.
 */
const callout = ({ view }: OpenNote) => view.dom.querySelector<HTMLElement>('.qv-callout')!;
const click = (note: OpenNote, button: string) => userEvent.click(callout(note).querySelector(button)!);
const isFolded = (note: OpenNote) => callout(note).dataset['collapsed'] === 'true';

test('a folded callout shows its title, and edits beside it and inside it leave the rest as it is written', async () => {
  const note = await openNote(`beside\n\n${WARNING}`);
  // The icons are words in the page text: `warning` before the title and `expand_more` behind it.
  // As the pattern ends there, no line of the body may show.
  expect(callout(note).innerText).toMatch(/^warning\s+Check\s+expand_more$/);
  note.select('beside', 'after');
  await note.type('!');
  expect(note.text()).toBe(`beside!\n\n${WARNING}`);

  await click(note, '.qv-callout-fold');
  expect(callout(note).innerText).toContain('last');
  note.select('two', 'after');
  await note.type('!');
  note.select('Check', 'after');
  await note.compose(' i', ' it');
  // `replace` with a string changes the first match alone, which is enough as each word occurs
  // once. The `-` stays in the expected text although the callout was opened by a click.
  const edited = `beside!\n\n${WARNING.replace('two', 'two!').replace('Check', 'Check it')}`;
  expect(note.text()).toBe(edited);
  // Opening by the button was not saved, so the note comes up folded again.
  const reopened = await note.reopen();
  expect(isFolded(reopened)).toBe(true);
  reopened.close();
});

test('a callout opens for the caret, and lets go of it when it is folded', async () => {
  const note = await openNote(`${WARNING}\nbelow\n`);
  note.select('one', 'after');
  expect(isFolded(note)).toBe(false);
  await click(note, '.qv-callout-fold');
  expect(isFolded(note)).toBe(true);
  // The caret stood in `one`, which is hidden now. The letter shows where it went: to the end of
  // the title, giving `Check!`.
  await note.type('!');
  expect(note.text()).toBe(`${WARNING.replace('Check', 'Check!')}\nbelow\n`);
  expect(isFolded(note)).toBe(true);
  // Enter at the end of a folded title opens the callout and starts a paragraph above `one`.
  await note.press('Enter');
  await note.type('new');
  expect(isFolded(note)).toBe(false);
  expect(note.text()).toBe(`${WARNING.replace('Check', 'Check!\n> new\n>')}\nbelow\n`);
  note.close();
});

test('the icon switches between the two looks, and the author’s type comes back', async () => {
  const note = await openNote('> [!Bug] a\n');
  const saved = [];
  const icons = [];
  // The first click turns `Bug` into `info`, the second brings back `Bug` with its capital letter.
  for (let times = 0; times < 2; times += 1) {
    await click(note, '.qv-callout-toggle');
    saved.push(note.text());
    icons.push(callout(note).querySelector('.qv-callout-toggle')?.textContent);
  }
  expect(saved).toEqual(['> [!info] a\n', '> [!Bug] a\n']);
  expect(icons).toEqual(['info', 'bug_report']);
  await note.press('Control+z');
  note.close();
});

test.each<[what: string, saved: string, edit: (note: OpenNote) => Promise<void>]>([
  [
    'emptied',
    'x\n\n> [!tip]\n> b\n>\n> c\n',
    async (note) => {
      note.select('a');
      await note.press('Backspace');
    },
  ],
  [
    'joined with the text below',
    'x\n\n> [!tip]\n> ab\n>\n> c\n',
    async (note) => {
      note.select('b', 'before');
      await note.press('Backspace');
    },
  ],
  [
    'joined with the text above',
    'xa\n\n> [!tip]\n> b\n>\n> c\n',
    async (note) => {
      note.select('x', 'after');
      await note.press('Delete');
    },
  ],
  [
    'split at its beginning',
    'x\n\n> [!tip]\n> a\n>\n> b\n>\n> c\n',
    async (note) => {
      note.select('a', 'before');
      await note.press('Enter');
    },
  ],
])('a title that is %s is none any more, until that is undone', async (_what, saved, edit) => {
  // Each edit starts from this text, with `a` as the title. One undo must bring it back whole,
  // title included.
  const text = 'x\n\n> [!tip] a\n> b\n>\n> c\n';
  const note = await openNote(text);
  await edit(note);
  expect(note.text()).toBe(saved);
  await note.press('Control+z');
  expect(note.text()).toBe(text);
  note.close();
});

test('a click below the icon, beside a line, is a click into that line', async () => {
  const note = await openNote('top\n\n> [!tip]\n> one\n>\n> two\n');
  // The click position counts from the corner of the callout, so its top is taken off the middle
  // of the last line. The `!` before `two` shows that the caret went to the beginning of that
  // line.
  const { top, height } = callout(note).querySelector('p:last-child')!.getBoundingClientRect();
  const y = top + height / 2 - callout(note).getBoundingClientRect().top;
  await userEvent.click(callout(note), { position: { x: 6, y } });
  await note.type('!');
  expect(note.text()).toBe('top\n\n> [!tip]\n> one\n>\n> !two\n');
  note.close();
});

test('a pasted callout comes as one', async () => {
  const note = await openNote('x\n');
  note.select('x');
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', WARNING);
  // The event is handled before `dispatchEvent` returns, so the text can be read at once.
  note.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  expect(note.text()).toBe(WARNING);
  note.select('one');
  note.handle.insertMarkdown('> [!tip] inside\n');
  expect(note.text()).toContain('inside');
  note.close();
});
