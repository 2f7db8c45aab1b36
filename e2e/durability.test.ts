/**
 * What a person writes is kept, and kept once, whatever fails between the page and the app and whenever the page dies.
 * The tests run side by side, the longest first, for they wait as long as the page itself does.
 */
import type { Faults } from '@dev/phone/messages';
import { command, messagesOf, noteText, type PhoneInHand, phoneWithNote } from '@dev/testing/phone';
import fc from 'fast-check';
import type { Page } from 'playwright-core';
import { expect, test, type TestContext, vi } from 'vitest';

/**
 * No letter occurs twice, so one that is lost, doubled or out of order shows in the text.
 */
const FIFTY_LETTERS = 'abcdefghijklmnopqrstuvwxyABCDEFGHIJKLMNOPQRSTUVWXY';

/**
 * The phone is handed to the caller and closed through the test's own context. The tests overlap,
 * so a variable shared by the file would be overwritten by the next one. The caret is left at the
 * end of the note.
 */
async function openNote(text: string, { onTestFinished }: TestContext): Promise<{ hand: PhoneInHand; page: Page }> {
  const hand = await phoneWithNote(text);
  onTestFinished(hand.close);
  const page = await hand.open();
  await page.keyboard.press('Control+End');
  return { hand, page };
}

/** The last key may take the page a moment. */
const expectText = (page: Page, text: string) => vi.waitFor(async () => expect(await noteText(page)).toBe(text), 3_000);

test.concurrent('an app that refuses everything for 20 s has it all soon after', async (context) => {
  const { hand, page } = await openNote('Start\n', context);
  // Both ways to the app are shut: the single edits and the whole note.
  hand.phone.setFaults({ appendsRefused: true, receiptsRefused: 'no_space' });
  // Fifty keys at 400 ms make the 20 s of refusal.
  await page.keyboard.type(FIFTY_LETTERS, { delay: 400 });
  await expectText(page, `Start${FIFTY_LETTERS}\n`);
  expect(hand.file()).toBe('Start\n');
  hand.phone.setFaults({});
  await vi.waitFor(() => expect(hand.file()).toBe(`Start${FIFTY_LETTERS}\n`), 31_000);
}, 120_000);

/**
 * A string is a key or a named event, an object is a set of faults. The weights add up to 80, so
 * of 300 steps about 15 change the faults, and about 8 hold a crash (two of the three choices in
 * the last group, 2 in 80). The empty set of faults lets the app work again for a while.
 */
const step: fc.Arbitrary<string | Partial<Faults>> = fc.oneof(
  { weight: 30, arbitrary: fc.constantFrom(...'abc 1.*#`-><&|'.split('')) },
  { weight: 12, arbitrary: fc.constantFrom('Enter', 'Shift+Enter', 'Backspace', 'Delete') },
  { weight: 10, arbitrary: fc.constantFrom('Control+z', 'Control+Shift+z', 'Control+b', 'Control+x', 'Control+v') },
  { weight: 12, arbitrary: fc.constantFrom('ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Control+End') },
  { weight: 9, arbitrary: fc.constantFrom('Shift+ArrowLeft', 'Shift+ArrowUp', 'Shift+ArrowDown', 'Shift+Home') },
  {
    weight: 4,
    arbitrary: fc.constantFrom<Partial<Faults>>(
      {},
      { appendsRefused: true },
      { appendsCutOff: true },
      { appendsDelayed: 50 },
      { receiptsMissing: true },
      { receiptsRefused: 'no_space' },
      { appendsRefused: true, receiptsMissing: true },
    ),
  },
  { weight: 3, arbitrary: fc.constantFrom('large edit', 'crash', 'large edit, crash') },
);

test.concurrent('keys, faults and crashes in any order end with the file holding what is on screen', async (context) => {
  const note = '# Title\n\nSome words\n\n1. a\n2. b\n\n> quote\n\n| c | d |\n| - | - |\n| e | f |\n';
  const { hand, page } = await openNote(note, context);
  const walk: Walk = { hand, page, screens: [await shownDocument(page)], stored: 0, heard: 0 };
  // The fixed seed gives the same 300 steps at every run, so a failure can be repeated.
  for (const next of fc.sample(step, { numRuns: 300, seed: 5 })) {
    // Faults stay in force during the keys that follow, until another step sets others. "large
    // edit, crash" is split into two events, so that the page dies with no key between them.
    if (typeof next !== 'string') hand.phone.setFaults(next);
    else for (const each of next.split(', ')) await (each === 'crash' ? crash(walk) : press(walk, each));
  }
  hand.phone.setFaults({});
  // Reads `walk.page`, for after a crash the `page` from the beginning is a dead one.
  await vi.waitFor(async () => expect(hand.file()).toBe(await noteText(walk.page)), 45_000);
}, 180_000);

/**
 * What `press` and `crash` share. `stored` is an index into `screens`, and `heard` counts the
 * messages of the present page, so the three have to be set back together when the page is
 * replaced.
 */
interface Walk {
  readonly hand: PhoneInHand;
  page: Page;
  /** Every document that was on screen since the page opened. */
  screens: string[];
  /** The place among them of the last one that the app has confirmed. */
  stored: number;
  /** How many of the page's messages were looked at. */
  heard: number;
}

/**
 * As a string, for `toContain` compares the entries of a list by identity, and two equal documents
 * would be different objects.
 */
const shownDocument = (page: Page) => page.evaluate(() => JSON.stringify(window.__quenvarEditor?.snapshot().document));

async function press(walk: Walk, key: string): Promise<void> {
  if (key === 'large edit') await editLargely(walk.page);
  else await walk.page.keyboard.press(key);
  // Has to come before the messages are read, since `stored` is set to the last entry of
  // `screens`.
  walk.screens.push(await shownDocument(walk.page));
  const messages = await messagesOf(walk.page);
  const edit = messages.findLastIndex(({ kind }) => kind === 'append');
  // An edit counts as confirmed if it was sent since the last look and the very next message says
  // `saved`. With `heard` = 4, an `append` at 5 and `saved` at 6, it does. A confirmation that
  // arrives after the look is passed over: `stored` then stays too low, and `crash` accepts more
  // documents than it has to, but refuses no right one.
  const isStored = edit >= walk.heard && messages[edit + 1]?.payload['type'] === 'saved';
  if (isStored) walk.stored = walk.screens.length - 1;
  walk.heard = messages.length;
}

/** Of so many steps that the journal has no record for them, though only a letter stays. */
function editLargely(page: Page): Promise<void> {
  return page.evaluate(() => {
    const { view } = window.__quenvarEditor?.handle() ?? {};
    const passing = 'x'.repeat(140_000);
    // One transaction inserts the letter with its long tail and deletes the tail again. With the
    // selection at 7, the L takes 7 to 8, and 8 to 140008 is deleted. `selection` is the one from
    // before the insertion, so its start still marks the place of the L.
    const { tr, selection } = view?.state ?? {};
    if (tr && selection)
      view?.dispatch(tr.insertText(`L${passing}`).delete(selection.from + 1, selection.from + 1 + passing.length));
  });
}

/** The note comes back as it was when the app last confirmed an edit, or as it was later. */
async function crash(walk: Walk): Promise<void> {
  // The page may have changed since the last key was recorded, so what it shows right before the
  // kill is added.
  walk.screens.push(await shownDocument(walk.page));
  await walk.hand.kill();
  walk.page = await walk.hand.open();
  const document = await shownDocument(walk.page);
  // With four screens and `stored` = 1, the second, third and fourth are right and the first is a
  // loss. Something that was never on screen, such as an edit applied twice, is wrong as well.
  expect(walk.screens.slice(walk.stored)).toContain(document);
  // The new page counts its messages from the start, and the document it came back with is the
  // oldest one that may return after the next crash.
  walk.screens = [document];
  walk.stored = 0;
  walk.heard = 0;
}

test.concurrent('a whole note that the app never answers is given up, and sent again', async (context) => {
  const { hand, page } = await openNote('Start\n', context);
  hand.phone.setFaults({ appendsRefused: true, receiptsMissing: true });
  await page.keyboard.type('ab');
  // The file has the note although the page gets no answer, so the page can't know that it was
  // stored.
  await vi.waitFor(() => expect(hand.file()).toBe('Startab\n'), 3_000);
  hand.phone.setFaults({});
  await page.keyboard.type('cd');
  // Takes longer than the first time, because the page has to stop waiting for the lost answer
  // before it sends again.
  await vi.waitFor(() => expect(hand.file()).toBe('Startabcd\n'), 15_000);
});

/**
 * `how` goes into the test's title. `expected` is checked twice: on screen before the crash, and
 * in the reopened note.
 */
interface Writing {
  readonly how: string;
  readonly note: string;
  readonly write: (page: Page) => Promise<void>;
  readonly expected: string;
}

const writings: readonly Writing[] = [
  {
    how: 'typed',
    note: 'Start\n',
    write: ({ keyboard }) => keyboard.type(FIFTY_LETTERS),
    expected: `Start${FIFTY_LETTERS}\n`,
  },
  {
    how: 'composed, the last word not to its end,',
    note: 'Start\n',
    write: async (page) => {
      const browser = await page.context().newCDPSession(page);
      const compose = (text: string) =>
        browser.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
      // Every text replaces the composition before it. The finished word then takes the place of `
      // strasse`, while ` un` is left open, and is expected in the note all the same.
      for (const text of [' s', ' str', ' strasse']) await compose(text);
      await browser.send('Input.insertText', { text: ' Straße' });
      for (const text of [' u', ' un']) await compose(text);
    },
    expected: 'Start Straße un\n',
  },
  {
    how: 'pasted',
    note: '# Plan\n\nText\n\n* one\n* **two**\n',
    write: async ({ keyboard }) => {
      // The line below the list isn't written, so it makes no difference whether the note is stored before the paste.
      for (const key of ['Control+a', 'Control+c', 'Control+End', 'ArrowDown', 'Control+v']) await keyboard.press(key);
    },
    expected: '# Plan\n\nText\n\n* one\n* **two**\n\n# Plan\n\nText\n\n* one\n* **two**\n',
  },
  {
    how: 'left after an undo',
    note: 'One\n\nTwo\n',
    // The undo takes back ` four` alone, though ` three` was typed just before it in another
    // paragraph. After the crash the undone word must not return either.
    write: async ({ keyboard }) => {
      await keyboard.type(' three');
      await keyboard.press('ArrowUp');
      await keyboard.type(' four');
      await keyboard.press('Control+z');
    },
    expected: 'One\n\nTwo three\n',
  },
  {
    how: 'typed into a table',
    note: '| a   | b   |\n| --- | --- |\n| c   | d   |\n',
    // Tab is expected to select the next cell's text, for `dog` replaces the `d`. Both words have
    // three letters and so fill the columns without changing their width.
    write: async (page) => {
      await page.getByText('c').click();
      await page.keyboard.press('End');
      await page.keyboard.type('at');
      await page.keyboard.press('Tab');
      await page.keyboard.type('dog');
    },
    expected: '| a   | b   |\n| --- | --- |\n| cat | dog |\n',
  },
];

test.concurrent.for(writings)('what was $how is there after a crash, once', async (writing, context) => {
  const { note, write, expected } = writing;
  const { hand, page } = await openNote(note, context);
  // The file may get the note without the page being told. Edits that are kept for the next start
  // must then not be applied a second time.
  hand.phone.setFaults({ receiptsMissing: true });
  await write(page);
  await expectText(page, expected);
  await hand.kill();
  expect(await noteText(await hand.open())).toBe(expected);
});

test.concurrent('an edit that was stored, though its answer was cut off, comes once', async (context) => {
  const { hand, page } = await openNote('Start\n', context);
  hand.phone.setFaults({ appendsCutOff: true });
  await page.keyboard.type('a');
  await expectText(page, 'Starta\n');
  await hand.kill();

  const reopened = await hand.open();
  await reopened.keyboard.press('Control+End');
  await reopened.keyboard.type('b');
  // The fault is lifted between the two letters: `b` is typed while answers are still cut off, `c`
  // when they come again. All three letters are expected once.
  hand.phone.setFaults({});
  await reopened.keyboard.type('c');
  await vi.waitFor(() => expect(hand.file()).toBe('Startabc\n'), 5_000);
});

test.concurrent('a flush sends the whole note once, with all that was typed', async (context) => {
  const { hand, page } = await openNote('Start\n', context);
  // The pause in typing, after which the note would go anyway, never comes.
  await page.evaluate(() => {
    // Timers that are set from here on run a hundred times as long; those already running keep
    // their time.
    const { setTimeout } = window;
    window.setTimeout = Object.assign((run: TimerHandler, wait = 0) => setTimeout(run, wait * 100), setTimeout);
  });
  const sent = async () => (await messagesOf(page)).filter(({ kind }) => kind === 'compact').length;
  // Opening the note may have sent it already, so the messages are counted from here.
  const before = await sent();
  await page.keyboard.type('ab');
  await command(page, 'flush');
  expect(await sent()).toBe(before + 1);
  expect(hand.file()).toBe('Startab\n');
});

test.concurrent('an old note of HTML is saved as Markdown after an edit', async (context) => {
  const { hand, page } = await openNote('<p>Hello <b>world</b></p>', context);
  await page.keyboard.type('!');
  // The caret at the end stands inside the bold text, so the exclamation mark becomes bold too.
  await vi.waitFor(() => expect(hand.file()).toBe('Hello **world!**'), 3_000);
});

test.concurrent('a long note keeps what is typed at its end, and all else byte for byte', async (context) => {
  // Spelled in ways that a writer of Markdown would hardly choose itself: an underlined heading,
  // uneven blanks in list and table, and two kinds of emphasis marks. A part that was written anew
  // instead of copied would show. One chapter has about 1000 characters, the note about 305,000.
  const chapter = `Title\n===\n\n+ one\n+  two\n\n|a|b|\n|-|-|\n| c|d |\n\n__Bold__ and *thin*${' word'.repeat(190)}\n\n`;
  const note = `${chapter.repeat(300)}End`;
  const { hand, page } = await openNote(note, context);
  await page.getByText('End').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' and more');
  await page.getByText('End and more').waitFor();
  await hand.kill();

  // The page was killed right after the typing, so it is the reopened one that has to write the
  // file.
  await command(await hand.open(), 'flush');
  // Compared to a boolean, so that a failure doesn't print two texts of this length.
  expect(hand.file() === `${note} and more`).toBe(true);
});
