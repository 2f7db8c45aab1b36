/**
 * What holds for the words of two people who write in one note on the workbench's Notes page at the same time, wherever the note
 * lies. The tests of each place run all of these.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { SOON } from './workbench';
import { type NotePlace, openNote, shownText } from './written-words';

/**
 * Typing at this pace makes the two runs overlap in time.
 */
const KEY_MS = 40;
const WORDS = 30;

/** Each writes behind these words of the text. */
const texts: readonly (readonly [where: string, text: string, left: string, right: string])[] = [
  ['two paragraphs', 'Start.\n\nBeans.\n\nPeas.\n', 'Beans.', 'Peas.'],
  ['one paragraph', 'Start. Beans. And peas.\n', 'Beans.', 'peas.'],
  ['one place', 'Start.\n', 'Start.', 'Start.'],
  ['two cells of a table', 'Start.\n\n| Beans | Peas |\n| --- | --- |\n| long | round |\n', 'long', 'round'],
  ['two lines of code', 'Start.\n\n```js\nbeans\npeas\n```\n', 'beans', 'peas'],
];

/**
 * For "a" this gives "a0 a1 a2" and so on to "a29". The letter tells whose word it is, and the
 * number shows gaps and wrong order.
 */
export const wordsOf = (name: string) => Array.from({ length: WORDS }, (_, index) => `${name}${index}`).join(' ');

/**
 * Gives pairs of a test's name and its body, so each kind of place can run the same list with its
 * own NotePlace.
 */
export const twoWriters = texts.map(
  ([where, text, ...places]) =>
    [
      `in ${where} both keep all words, and undo takes back one’s own`,
      async (place: NotePlace, title: string) => {
        // Counts over all notes of the place, where earlier tests may have left words. That is why
        // the number from before is subtracted at the end.
        const countWords = () => place.texts().match(/\b[ab]\d+\b/g)?.length ?? 0;
        const before = countWords();
        place.add(title, text);
        const pages = [await openNote(place, title), await openNote(place, title)] as const;
        onTestFinished(async () => {
          for (const page of pages) await page.close();
        });
        // In the order of the pages: the left one writes "a" words, the right one "b" words.
        const runs = ['a', 'b'].map(wordsOf);
        await Promise.all(
          pages.map(async (page, index) => {
            await caretBehind(page, places[index] ?? '');
            // They pause behind a blank now and then, and the other's words come in.
            for (const words of ` ${runs[index]}`.match(/.{1,30}( |$)/g) ?? []) {
              // The pieces end at a blank and have at most 31 characters: first a blank and a0 to
              // a9, then a10 to a16, a17 to a23 and a24 to a29. The leading blank parts the run
              // from the text before it.
              await page.keyboard.type(words, { delay: KEY_MS });
              // Unequal pauses shift the two against each other, so that they don't keep meeting
              // at the same point of their runs.
              await page.waitForTimeout(index === 0 ? 300 : 500);
            }
          }),
        );
        for (const run of runs) {
          // The whole run has to stand in one piece, so a word of the other in its midst fails
          // here, even where both write in one place.
          for (const page of pages) await expect.poll(() => shownText(page), SOON).toContain(run);
          await expect.poll(() => place.textOf(title), SOON).toContain(run);
        }
        const [left, right] = pages;
        expect(await shownText(left)).toBe(await shownText(right));
        // Finds runs that have grown together, such as "a29b0".
        expect(place.textOf(title)).not.toMatch(/\d[ab]/);
        // Sixty words in all. The checks above would let a run pass that was written twice, and
        // this one doesn't.
        expect(countWords() - before).toBe(2 * WORDS);
        for (const page of pages) expect(await noticesOf(page)).toEqual([]);

        // One undo may take back several words, so this stops once no "a" word is shown. Thirty
        // steps, one for each word, are the limit.
        for (let step = 0; step < WORDS && /\ba\d/.test((await shownText(left)) ?? ''); step += 1) {
          await left.keyboard.press('Control+z');
        }
        expect(await shownText(left)).not.toMatch(/\ba\d/);
        await expect.poll(() => place.textOf(title), SOON).not.toMatch(/\ba\d/);
        await expect.poll(() => shownText(right), SOON).not.toMatch(/\ba\d/);
        // The other's run has to survive the undo whole, not merely in part.
        expect(place.textOf(title)).toContain(runs[1]);
      },
    ] as const,
);

/** Save that somebody is signed in. */
export const noticesOf = (page: Page) =>
  page
    .getByRole('list', { name: 'Notices' })
    .getByRole('listitem')
    .filter({ hasNotText: 'You are signed in' })
    .allTextContents();

export async function caretBehind(page: Page, words: string): Promise<void> {
  await page.locator('.ProseMirror[contenteditable=true]').focus();
  // The function runs in the browser and can't see variables from here, so the words go in as an
  // argument.
  await page.evaluate((wanted) => {
    const walker = document.createTreeWalker(document.querySelector('.ProseMirror') ?? document, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) {
      // Looks within one text node at a time and takes the first match, so words split by
      // formatting aren't found. In "Start. Beans. And peas." the words "Beans." are at 7, and the
      // caret goes to 13.
      const at = walker.currentNode.textContent?.indexOf(wanted) ?? -1;
      if (at >= 0) return getSelection()?.collapse(walker.currentNode, at + wanted.length);
    }
    throw new Error(`The note doesn't show "${wanted}".`);
  }, words);
}
