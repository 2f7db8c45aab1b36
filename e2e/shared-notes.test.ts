/** Whoever writes in one note of the cloud at the same time keeps their words, sees those of the others, and is told nothing. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { notesOf, noteVersionsOf, storedText } from '../dev/cloud/backend/notes/stored-notes';
import { type Device, openWorkbench, signIn, SOON, type Workbench } from '../dev/testing/workbench';

/**
 * The workbench and both devices serve all tests here. Tests that cut the network or leave the
 * page with the notes take a device of their own.
 */
let workbench: Workbench;
let desk: Device;
let laptop: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Notes');
  desk = await workbench.device();
  laptop = await workbench.device();
});
afterAll(() => workbench.close());

/**
 * Between two keys. Thirty words such as "a1" to "a30" are 111 keys with their spaces, so they
 * take over three seconds, and writers who start together really overlap.
 */
const KEY_MS = 30;
/** In pixels. */
const HALF_LINE = 12;
/**
 * Matches only while the editor can be written in, so waiting for it also waits for that.
 */
const editor = (page: Page) => page.locator('.ProseMirror[contenteditable=true]');
/**
 * Breaks between paragraphs, cells and lines all become one space, so the same comparison fits
 * every kind of note: "Left:" above "Right:" reads "Left: Right:".
 */
const shownText = async (page: Page) => (await editor(page).innerText()).replaceAll(/\s+/g, ' ').trim();

/** Adds a note, and opens it in these windows. */
async function openNote(title: string, content: string, pages: readonly Page[]) {
  const { accounts, databaseOf, now } = workbench.cloud;
  // Takes Ana's account if there is one already, and adds it otherwise.
  const db = databaseOf(accounts.byEmail('ana@example.org') ?? accounts.add('ana@example.org'));
  const text = { content, contentHash: '', ...storedText(db, { content }) };
  // Goes straight into the database of the cloud, past every window. That is why each page has to
  // look again before it can find the note.
  const { _id: id } = notesOf(db).insert({ title, ...text, userId: '', createdAt: now() });
  for (const page of pages) {
    await page.getByRole('button', { name: 'Look again' }).first().click();
    await page.getByRole('list', { name: 'Notes' }).getByRole('button').filter({ hasText: title }).click();
    // The editor of the note before may still be on the screen, so the title has to change first.
    // Otherwise the wait for an editor would be over at once, with the wrong note.
    await expect.poll(() => page.getByRole('textbox', { name: 'Title' }).inputValue(), SOON).toBe(title);
    await editor(page).waitFor();
  }
  // Reads the database at each call, so it can be polled and gives the newest state.
  const stored = () => notesOf(db).get(id)?.content ?? '';
  return {
    id,
    text: stored,
    // Changes the note in the cloud itself, as somebody elsewhere would. Zero takes it back from
    // the archive.
    archive: (isArchived: boolean) => void notesOf(db).patch(id, { archivedAt: isArchived ? now() : 0 }),
    /** Ends when the note and all of its windows have these words, and nobody has to look for some of them in a version. */
    async holds(isWhole: (text: string) => boolean): Promise<void> {
      // The windows are asked one after the other, and the cloud last. It isn't enough that the
      // writer's own window looks right.
      for (const page of pages) await expect.poll(async () => isWhole(await shownText(page)), SOON).toBe(true);
      await expect.poll(() => isWhole(stored().replaceAll(/\s+/g, ' ').trim()), SOON).toBe(true);
      // The history has titles.
      const keptAside = noteVersionsOf(db)
        .all()
        .filter(({ entityId, title: name }) => entityId === id && name === undefined);
      // A version of this note without a title holds words that were set aside instead of being
      // merged.
      expect(keptAside).toEqual([]);
    },
  };
}

async function expectNoNotice(pages: readonly Page[]): Promise<void> {
  for (const page of pages) {
    const notices = page.getByRole('list', { name: 'Notices' }).getByRole('listitem');
    // The sign-in leaves one notice on each page. The whole list is compared, so any second notice
    // fails.
    expect(await notices.allTextContents()).toEqual([expect.stringContaining('signed in')]);
  }
}

async function goBehind(page: Page, words: string): Promise<void> {
  await editor(page).focus();
  await page.evaluate((sought) => {
    // Walks through the pieces of text one by one, so the words must lie within a single piece: if
    // a part of them were bold, they wouldn't be found.
    const lines = document.createTreeWalker(document.querySelector('.ProseMirror') ?? document, NodeFilter.SHOW_TEXT);
    while (lines.nextNode()) {
      const { currentNode: line } = lines;
      const index = line.textContent?.indexOf(sought) ?? -1;
      if (index >= 0) return getSelection()?.collapse(line, index + sought.length);
    }
    // Without this the keys would go wherever the cursor happened to be.
    throw new Error(`“${sought}” isn’t there.`);
  }, words);
  // The editor hears of it with the next event.
  await page.waitForTimeout(50);
}

/**
 * wordsOf('a', 3) gives "a1 a2 a3". No two words are alike, so a lost, doubled or displaced one
 * shows.
 */
const wordsOf = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${name}${index + 1}`).join(' ');

/**
 * One hand at one keyboard. The place should occur only once in the note, since the cursor goes
 * behind the first match.
 */
interface Writer {
  readonly page: Page;
  /** Behind which word of the note. */
  readonly place: string;
  /**
   * Without a space in front, which is added on typing.
   */
  readonly words: string;
}

async function writeAtOnce(writers: readonly Writer[]): Promise<void> {
  // All cursors are set before the first key, so that typing starts everywhere together. Each
  // writer needs a page of their own, or the keys of two would mix in one line.
  for (const { page, place } of writers) await goBehind(page, place);
  await Promise.all(writers.map(({ page, words }) => page.keyboard.type(` ${words}`, { delay: KEY_MS })));
}

/**
 * The text is split at the place and its words together: one part means that they are missing or
 * torn apart, three that they are there twice. Only two parts, so exactly one occurrence, will do.
 */
const isWholeWith = (writers: readonly Writer[]) => (text: string) =>
  writers.every(({ place, words }) => text.split(`${place} ${words}`).length === 2);

test('who goes on at another computer finds every sentence, and so does who comes back', async () => {
  const pages = [desk.page, laptop.page];
  const note = await openNote('Turns', 'Start.', pages);
  let text = 'Start.';
  for (const [index, sentence] of ['Dig the beds.', 'Sow the peas.', 'Water them.', 'Wait.'].entries()) {
    // The desk writes the first and third sentence, the laptop the second and fourth.
    const page = pages[index % 2] ?? desk.page;
    // The last word so far marks the end of the note: "Start.", then "beds.", and so on.
    await goBehind(page, text.split(' ').at(-1) ?? '');
    await page.keyboard.type(` ${sentence}`, { delay: KEY_MS });
    text += ` ${sentence}`;
    // Both windows must show the sentence before the next one is begun, for the other computer
    // goes on right behind it.
    for (const each of pages) await expect.poll(() => shownText(each), SOON).toBe(text);
  }
  await note.holds((now) => now === text);
});

test.each([
  ['in two paragraphs', 'Left:\n\nRight:'],
  ['in one paragraph', 'Left: and Right:'],
  ['in two cells', '| Left: | Right: |\n| --- | --- |\n| a | b |'],
  ['in two lines of code', '```\nLeft:\nRight:\n```'],
])('two who write at once %s keep all words, and undo takes back one’s own', async (name, content) => {
  const note = await openNote(name, content, [desk.page, laptop.page]);
  const left = { page: desk.page, place: 'Left:', words: wordsOf('a', 30) };
  const right = { page: laptop.page, place: 'Right:', words: wordsOf('b', 30) };
  await writeAtOnce([left, right]);
  await note.holds(isWholeWith([left, right]));
  await expectNoNotice([desk.page, laptop.page]);

  await editor(desk.page).focus();
  // How many words one undo takes back isn't fixed, so it is pressed until "a1", the first word
  // typed, is gone. The limit of 40 keeps an undo without effect from running forever.
  for (let press = 0; press < 40 && (await shownText(desk.page)).includes('a1'); press += 1) {
    await desk.page.keyboard.press('Control+Z');
  }
  // A letter with a digit is sought, so the lone "a" in the cell of the table may stay.
  expect(await shownText(desk.page)).not.toMatch(/a\d/);
  // The undo must reach the other window and the cloud as well, and leave every word of the right
  // writer in place.
  await note.holds((text) => !/a\d/.test(text) && isWholeWith([right])(text));
});

test('two windows of one computer and one of another write at once', async () => {
  // A page in the same context shares the storage of the desk, as a second window of one computer
  // does.
  const beside = await desk.context.newPage();
  await beside.goto(workbench.address);
  const pages = [desk.page, beside, laptop.page];
  const note = await openNote('Three', 'One:\n\nTwo:\n\nThree:', pages);
  // The second letter of each place names the words: n1, w1 and h1 onwards. So nobody's words can
  // be taken for another's.
  const writers = ['One:', 'Two:', 'Three:'].map((place, index) => ({
    page: pages[index] ?? desk.page,
    place,
    words: wordsOf(place.charAt(1), 15),
  }));
  await writeAtOnce(writers);
  await note.holds(isWholeWith(writers));
  await beside.close();
});

test('twenty edits that were made without a network stand beside what was written meanwhile', async () => {
  // A device of its own, as cutting the network affects every page of its context.
  const { page, context } = await workbench.device();
  const places = 'One Two Three Four Five Six Seven Eight Nine Ten'.split(' ').map((name) => `Part ${name}:`);
  const note = await openNote('Journey', ['Elsewhere:', ...places].join('\n\n'), [page, laptop.page]);
  await context.setOffline(true);
  const edits = places.map((place, index) => ({ page, place, words: `first${index} second${index}` }));
  // Two edits at each of ten places make the twenty. The second goes behind the word that the
  // first has just written, so it builds on an edit the cloud doesn't know yet.
  for (const { place, words } of edits) {
    const [first = '', second = ''] = words.split(' ');
    await writeAtOnce([{ page, place, words: first }]);
    await page.waitForTimeout(250);
    await writeAtOnce([{ page, place: first, words: second }]);
  }
  // Written while the other device is still away, so its edits return to a note that has moved on.
  const elsewhere = { page: laptop.page, place: 'Elsewhere:', words: 'meanwhile' };
  await writeAtOnce([elsewhere]);
  await context.setOffline(false);
  await note.holds(isWholeWith([elsewhere, ...edits]));
  await context.close();
});

test('an assistant changes a line while somebody writes in another one', async () => {
  const { page, context } = await workbench.device();
  await page.goto(workbench.address.replace('#Notes', '#Assistant'));
  // A change behind the # alone loads nothing anew, so the page has to be reloaded to start with
  // the other part.
  await page.reload();
  await signIn(page, 'Ana');
  await page.getByRole('button', { name: 'Full access' }).click();
  const note = await openNote('Plans', 'Bring 3 chairs.\n\nPlans:', [desk.page]);
  const call = async (action: string, input: object) => {
    const form = page.locator('.model-call');
    await form.locator('input').fill(action);
    await form.locator('textarea').fill(JSON.stringify(input));
    await page.getByRole('button', { name: 'Call', exact: true }).click();
    const answer = page.getByRole('list', { name: 'Answers' }).getByRole('listitem').first().locator('pre');
    // The answer shows "…" until the call has ended, and only then is its text worth reading.
    await expect.poll(() => answer.textContent(), SOON).not.toBe('…');
    return (await answer.textContent()) ?? '';
  };
  const writer = { page: desk.page, place: 'Plans:', words: wordsOf('w', 40) };
  // Not awaited: 40 words are 151 keys and take about 4.5 seconds, during which the assistant
  // makes its calls.
  const writing = writeAtOnce([writer]);
  // As a model does that hears that somebody was faster.
  for (let answer = 'concurrent_edit'; answer.includes('concurrent_edit');) {
    await call('notes.get', { id: note.id });
    // The text is taken from the cloud at this moment and only the chairs are replaced in it, so
    // what was written up to now goes back along with the change.
    answer = await call('notes.update', { id: note.id, content: note.text().replace('3 chairs', '12 chairs') });
  }
  await writing;
  await note.holds((text) => text.startsWith('Bring 12 chairs.') && isWholeWith([writer])(text));
  await context.close();
});

test('who reads keeps selection and place while others write above', async () => {
  const lines = Array.from({ length: 120 }, (_, index) => `Line ${index + 1} of a long note.`);
  const note = await openNote('Long', lines.join('\n\n'), [desk.page, laptop.page]);
  await goBehind(laptop.page, 'Line 80');
  // Selects backwards by one word, so "80" is what has to remain selected.
  await laptop.page.keyboard.press('Shift+Control+ArrowLeft');
  const place = () =>
    laptop.page.evaluate(() => {
      const selection = getSelection();
      // Without a selection there is no range to measure, and asking for one would throw.
      const top = selection?.rangeCount ? selection.getRangeAt(0).getBoundingClientRect().top : 0;
      return { selected: String(selection), top: Math.round(top) };
    });
  const before = await place();
  await goBehind(desk.page, 'Line 2');
  await desk.page.keyboard.type(' and more\nA line between\nand one more', { delay: KEY_MS });
  await note.holds((text) => text.includes('Line 2 and more A line between and one more of a long note.'));
  const now = await place();
  expect(now.selected).toBe('80');
  // The lines above have the height that the browser guesses until they are in sight.
  expect(Math.abs(now.top - before.top)).toBeLessThan(HALF_LINE);
});

test('who writes in a note that others archive meanwhile, and take back, writes one sentence', async () => {
  const note = await openNote('Archived', 'Mine:', [desk.page]);
  // Typing takes about 4.5 seconds. The note is archived after some 0.6 and taken back after some
  // 2.6, both while the keys are still coming.
  const writer = { page: desk.page, place: 'Mine:', words: wordsOf('w', 40) };
  const writing = writeAtOnce([writer]);
  await desk.page.waitForTimeout(600);
  note.archive(true);
  await desk.page.waitForTimeout(2_000);
  note.archive(false);
  await writing;
  // The words must stand in one piece and only once: neither cut where the archive came in
  // between, nor written again after it.
  await note.holds(isWholeWith([writer]));
});
