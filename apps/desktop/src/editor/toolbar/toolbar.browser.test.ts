/*
 * Drives the editor's bar in a real browser, because widths, focus and visibility come from
 * layout. Tests open notes through `open`, which shows the bar and records the note, find controls
 * by test id through `button`, and judge mostly by the note's text or by what the page shows. The
 * recorded notes, the hotkeys, local storage and the body's width outlive a test, so they are
 * reset after each one.
 */
import { seriousFaults } from '@dev/testing/accessibility';
import { type OpenNote, openNote } from '@dev/testing/editor';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import '@/ui/kit.css';

const notes: OpenNote[] = [];

async function open(text: string, options: Parameters<typeof openNote>[1] = {}): Promise<OpenNote> {
  const note = await openNote(text, { hideToolbar: false, ...options });
  notes.push(note);
  return note;
}

afterEach(() => {
  // `splice(0)` empties the shared list as it hands the notes over, so none is closed a second
  // time after a later test.
  for (const note of notes.splice(0)) note.close();
  useSettingsStore.setState({ hotkeys: {} });
  localStorage.clear();
  document.body.style.width = '';
});

const button = (id: string) => page.getByTestId(`toolbar-${id}`);

/**
 * The two limits repeat those of `levelOf`: level 1 starts below 780 and level 2 below 560.
 */
const HIDDEN_BELOW_780 = 'h1 h2 h3 ordered-list quote code-block table callout'.split(' ');
const HIDDEN_BELOW_560 = ['strike', 'match-case', 'spoiler', 'inline-code'];

// One width for each level: 900 gives 0, 700 gives 1, and 500 gives 2, where both lists are gone.
test.each([
  [900, []],
  [700, HIDDEN_BELOW_780],
  [500, [...HIDDEN_BELOW_780, ...HIDDEN_BELOW_560]],
])('a bar of %i px leaves out what its menus hold as well', async (width, hidden) => {
  document.body.style.width = `${width}px`;
  await open('one\n');
  // A button left out stays in the document and is hidden by style, so looking for its presence
  // would prove nothing.
  const isHidden = (id: string) => !button(id).element().checkVisibility();
  await expect.poll(() => [...HIDDEN_BELOW_780, ...HIDDEN_BELOW_560].filter(isHidden)).toEqual(hidden);
  expect(isHidden('bold')).toBe(false);
});

test('the bar shows what holds at the selection, and changes it', async () => {
  // Level 4 has no button of its own, so the block menu's label has to tell it.
  const note = await open('#### one\n\n**two**\n');
  note.select('one');
  await expect.element(button('block-type')).toHaveTextContent('Heading 4');
  await button('block-type').click();
  await button('block-text').click();
  expect(note.text()).toBe('one\n\n**two**\n');
  note.select('two');
  await expect.element(button('bold')).toHaveAttribute('aria-pressed', 'true');
  await button('bold').click();
  await button('color').click();
  await button('color-text-red').click();
  expect(note.text()).toContain('>two</span>');
  // The menus were used by mouse, yet typing must go on in the note.
  expect(note.view.hasFocus()).toBe(true);
});

test('a link leads to the web, and what is typed next stands behind it', async () => {
  // Two bars are on the page. The shortcut may open the popover of the focused note alone, and the
  // other note must end unchanged.
  const [note, other] = [await open('see this\n'), await open('see that\n')];
  other.select('that');
  note.select('this');
  await note.press('Control+k');
  await expect.element(button('link-popover')).toBeVisible();
  expect(button('link-popover').elements()).toHaveLength(1);
  await note.type('example.com');
  await note.press('Enter');
  await note.type('!');
  expect(note.text()).toBe('see [this](https://example.com)!\n');

  // With the caret inside the link, the same button removes the link and keeps its words.
  // `first()` picks the bar of the note opened first.
  note.select('th', 'after');
  await button('link').first().click();
  expect(note.text()).toBe('see this!\n');
  note.select('!', 'after');
  await button('link').first().click();
  // The spaces around the address are dropped, and with nothing selected the address becomes the
  // link's text.
  await note.type(' mailto:a@b.org ');
  await note.press('Enter');
  await note.type('.');
  expect(note.text()).toBe('see this!<mailto:a@b.org>.\n');
  expect(other.text()).toBe('see that\n');
});

test('the bar is reached and left by keyboard', async () => {
  const note = await open('one\n');
  note.select('one');
  await note.press('Escape');
  await note.press('Shift+Tab');
  await expect.element(button('toggle')).toHaveFocus();
  // Three steps lead from the toggle to bold; Enter then runs it and gives the focus back to the
  // note.
  for (let count = 0; count < 3; count += 1) await note.press('ArrowRight');
  await expect.element(button('bold')).toHaveFocus();
  await note.press('Enter');
  expect(note.text()).toBe('**one**\n');
  expect(note.view.hasFocus()).toBe(true);

  await note.press('Escape');
  await note.press('Shift+Tab');
  // The first one only hides the button's tooltip, if that has come.
  for (let count = 0; count < 2; count += 1) await note.press('Escape');
  expect(note.view.hasFocus()).toBe(true);
});

test('titles name the person’s own keys, and a bar that was folded up stays so', async () => {
  const note = await open('one\n');
  await expect.element(button('bold')).toHaveAccessibleName('Bold (Ctrl+B)');
  useSettingsStore.setState({ hotkeys: { 'editor.bold': 'Mod+Shift+1' } });
  await expect.element(button('bold')).toHaveAccessibleName('Bold (Ctrl+Shift+1)');

  await button('toggle').click();
  // Folding has to outlast the note's closing. Bold is then absent from the document, not merely
  // hidden.
  notes.push(await note.reopen());
  await expect.element(button('insert')).toBeVisible();
  await expect.element(button('bold')).not.toBeInTheDocument();
});

test('a bar offers only what the note can take', async () => {
  // The read-only note is checked before the second opens: both stay on the page, and the second
  // one's undo would be found too.
  await open('one\n', { readOnly: true });
  await expect.element(button('telegram')).toBeVisible();
  await expect.element(button('undo')).not.toBeInTheDocument();
  await open('one\n', { documentFormat: 'txt' });
  await expect.element(button('undo')).toBeVisible();
  await expect.element(button('bold')).not.toBeInTheDocument();
  await expect.element(button('insert')).not.toBeInTheDocument();
});

test('what comes into sight stands below the bar', async () => {
  const { view } = await open('one\n\n'.repeat(99));
  const bar = page.getByTestId('note-format-bar').element();
  await expect
    .poll(() => {
      // Scrolls again at every try, because the space kept free below the bar is set only once its
      // height has been observed.
      view.dom.children[40]?.scrollIntoView();
      return view.dom.children[40]?.getBoundingClientRect().top;
    })
    .toBeGreaterThan(bar.getBoundingClientRect().bottom);
});

test('everybody can use the bar and what it opens, in every skin', async () => {
  const note = await open('one\n');
  expect(await seriousFaults(page.getByTestId('note-format-bar').element())).toEqual([]);
  const faultsOf = async (id: string) => {
    const layer = page.getByTestId(id);
    // As it comes, it is still pale.
    await expect.element(layer).toHaveStyle({ opacity: '1' });
    return seriousFaults(layer.element());
  };
  await button('color').click();
  expect(await faultsOf('toolbar-color-popover')).toEqual([]);
  // Closes the colours before the next menu is opened and examined.
  await note.press('Escape');
  await button('insert').click();
  expect(await faultsOf('slash-menu')).toEqual([]);
});
