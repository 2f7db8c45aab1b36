/*
 * Drives the list of blocks in a real browser, through typed keys, composed words and clicks, and
 * checks both what the list shows and what the note holds afterwards. Notes are opened through one
 * function that remembers them, so that they are closed after the test. The list is looked up on
 * the whole page and not inside a note, so a test with several notes has to focus the one it means
 * before it types. Where the page shows nothing to wait for, the store tells whether the list has
 * a view, and null means closed.
 */
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { openSlashMenuFromButton, useSlashMenu } from '../plugins/slash/slash-menu';

const menu = page.getByTestId('slash-menu');
const notes: OpenNote[] = [];

async function open(...given: Parameters<typeof openNote>): Promise<OpenNote> {
  const note = await openNote(...given);
  notes.push(note);
  return note;
}

// `splice(0)` empties the array while it hands the notes over, so a later test doesn't close them
// again.
afterEach(() => {
  for (const note of notes.splice(0)) note.close();
});

test('a typed "/" and some letters lead to a block, and leave nothing behind', async () => {
  const note = await open('one\n\ntwo\n');
  note.select('one', 'after');
  await note.press('Enter');
  await note.type('/tab');
  await expect.element(menu.getByRole('option', { selected: true })).toHaveTextContent('Table');
  await note.press('Enter');
  // Enter behind "one" made an empty paragraph, and the table takes its place. That is why there
  // are three blocks and not four.
  expect(note.view.state.doc.children.map(({ type }) => type.name)).toEqual(['paragraph', 'table', 'paragraph']);
  expect(note.text()).not.toContain('/');
  await expect.element(menu).not.toBeInTheDocument();

  // A single undo takes the table away and brings the typed letters back. Their return must not
  // open the list again.
  await note.press('Control+z');
  expect(note.text()).toBe('one\n\n/tab\n\ntwo\n');
  expect(useSlashMenu.getState().view).toBeNull();
});

test.each([
  ['en', 'Task list', 'Table'],
  ['es', 'Tabla', 'Lista de tareas'],
] as const)(
  'in "%s" what begins with the letters comes before what only holds them',
  async (uiLanguage, first, second) => {
    // The settings are shared by the tests, so the language is set back even when an expectation
    // fails.
    onTestFinished(() => useSettingsStore.setState({ uiLanguage: 'en' }));
    useSettingsStore.setState({ uiLanguage });
    const note = await open('');
    note.view.focus();
    await note.type('/ta');
    const options = menu.getByRole('option');
    // Both English names begin with "ta", so that row settles the order among equals. In Spanish
    // "Tabla" begins with the letters, while "Lista de tareas" holds them in its last word.
    await expect.element(options.nth(0)).toHaveTextContent(first);
    await expect.element(options.nth(1)).toHaveTextContent(second);
  },
);

test('the keys choose in the list, and are the note’s own again without it', async () => {
  const note = await open('');
  note.view.focus();
  // Blanks before the "/" don't keep the list from opening.
  await note.type('  /head');
  await note.press('ArrowDown');
  await expect.element(menu.getByRole('option', { selected: true })).toHaveTextContent('Section that folds');
  await note.press('Escape');
  await expect.element(menu).not.toBeInTheDocument();
  // Opened again, the list starts at "Heading": the step that ArrowDown made before Escape isn't
  // kept.
  openSlashMenuFromButton(note.view);
  await expect.element(menu.getByRole('option', { selected: true })).toHaveTextContent('Heading');
  await note.press('Escape');
  // With the list closed, Enter breaks the line, so "/nothing" gets a paragraph of its own.
  await note.press('Enter');
  await note.type('/nothing');
  await expect.element(page.getByTestId('slash-menu-empty')).toBeVisible();
  // A list without a match is open, yet leaves Enter to the note. The "x" therefore stands in a
  // third paragraph.
  await note.press('Enter');
  await note.type('x');
  expect(note.view.state.doc.children.map(({ textContent }) => textContent)).toEqual(['  /head', '/nothing', 'x']);
});

test('the button’s list deletes nothing, and closes when the person writes on', async () => {
  const note = await open('/etc\n\n/usr\n\nthree\n');
  note.select('/etc', 'after');
  // A caret that passes such a line isn't caught.
  await note.press('ArrowDown');
  expect(useSlashMenu.getState().view).toBeNull();

  openSlashMenuFromButton(note.view);
  await menu.getByTestId('slash-item-quote').click();
  // The caret was in "/usr", and its block becomes the quote. Its "/" stays, because the button's
  // list has no typed letters to take away.
  expect(note.text()).toBe('/etc\n\n> /usr\n\nthree\n');
  note.select('three', 'after');
  openSlashMenuFromButton(note.view);
  await expect.element(menu).toBeVisible();
  await note.type('x');
  await expect.element(menu).not.toBeInTheDocument();
});

// The wikilink's "[[" goes behind the selected word instead of replacing it. A table adds a block
// without text, so the text of the note stays the same.
test.each([
  ['wikilink', 'one two[[ three'],
  ['table', 'one two three'],
])('what is selected stays when the button’s list inserts a %s', async (id, left) => {
  const note = await open('one two three\n');
  note.select('two');
  openSlashMenuFromButton(note.view);
  await menu.getByTestId(`slash-item-${id}`).click();
  expect(note.view.state.doc.textContent).toBe(left);
});

test('a word that a phone composes behind the "/" is whole, whether it is chosen or not', async () => {
  const note = await open('');
  note.view.focus();
  await note.type('/');
  // Each word replaces the one before it in the same composition, so the note ends with "/tab" and
  // not with "/ttatab".
  for (const word of ['t', 'ta', 'tab']) await phoneKeyboard.show(word);
  await settled();
  expect(note.text()).toBe('/tab\n');
  // The word isn't taken yet when a finger chooses.
  await menu.getByTestId('slash-item-table').click();
  await settled();
  expect(note.view.state.doc.firstChild?.type.name).toBe('table');
  // The composition was still open at the click, so its end must not write the word into the note
  // again.
  expect(note.text()).not.toContain('tab');

  const japanese = await open('');
  japanese.view.focus();
  await japanese.type('/');
  await japanese.compose('ひ', 'ひょ', '表');
  // The composed word leads to no block here, so Enter breaks the line and the word stays whole.
  await japanese.press('Enter');
  await japanese.type('x');
  expect(japanese.text()).toBe('/表\n\nx\n');
});

test('a keyboard without keys opens the list, chooses in it and closes it', async () => {
  const note = await open('');
  note.view.focus();
  // The "/" itself is part of the composition here, so the list has to open from the changed text
  // and not from a key.
  for (const word of ['/', '/qu']) await phoneKeyboard.show(word);
  await expect.element(menu.getByRole('option', { selected: true })).toHaveTextContent('Quote');
  await phoneKeyboard.breakLine();
  expect(note.view.state.doc.firstChild?.type.name).toBe('blockquote');

  await phoneKeyboard.take('/');
  await expect.element(menu).toBeVisible();
  // Erasing the "/" takes away what the list hangs on, so it closes without Escape.
  await phoneKeyboard.erase();
  await expect.element(menu).not.toBeInTheDocument();
});

test('a note that is locked loses its list', async () => {
  const note = await open('');
  note.view.focus();
  await note.type('/qu');
  await expect.element(menu).toBeVisible();
  await note.give({ readOnly: true });
  await expect.element(menu).not.toBeInTheDocument();
});

test('a list belongs to one note, and offers what its file can hold', async () => {
  const markdown = await open('');
  const word = await open('', { documentFormat: 'docx' });
  const text = await open('', { documentFormat: 'txt' });
  word.view.focus();
  await word.type('/table');
  const item = menu.getByTestId('slash-item-table');
  // A block that the file can't hold is still listed, but disabled, and Enter on it leaves the
  // text as it was.
  await expect.element(item).toBeDisabled();
  await word.press('Enter');
  expect(word.text()).toBe('/table\n');

  markdown.view.focus();
  await markdown.type('/table');
  await expect.element(item).toBeEnabled();
  await markdown.press('Enter');
  expect(markdown.view.state.doc.firstChild?.type.name).toBe('table');
  expect(word.text()).toBe('/table\n');

  text.view.focus();
  await text.type('/table');
  await text.press('Enter');
  // Here Enter breaks the line, so there are two blocks and no table.
  expect(text.view.state.doc.childCount).toBe(2);
});
