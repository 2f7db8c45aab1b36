/** What the app finds in the words of a note: shown while the words stand, and never in the way of who writes them. */
import {
  command,
  eventsOf,
  lastEvent,
  noteText,
  type PhoneInHand,
  phoneWithNote,
  placeOf,
  select,
} from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';

/**
 * Each test opens its own note here, and afterEach closes it.
 */
let hand: PhoneInHand;
afterEach(() => hand.close());

async function openNote(text: string): Promise<Page> {
  hand = await phoneWithNote(text);
  return hand.open();
}

/** The app's answer to its last question, as it finds these words wrong. */
async function spelling(page: Page, ...words: string[]) {
  // The answer carries the number of the newest question, which ties the marks to the text that
  // was asked about.
  const { seq } = (await eventsOf(page, 'spellCheck')).at(-1) ?? {};
  // The places are looked up when this is called, so an answer that is kept for later holds the
  // old ones.
  const places = await Promise.all(words.map((word) => placeOf(page, word)));
  return {
    seq,
    marks: words.map((word, index) => ({ from: places[index], to: (places[index] ?? 0) + word.length, word })),
  };
}

/**
 * Counts all questions since the note was opened, not only the new ones.
 */
const asked = (page: Page, times: number) =>
  expect.poll(async () => (await eventsOf(page, 'spellCheck')).length, { timeout: 5_000 }).toBe(times);

/**
 * Gives one text for each marked element, so a word that is partly bold comes in pieces, as "ct"
 * and "a".
 */
const marked = (page: Page) => page.locator('.qv-spell').allInnerTexts();

test('words are marked while they stand as the app saw them', async () => {
  const page = await openNote('Teh [[Plan]] dgo adn **ct**a\n\n```\ncdoe\n```\n');
  await asked(page, 1);
  const [question] = await eventsOf(page, 'spellCheck');
  // The link stands as one character, which keeps letters and positions in step. The code block
  // isn't asked about at all.
  expect(question).toMatchObject({ seq: 1, blocks: [{ pos: 1, text: 'Teh \ufffc dgo adn cta' }] });
  const answer = await spelling(page, 'Teh', 'dgo', 'adn', 'cta');
  await command(page, 'spellMarks', answer);
  expect(await marked(page)).toEqual(['Teh', 'dgo', 'adn', 'ct', 'a']);

  // The bar shows where the caret goes: the typed letter makes "dogo", which is no longer the word
  // that was marked.
  await select(page, 'd|go');
  await page.keyboard.type('o');
  expect(await marked(page)).toEqual(['Teh', 'adn', 'ct', 'a']);
  // The same answer once more, now out of date: it must not bring back the mark on the changed
  // word, nor take the others away.
  await command(page, 'spellMarks', answer);
  expect(await marked(page)).toEqual(['Teh', 'adn', 'ct', 'a']);

  await command(page, 'editable', { value: false });
  await page.getByText('adn').click();
  const { top, bottom, ...tapped } = await lastEvent(page, 'spelling');
  // "adn" began at 11, and the letter typed before it has moved it to 12.
  expect(tapped).toEqual({ type: 'spelling', word: 'adn', from: 12, to: 15 });
  expect(Number(bottom)).toBeGreaterThan(Number(top));
  expect(await page.locator('.ProseMirror').getAttribute('contenteditable')).toBe('false');

  await command(page, 'spellReplace', { ...tapped, value: 'and' });
  // The second time "and" stands where "adn" is expected, so the app gets an error and the text
  // stays.
  await command(page, 'spellReplace', { ...tapped, value: 'and' });
  expect(await lastEvent(page, 'error')).toMatchObject({ message: 'word_changed' });
  await command(page, 'spellIgnore', { value: 'Teh' });
  expect(await marked(page)).toEqual(['ct', 'a']);
  expect(await noteText(page)).toContain('Teh [[Plan]] dogo and **ct**a\n');
});

test('of marked phrases one is replaced, and the others stay where their words are', async () => {
  const page = await openNote('We was here. They is there. It be so.\n');
  // Only the two selected sentences are sent, without the third.
  await select(page, 'We was here. They is there.');
  await command(page, 'grammarText');
  expect(await lastEvent(page, 'grammarText')).toMatchObject({
    selection: true,
    blocks: [{ pos: 1, text: 'We was here. They is there.' }],
  });
  // The first three fit the text, as "We was" fills 1 to 7. The last reaches past the end and
  // names words that aren't there, so 3 are counted below.
  const marks = [
    { from: 1, to: 7, find: 'We was' },
    { from: 14, to: 21, find: 'They is', kind: 'style' },
    { from: 29, to: 34, find: 'It be' },
    { from: 1, to: 99, find: 'gone' },
  ];
  await command(page, 'grammarMarks', { marks });
  expect(await lastEvent(page, 'grammarMarked')).toMatchObject({ count: 3 });
  await command(page, 'grammarReplace', { ...marks[0], value: 'We were' });
  // "We were" is one letter longer than "We was", so "They is" now begins at 15. The old place 14
  // is stale, and nothing is replaced.
  await command(page, 'grammarReplace', { ...marks[1], value: 'They are' });
  expect(await eventsOf(page, 'grammarStale')).toHaveLength(1);
  expect(await page.locator('.qv-grammar').allInnerTexts()).toEqual(['They is', 'It be']);
  await page.getByText('They is').click();
  // The mark has moved along with its words and has kept its kind.
  expect(await lastEvent(page, 'grammar')).toMatchObject({ from: 15, to: 22, kind: 'style' });
  await command(page, 'grammarIgnore', { from: 15, to: 22 });
  expect(await page.locator('.qv-grammar').allInnerTexts()).toEqual(['It be']);
});

test('the app hears of the title that is typed for a link, until it can be none any more', async () => {
  const page = await openNote('See \n\n`code`\n');
  await page.getByText('See').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' [[Pl');
  const { top, bottom, left, ...query } = await lastEvent(page, 'wiki');
  // "See " ends before 5, and the two brackets with "Pl" reach from there to 9.
  expect(query).toEqual({ type: 'wiki', open: true, query: 'Pl', from: 5, to: 9 });
  expect([top, bottom, left].every(Number.isFinite)).toBe(true);
  for (const keys of [']', 'a'.repeat(3)]) await page.keyboard.type(keys);
  // The end is told once, and the letters typed after it add no further message.
  expect((await eventsOf(page, 'wiki')).map(({ open }) => open)).toEqual([true, true, true, false]);
  await page.getByText('code').click();
  await page.keyboard.type('[[if');
  // Brackets in code begin no link, so the count is still four.
  expect(await eventsOf(page, 'wiki')).toHaveLength(4);
});

test('a marked word that is composed keeps its letters, and so does one that is marked while it is composed', async () => {
  const page = await openNote('Say teh word\n');
  const keyboard = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await asked(page, 1);
  await command(page, 'spellMarks', await spelling(page, 'teh'));
  await select(page, 'te|h');
  // Each text takes the place of the one before, so "teh" becomes "teabch" and not a row of all
  // three.
  for (const text of ['a', 'ab', 'abc']) await compose(text);
  expect(await noteText(page)).toBe('Say teabch word\n');
  await asked(page, 2);
  // This mark arrives in the middle of the composition. Redrawing the word under it could break
  // the composition off and double or lose letters.
  await command(page, 'spellMarks', await spelling(page, 'teabch'));
  for (const text of ['abcd', 'abcde']) await compose(text);
  // Ends the composition with its final text, and the exclamation mark then shows that the caret
  // is right behind it.
  await keyboard.send('Input.insertText', { text: 'abcdef' });
  await page.keyboard.type('!');
  expect(await noteText(page)).toBe('Say teabcdef!h word\n');
  // The word has changed since it was marked, so the mark may not stay.
  expect(await marked(page)).toEqual([]);
});
