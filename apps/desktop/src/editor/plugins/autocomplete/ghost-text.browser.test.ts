/*
 * Runs the suggestion behind the caret in a real editor, with a fake assistant in the place of the
 * real one. Each request is kept in `assistant.asked` and stays open until the test calls `answer`
 * or `fail`, so a test can look at the loading dots, a late answer or a cancelled request. What
 * the editor tells about a suggestion's end lands in `assistant.events`. A test opens its note
 * with `open`, which fills the shared `note`, and mostly gets its suggestion through `suggest`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { longNote } from '@dev/testing/long-note';
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { type AutocompleteEvent, type CompletionInput, setCompletionAssistant } from './completion-assistant';
import { blockAutocompleteWhile } from './autocomplete-blockers';
import { ghostOf } from './ghost-text-state';

/** Answers when told to. */
const assistant = {
  asked: [] as (CompletionInput & { readonly signal: AbortSignal })[],
  events: [] as AutocompleteEvent[],
  // Does nothing until a request puts its own `resolve` here.
  answer: (_text: unknown): void => undefined,
  fail: (_failure: Error): void => undefined,
};

let note: OpenNote;
let isBlocked = false;
// Registered once for all tests; the callback reads `isBlocked` anew at every call, so a test just
// sets the variable.
blockAutocompleteWhile(() => isBlocked);

beforeEach(() => {
  Object.assign(assistant, { asked: [], events: [] });
  setCompletionAssistant({
    complete: (input, signal) =>
      new Promise((resolve, reject) => {
        assistant.asked.push({ ...input, signal });
        // Just the newest request can be settled from a test, since each one replaces the
        // functions of the one before.
        Object.assign(assistant, { answer: resolve, fail: reject });
        // A cancelled request fails at once. An answer given after that has no effect, because a
        // promise settles once.
        signal.addEventListener('abort', () => reject(signal.reason));
      }),
    tell: async (event) => void assistant.events.push(event),
  });
});
// Fake timers and the block would otherwise reach into the next test.
afterEach(() => {
  isBlocked = false;
  vi.useRealTimers();
  note.close();
});

/**
 * Undefined both without a ghost and while the dots stand, as a loading ghost has no text yet.
 */
const ghost = () => ghostOf(note.view.state)?.text;
/**
 * The first child is the text itself; the key hint stands behind it and is left out.
 */
const shown = () => note.view.dom.querySelector('.qv-ghost-text')?.firstChild?.textContent;
const dots = () => note.view.dom.querySelector('.qv-ghost-loading');
/**
 * Joins type and reason, such as `filtered overlap`, and gives the bare type where there is no
 * reason.
 */
const toldEvents = () =>
  assistant.events.map(({ event_type: type, reason }) => [type, reason].filter(Boolean).join(' '));

async function open(text: string, words = text): Promise<void> {
  note = await openNote(text);
  note.select(words, 'after');
}

/**
 * Counts from the requests made so far, so it works for a later suggestion too. It has to wait for
 * the request before it answers, or the answer would go to the one before. The end of the dots is
 * the sign that the answer was dealt with, also when nothing is shown for it.
 */
async function suggest(text: string): Promise<void> {
  const asked = assistant.asked.length;
  await note.press('Control+ ');
  await expect.poll(() => assistant.asked.length).toBe(asked + 1);
  assistant.answer(text);
  await expect.poll(dots).toBeNull();
}

test('a suggestion stands behind the caret, and Tab takes it over in a step of its own', async () => {
  await open('Compré pan y');
  await note.press('Control+ ');
  await expect.poll(dots).not.toBeNull();
  await expect.poll(() => assistant.asked[0]).toMatchObject({ before: 'Compré pan y', after: '', forced: true });
  assistant.answer('pan y leche');
  // The answer repeats `pan y`, which stands before the caret already, so that part is cut and `
  // leche` is left.
  await expect.poll(shown).toBe(' leche');
  expect([note.text(), note.view.state.doc.textContent]).toEqual(['Compré pan y', 'Compré pan y']);

  await note.press('Tab');
  // Typed straight after the takeover, to prove that undo still parts the two: the first takes
  // back ` hoy`, the second ` leche`.
  await note.type(' hoy');
  expect(note.text()).toBe('Compré pan y leche hoy');
  await note.press('Control+z');
  expect(note.text()).toBe('Compré pan y leche');
  await note.press('Control+z');
  expect(note.text()).toBe('Compré pan y');
  // The second `requested` is the follow-up that a takeover asks for by itself; it is cancelled
  // before anybody answers it.
  await expect.poll(toldEvents).toEqual(['requested', 'shown', 'accepted', 'requested', 'rejected cancelled']);
});

test('whoever goes on writing the same uses it up, letter by letter or by composed words', async () => {
  // The first letter also gives the note its empty last line.
  await open('Compré pan y\n\n* uvas', 'Compré pan y');
  await suggest('leche fría');
  // The answer had no space in front, yet the suggestion begins with one, so ` le` uses up its
  // first three characters.
  await note.type(' le');
  expect(ghost()).toBe('che fría');
  // The three texts are stages of one composition, and together they take `che` away once.
  await note.compose('c', 'ch', 'che');
  expect([note.text(), ghost()]).toEqual(['Compré pan y leche\n\n* uvas', ' fría']);
  await note.type(' fría');
  expect(ghost()).toBeUndefined();
  expect(toldEvents().at(-1)).toBe('accepted');
});

test.each<[string, () => unknown]>([
  ['another letter', () => note.type('x')],
  ['another composed letter', () => note.compose('x')],
  ['a move of the caret', () => note.press('ArrowLeft')],
  ['an edit by somebody else', () => note.handle.insertMarkdownAtEnd('More')],
  ['Escape', () => note.press('Escape')],
])('%s sends it away, and cancels one that is being made', async (_, act) => {
  await open('Compré pan y');
  await suggest('leche');
  await act();
  await settled();
  expect([ghost(), toldEvents().at(-1)]).toEqual([undefined, 'rejected']);

  // Whatever the act did, these words are still in the note, so the second round can start behind
  // them. This time the act comes while the request is open.
  note.select('Compré pan', 'after');
  await note.press('Control+ ');
  await expect.poll(() => assistant.asked.length).toBe(2);
  await act();
  await expect.poll(() => [dots(), assistant.asked[1]?.signal.aborted]).toEqual([null, true]);
  assistant.answer('leche');
  await settled();
  expect(ghost()).toBeUndefined();
});

// The second column is type and reason as `toldEvents` joins them, so `empty empty` is an event
// `empty` with the reason `empty`.
test.each([
  ['leche por 1,500 pesos', 'filtered literal_fact'],
  ['Here is the continuation: leche', 'filtered overlap'],
  ['pan y', 'filtered overlap'],
  ['', 'empty empty'],
])('"%s" shows nothing and is counted as %s', async (answer, event) => {
  await open('Compré pan y');
  await suggest(answer);
  expect([ghost(), toldEvents().at(-1)]).toEqual([undefined, event]);
});

test('an error, or no answer for 45 s, takes the dots away', async () => {
  await open('Compré pan y');
  await note.press('Control+ ');
  await expect.poll(() => assistant.asked.length).toBe(1);
  assistant.fail(new Error('refused'));
  await expect.poll(dots).toBeNull();

  // Faked after the first request is done, so that the time limit of the second is set on the fake
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await note.press('Control+ ');
  // With fake timers `vi.waitFor` moves the clock on itself between its checks; the last second
  // below leaves room for that.
  await vi.waitFor(() => expect(assistant.asked.length).toBe(2));
  await vi.advanceTimersByTimeAsync(44_000);
  expect(dots()).not.toBeNull();
  await vi.advanceTimersByTimeAsync(1_000);
  expect(dots()).toBeNull();
});

test('it comes by itself 15 s after the last letter, unless something keeps it from that', async () => {
  await open('Compré pan');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Moves the clock, then waits for imports that this set off, so that a request behind one is
  // counted.
  const askedAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    await vi.dynamicImportSettled();
    return assistant.asked.length;
  };
  await note.type(' y');
  // The steps add up: nothing at 14.9 s, one request at 15.1 s.
  expect([await askedAfter(14_900), await askedAfter(200)]).toEqual([0, 1]);
  assistant.answer('leche');
  await vi.advanceTimersByTimeAsync(0);

  await note.press('Escape');
  // After Escape these six characters bring no new request. The ten of ` y tomates` on top of them
  // do.
  await note.type(' queso');
  expect(await askedAfter(16_000)).toBe(1);
  await note.type(' y tomates');
  expect(await askedAfter(16_000)).toBe(2);
  // What counts is what is written, wherever that is.
  await note.press('Escape');
  note.select('Compré', 'after');
  await note.type(' hoy mismo en');
  expect(await askedAfter(16_000)).toBe(3);

  isBlocked = true;
  await note.type(' y ajo');
  expect(await askedAfter(16_000)).toBe(3);
  isBlocked = false;
  await note.type(' y sal');
  // A move of the caret after the last letter is enough to keep the request from coming.
  await note.press('ArrowLeft');
  expect(await askedAfter(16_000)).toBe(3);
});

test('nothing is asked while it is switched off, in code, and behind two letters', async () => {
  await open('no\n\n```\nlet bread\n```', 'bread');
  await note.press('Control+ ');
  note.select('no', 'after');
  await note.press('Control+ ');
  useSettingsStore.setState({ assistantAutocomplete: false });
  // Makes the text longer than two letters, so that the setting alone stands in the way.
  await note.type(' bread');
  await note.press('Control+ ');
  // Put back before the check, so that a failure doesn't leave it switched off for the next test.
  useSettingsStore.setState({ assistantAutocomplete: true });
  await settled();
  expect(assistant.asked).toEqual([]);
});

test('the assistant sees the note in Markdown, and where in it the caret stands', async () => {
  await open('# Plan\n\n5. bread\n6. milk\n7. cheese\n\nAfter', 'cheese');
  await suggest('7. and eggs');
  const { structure } = assistant.asked[0] as CompletionInput;
  // The list starts at 5, so its third item has number 7. The answer repeats that marker, and it
  // is cut from what is shown.
  expect(structure()).toMatchObject({
    before: '# Plan\n\n5. bread\n6. milk\n7. cheese',
    after: '\n\nAfter',
    block: { kind: 'list', list: 'ordered', item: 3, total: 3, number: 7, itemText: true },
  });
  expect(shown()).toBe(' and eggs');
});

test('of a long note only a window leaves', async () => {
  const half = longNote(500_000);
  await open([half, 'Our bread is', half].join('\n\n'), 'Our bread is');
  await settled();
  note.select('Our bread is', 'after');
  await note.press('Control+ ');
  await expect.poll(() => assistant.asked.length).toBe(1);
  const { before, after, structure } = assistant.asked[0] as CompletionInput;
  expect(before).toMatch(/Our bread is$/);
  // The limit holds for both sides together, and below also for the Markdown form.
  expect(before.length + after.length).toBeLessThanOrEqual(12_000);
  const written = structure();
  expect(written.before.length + written.after.length).toBeLessThanOrEqual(12_000);
});
