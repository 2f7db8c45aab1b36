/** The app's find bar, its ring and its history of versions: what the page answers, and what the person sees. */
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';

let hand: PhoneInHand;
afterEach(() => hand.close());

async function openNote(text: string): Promise<Page> {
  hand = await phoneWithNote(text);
  return hand.open();
}

/**
 * The latest message of this type, or undefined if the page has sent none.
 */
const eventOf = async (page: Page, type: string) =>
  (await messagesOf(page)).findLast(({ payload }) => payload['type'] === type)?.payload;

/** "2/3", and the text around the current hit. */
async function found(page: Page, id: string, fields: object = {}): Promise<string[]> {
  await command(page, id, fields);
  const { index, count } = (await eventOf(page, 'search')) ?? {};
  const current = page.locator('.qv-find-current');
  // Without a hit there is no current element, and `evaluate` would wait for one until the test
  // fails. A hit that runs across formats may consist of several elements, of which the first is
  // enough to find the paragraph.
  const around = count === 0 ? '' : await current.first().evaluate((hit) => hit.closest('p')?.innerText);
  return [`${Number(index)}/${Number(count)}`, around ?? ''];
}

test('the app finds, steps and replaces, across formats and folds', async () => {
  const page = await openNote(
    'ABab\n\nc**a**b d\n\n<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="true">\n\ntitle\n\nhidden ab\n\n</details>\n',
  );
  // The four hits are `AB`, `ab`, the one that is half bold, and the one in the fold. Capitals
  // make no difference, and a step back from the first leads round to the last, which opens its
  // fold.
  expect(await found(page, 'AND-822', { query: 'ab' })).toEqual(['1/4', 'ABab']);
  expect(await found(page, 'AND-822', { step: -1 })).toEqual(['4/4', 'hidden ab']);
  expect(await page.getByText('hidden').isVisible()).toBe(true);
  expect(await found(page, 'AND-822', { step: 1 })).toEqual(['1/4', 'ABab']);

  // A hit that was passed over stays, and so does a replacement that holds the query.
  await found(page, 'AND-822', { step: 1 });
  // Replaces the second hit. `ABab` becomes `ABabab` with three hits, so there are five in all,
  // and the current one is the fourth, past those that the replacement has brought.
  expect(await found(page, 'AND-823', { replacement: 'abab' })).toEqual(['4/5', 'cab d']);
  expect(await found(page, 'AND-823', { replacement: 'x' })).toEqual(['4/4', 'hidden ab']);
  // The `x` is bold like the first letter of the hit it replaced.
  expect(await noteText(page)).toMatch(/^ABabab\n\nc\*\*x\*\* d\n/);

  expect(await page.locator('.qv-find').count()).toBe(4);
  await command(page, 'clearSearch');
  expect(await page.locator('.qv-find').count()).toBe(0);
  expect(await found(page, 'AND-822')).toEqual(['0/0', '']);
});

test('all hits are replaced where they are, and undo brings them back', async () => {
  // The first letter becomes two characters in lower case. Positions found in a lowered copy would
  // be one too high for both hits, and the wrong letters would be replaced.
  const note = 'İstanbul ab ab\n';
  const page = await openNote(note);
  expect(await found(page, 'AND-824', { query: 'ab', replacement: 'x' })).toEqual(['0/0', '']);
  expect(await noteText(page)).toBe('İstanbul x x\n');
  await page.keyboard.press('Control+z');
  expect(await noteText(page)).toBe(note);
});

test('a ring stays around its block while the person writes above it', async () => {
  const page = await openNote('One\n\nTwo\n');
  // Position 7 lies in "Two", whose text begins at 6. The ring goes to the block that holds the
  // caret, so the caret is set first and moved to the start of "One" afterwards.
  await command(page, 'restoreView', { from: 7 });
  await command(page, 'ring', { value: true });
  await command(page, 'restoreView', { from: 1 });
  // The three letters and the new paragraph push "Two" on by five positions, and the ring has to
  // go with it.
  await page.keyboard.type('New');
  await page.keyboard.press('Enter');
  expect(await page.locator('.qv-android-ring').allInnerTexts()).toEqual(['Two']);
  await command(page, 'ring', { value: false });
  expect(await page.locator('.qv-android-ring').count()).toBe(0);
});

test('two versions of a long note differ in a few words, and a desktop block in none', async () => {
  const CARD = '<div class="qv-processing-block" data-job="7">Two   minutes left</div>';
  const middle = Array.from(
    { length: 3_000 },
    (_, line) => `Line **${line}** with a [[Plan]] and more words.\n\n`,
  ).join('');
  const note = `---\ntags: [a]\n---\n\nThe first day\n\n${CARD}\n\n${middle}The end\n`;
  const page = await openNote(note);
  await command(page, 'compare', { value: note });
  // The card's three blanks and the front matter must not count as a difference when the note is
  // compared with itself.
  expect(await eventOf(page, 'diff')).toMatchObject({ left: [], right: [], segments: [] });

  await command(page, 'compare', { value: note.replace('first', 'second').replace('The end', 'An end') });
  const { left, right, segments } = (await eventOf(page, 'diff')) ?? {};
  // The left side is the version that was passed in, the right one the note on screen. Of the
  // 3,000 equal lines only a little next to the changes is left, with dots for the rest.
  expect([left, right].map(textOf)).toEqual([
    'The second day\n\nLine 0 with a Plan \n...  with a Plan and more words.\n\nAn end',
    'The first day\n\nLine 0 with a Plan \n...  with a Plan and more words.\n\nThe end',
  ]);
  expect(segments).toContainEqual({ type: 'del', text: 'second' });
});

const textOf = (segments: unknown) => (segments as { readonly text: string }[]).map(({ text }) => text).join('');
