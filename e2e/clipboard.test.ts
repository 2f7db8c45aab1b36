/** Copying and pasting through the browser's own clipboard, as another program finds it. */
import { noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import { afterEach, expect, test } from 'vitest';

let hand: PhoneInHand;
afterEach(() => hand.close());

test('a copied note can be read anywhere, and is pasted as it was', async () => {
  const blocks = '> [!warning] Careful\n> with this\n\n| a | b |\n| - | - |\n| 1 | 2 |';
  hand = await phoneWithNote(`${blocks}\n\nend\n`);
  const page = await hand.open();
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.getByText('end').click();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  const forms = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    const read = async (type: string) => (await item?.getType(type))?.text();
    return Promise.all(['text/plain', 'text/html'].map(read));
  });
  expect(forms).toEqual(['Careful\n\nwith this\n\na\tb\n1\t2\n\nend', expect.stringContaining('<blockquote>')]);

  await page.getByText('end').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+v');
  expect(await noteText(page)).toBe(`${blocks}\n\nend\n\n${blocks}\n\nend\n`);
});
