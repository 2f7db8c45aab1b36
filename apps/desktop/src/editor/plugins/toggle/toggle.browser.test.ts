/*
 * Checks folding, Enter and the arrow down around toggles by comparing whole notes as Markdown.
 * The helpers build both the note to open and the text expected afterwards, so the two differ only
 * in what the key should change. Letters typed after a key show where the caret went, since they
 * land in the saved text.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type OpenNote, openNote } from '@dev/testing/editor';

/**
 * The blank lines between the parts matter: in Markdown they end the HTML block, so that what
 * stands inside is read as Markdown again.
 */
const toggle = (collapsed: boolean, ...blocks: string[]) =>
  [
    `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="${collapsed}">`,
    ...blocks,
    '</details>',
  ].join('\n\n');
/**
 * Indents the following lines by the marker's width, three spaces for `1. `, which keeps them in
 * the item. The lookahead leaves blank lines without spaces.
 */
const item = (marker: string, text: string) => marker + text.replace(/\n(?=.)/g, `\n${' '.repeat(marker.length)}`);
const list = (...items: string[]) => `${items.map((text, index) => item(`${index + 1}. `, text)).join('\n\n')}\n`;

const press = ({ view }: OpenNote) => userEvent.click(view.dom.querySelector('.qv-toggle-chevron')!);

test('the chevron folds a toggle, and the caret stays in sight', async () => {
  const note = await openNote(`${toggle(false, 'Title', 'body')}\n\nbelow\n`);
  note.select('body', 'after');
  await press(note);
  // The caret was in `body`, which is now hidden; the letter has to appear behind `Title`.
  await note.type('!');
  expect(note.text()).toBe(`${toggle(true, 'Title!', 'body')}\n\nbelow\n`);
  note.select('below', 'before');
  // Joins `below` to the hidden `body`, which takes the caret into the fold, so the toggle must
  // open.
  await note.press('Backspace');
  expect(note.text()).toBe(`${toggle(false, 'Title!', 'bodybelow')}\n`);
  note.close();
});

test('a list goes on behind a toggle', async () => {
  const note = await openNote(list('one', toggle(false, 'Title', 'body'), 'last'));
  note.select('one', 'after');
  await note.type('!');
  expect(note.text()).toBe(list('one!', toggle(false, 'Title', 'body'), 'last'));
  note.select('body', 'after');
  await note.press('Enter');
  // The first Enter made an empty last line in the toggle; this one turns it into the next list
  // item.
  await note.press('Enter');
  await note.type('next');
  expect(note.text()).toBe(list('one!', toggle(false, 'Title', 'body'), 'next', 'last'));
  note.select('body', 'after');
  await note.press('ArrowDown');
  await note.type('my ');
  expect(note.text()).toBe(list('one!', toggle(false, 'Title', 'body'), 'my next', 'last'));
  note.close();
});

// `place` holds the arguments for `note.select`, and `after` contains the `X` that is typed behind
// the key.
test.each<[where: string, before: string, place: Parameters<OpenNote['select']>, key: string, after: string]>([
  [
    'inside a folded first line',
    `${toggle(true, 'Title', 'body')}\n`,
    ['Ti', 'after'],
    'Enter',
    `${toggle(false, 'Ti', 'Xtle', 'body')}\n`,
  ],
  [
    'behind a folded first line',
    `${toggle(true, 'Title', 'body')}\n`,
    ['Title', 'after'],
    'Enter',
    `${toggle(true, 'Title', 'body')}\n\nX\n`,
  ],
  [
    'behind a folded first line in a list',
    list(toggle(true, 'Title', 'body')),
    ['Title', 'after'],
    'Enter',
    list(toggle(true, 'Title', 'body'), 'X'),
  ],
  [
    'behind an item’s text above a toggle',
    list(`text\n\n${toggle(false, 'Title')}`),
    ['text', 'after'],
    'Enter',
    list(`text\n\n${toggle(false, 'Title')}`, 'X'),
  ],
  [
    'in a folded task',
    `- [x]\n\n  ${item('  ', toggle(true, 'Title', 'body')).trim()}\n\n- b\n`,
    ['Title', 'after'],
    'Enter',
    `- [x]\n\n  ${item('  ', toggle(true, 'Title', 'body')).trim()}\n\n- [ ] X\n\n- b\n`,
  ],
  [
    'over what is hidden',
    list(toggle(true, 'Title', 'body'), 'last'),
    ['Title', 'after'],
    'ArrowDown',
    list(toggle(true, 'Title', 'body'), 'Xlast'),
  ],
])('a key %s', async (_where, before, place, key, after) => {
  const note = await openNote(before);
  note.select(...place);
  await note.press(key);
  await note.type('X');
  expect(note.text()).toBe(after);
  await note.press('Control+z');
  // One undo is for the letter and one for the key. The arrow changes no text, so in that row the
  // second has nothing to take back.
  await note.press('Control+z');
  expect(note.text()).toBe(before);
  note.close();
});
