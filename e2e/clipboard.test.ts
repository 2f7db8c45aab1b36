/** Copying and pasting through the browser's own clipboard, as another program finds it. */
import { noteText, type PhoneInHand, phoneWithNote, select } from '@dev/testing/phone';
import { afterEach, expect, test } from 'vitest';

let hand: PhoneInHand;
afterEach(() => hand.close());

test('in a page of its own a note can be cut, and the words go where they are pasted', async () => {
  hand = await phoneWithNote('one two three\n');
  const page = await hand.show('?alone');
  // Chromium lets a page read the clipboard only with this permission.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.locator('.ProseMirror[contenteditable=true]').waitFor();
  // The space belongs to the selection, so that a single one is left between 'one' and 'three'.
  await select(page, 'two ');
  await page.keyboard.press('Control+x');
  await expect.poll(() => noteText(page)).toBe('one three\n');
  await page.keyboard.press('Control+End');
  await page.keyboard.press('Control+v');
  // The end is left open, because the pasted words end in a space, and what becomes of that at the
  // end of a line isn't the point here.
  await expect.poll(() => noteText(page)).toMatch(/^one threetwo/);
});

test('a copied note can be read anywhere, and is pasted as it was', async () => {
  // Written just as the page itself writes a callout and a table, so that the pasted copy can be
  // compared exactly.
  const blocks = '> [!warning] Careful\n> with this\n\n| a | b |\n| - | - |\n| 1 | 2 |';
  hand = await phoneWithNote(`${blocks}\n\nend\n`);
  const page = await hand.open();
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.getByText('end').click();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  // Reads what another program would get. The plain form has no Markdown left: cells are parted by
  // tabs, and the callout is just its title and its text.
  const forms = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    const read = async (type: string) => (await item?.getType(type))?.text();
    return Promise.all(['text/plain', 'text/html'].map(read));
  });
  expect(forms).toEqual(['Careful\n\nwith this\n\na\tb\n1\t2\n\nend', expect.stringContaining('<blockquote>')]);

  // The click drops the selection of the whole note. Otherwise the paste would replace the note
  // instead of adding a second copy behind it.
  await page.getByText('end').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+v');
  expect(await noteText(page)).toBe(`${blocks}\n\nend\n\n${blocks}\n\nend\n`);
});
