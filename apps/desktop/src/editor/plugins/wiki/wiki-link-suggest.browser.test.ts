/*
 * Drives the list behind "[[" in a real browser, from the first bracket to the link in the saved
 * text. Typed letters reach the mocked `search` through the wiki services, its answers are drawn
 * as rows, and a key, a click or a phone's line break turns one of them into a link. Every test
 * works on the shared `note`, which is opened empty and focused anew before it. Results are read
 * from `note.text()`, the Markdown, or from the document's `textContent`, where a link counts by
 * its label alone.
 */
import type { InternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { page, userEvent } from 'vitest/browser';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type OpenNote, openNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { type CompletionAssistant, setCompletionAssistant } from '../autocomplete/completion-assistant';
import '@/ui/kit.css';
import { useWikiServices, type WikiSuggestItem } from './wiki-services';

/**
 * The list shows one kind of place at a time, so it starts with just the two notes of these four.
 * Their order matters: "Garden [old]" is the row that Enter takes first, and its brackets must
 * come out escaped.
 */
const PLACES: readonly WikiSuggestItem[] = [
  { title: 'Garden [old]', entityType: 'note', entityId: '1' },
  { title: 'Garden', entityType: 'note', entityId: '2' },
  { title: 'Water the garden', entityType: 'task', entityId: '3' },
  { title: 'Beds', category: 'folders', internalRef: { kind: 'folder', id: '4' } },
];

/**
 * Gives the same places for any query, so only the recorded calls tell what was asked.
 */
const search = vi.fn(async (_query: string): Promise<readonly WikiSuggestItem[]> => PLACES);
let note: OpenNote;

beforeEach(async () => {
  search.mockClear();
  // Must be set before anything is typed: without a provider the list doesn't open.
  useWikiServices.setState({ wikiSearchProvider: search });
  note = await openNote('');
  // The list opens only in an editor that has the focus.
  note.view.focus();
});
afterEach(() => {
  note.close();
  // `true` replaces the whole state, so a link check that one test has set is gone for the next.
  useWikiServices.setState(useWikiServices.getInitialState(), true);
});

const list = () => page.getByTestId('wikilink-suggest');
const rows = () => list().getByRole('option');

test('a pause in writing asks once, and Enter makes a link of what is found', async () => {
  await note.type('See [[gard');
  await expect.element(rows().first()).toHaveTextContent('Garden [old]');
  expect(search.mock.calls).toEqual([['gard']]);
  // From the first row ArrowUp goes round to the last, the second of two notes: hence note 2
  // below.
  await note.press('ArrowUp');
  await note.press('Enter');
  await expect.element(list()).not.toBeInTheDocument();
  // The space that came with the link isn't doubled.
  await note.type(' now');
  expect(note.text()).toBe('See [[quenvarlis:note:2|Garden]] now\n');
  // The link and its space went in as one step of their own. One undo takes the later "now", the
  // next brings back the typed letters.
  note.handle.undo();
  note.handle.undo();
  expect(note.view.state.doc.textContent).toBe('See [[gard');
});

test('Enter before the answer waits for it, but with Shift it makes a line as always', async () => {
  await note.type('[[gard');
  // The list leaves keys with a modifier alone. A query can't reach across a line break, so the
  // list closes until Backspace has removed it.
  await note.press('Shift+Enter');
  expect(note.view.state.doc.textContent).toBe('[[gard\n');
  await note.press('Backspace');
  await note.type('e');
  // Pressed before "garde" is answered, Enter is only noted, and the first row is picked when the
  // answer comes.
  await note.press('Enter');
  await expect.poll(() => note.text()).toBe('[[quenvarlis:note:1|Garden \\[old\\]]] \n');
});

// `opens` only tells whether a list is there: null means none. The last column is the text after
// Escape, where there is a list, and an "x". The long query has 21 times 4 = 84 characters, more
// than the 80 that are allowed.
test.each([
  ['Two brackets alone go with Escape', 'a [[', '', 'a x'],
  ['Escape leaves what stands behind them', 'a [[gar', '', 'a [[garx'],
  ['a backslash', 'a \\[[gar', null, 'a \\[[garx'],
  ['code', '`[[gar` ', null, '[[gar x'],
  ['a link that is whole', '[[gar]] ', null, 'gar x'],
  ['a query that is too long', `[[${'gar '.repeat(21)}`, null, `[[${'gar '.repeat(21)}x`],
])('%s', async (_what, typed, opens, left) => {
  await note.type(typed);
  await settled();
  expect(list().query() !== null).toBe(opens !== null);
  if (opens !== null) await note.press('Escape');
  // The brackets that Escape has dismissed are remembered by their place, so another letter behind
  // them must not open the list again.
  await note.type('x');
  await settled();
  expect(list().query()).toBeNull();
  expect(note.view.state.doc.textContent).toBe(left);
});

test('a composed word is found, and none of its letters stays beside the link', async () => {
  await note.type('[[');
  await phoneKeyboard.show('ga');
  await phoneKeyboard.show('garden');
  await expect.element(rows().nth(1)).toHaveTextContent('Garden');
  await expect.poll(() => search.mock.lastCall?.[0]).toBe('garden');
  expect(note.view.state.doc.textContent).toBe('[[garden');
  // The word is still being composed here. The pick ends the composition first, since the range to
  // replace reaches from the brackets to the caret.
  await rows().nth(1).click();
  expect(note.text()).toBe('[[quenvarlis:note:2|Garden]] \n');
});

test('a folder becomes a reference in the text, without what stands around it', async () => {
  await note.type('In ** today');
  // The caret stands between the two asterisks, which the link then parts, so both are saved as
  // escaped text.
  note.select('In *', 'after');
  await note.type('[[b');
  await list().getByTestId('wikilink-scope-folders').click();
  await rows().first().click();
  await note.type('x');
  expect(note.text()).toBe('In \\*[Beds](quenvarlis://ref/v1/folder/4) x\\* today\n');
});

test('a reference that takes its time comes to its place, and leaves the caret where the person writes', async () => {
  let tell = () => {};
  // `tell` does nothing until the pick has called this function; from then on it settles the
  // promise that the link waits for.
  const resolveInternalRef = () =>
    new Promise<InternalReference>((resolve) => (tell = () => resolve({ kind: 'folder', id: '4' })));
  search.mockResolvedValueOnce([{ title: 'Beds', category: 'notes', resolveInternalRef }]);
  await note.type('In [[b');
  await expect.element(rows().first()).toHaveTextContent('Beds');
  await note.press('Enter');
  note.select('In', 'before');
  // Moves the waiting brackets from offset 3 to offset 7 of the line, so a position kept from
  // before would be wrong.
  await note.type('Now ');
  await note.press('End');
  await phoneKeyboard.show(' we');
  // The reference is known in the middle of a composed word. The link has to wait until the word
  // is taken, or it would disturb the writing.
  tell();
  await settled();
  await phoneKeyboard.show(' weed');
  await phoneKeyboard.take(' weed');
  await expect.poll(() => note.text()).toBe('Now In [Beds](quenvarlis://ref/v1/folder/4) weed\n');
  expect(list().query()).toBeNull();
  // Shows that the caret is still behind "weed" and wasn't led to the link.
  await note.type('!');
  expect(note.text()).toMatch(/weed!\n$/);
});

test('a link that may not stay goes again, also when the person has written on', async () => {
  let refuse = () => {};
  // The link is inserted without waiting for this check, so there is time to write on before it is
  // refused.
  const wikiEntityLinkCheck = () => new Promise((_, reject) => (refuse = () => reject(new Error('refused'))));
  const afterWikiEntityLinkRemoved = vi.fn();
  useWikiServices.setState({ wikiEntityLinkCheck, afterWikiEntityLinkRemoved });
  await note.type('a [[gard');
  await note.press('Enter');
  await expect.poll(() => note.text()).toContain('quenvarlis:note:1');
  await note.type('b');
  refuse();
  // The space that came with the link goes with it; otherwise two would stand between "a" and "b".
  await expect.poll(() => note.text()).toBe('a b\n');
  expect(afterWikiEntityLinkRemoved).toHaveBeenCalledOnce();
});

test('of ten thousand answers only those in sight are drawn', async () => {
  const many = Array.from({ length: 10_000 }, (_, index): WikiSuggestItem => {
    return { title: `Note ${index}`, entityType: 'note', entityId: String(index) };
  });
  search.mockResolvedValueOnce(many);
  await note.type('[[n');
  await expect.element(rows().first()).toHaveTextContent('Note 0');
  expect(rows().elements().length).toBeLessThanOrEqual(15);
  // Going round from row 0 to row 9999 leads to a row that isn't drawn yet, so the list has to
  // scroll there and draw it.
  await note.press('ArrowUp');
  await expect.element(list().getByRole('option', { selected: true })).toHaveTextContent('Note 9999');
  await expect.element(list().getByText('Note 9999')).toBeInViewport();
  expect(rows().elements().length).toBeLessThanOrEqual(15);
});

test('the filter has the keys of the list, and gives the note back', async () => {
  await note.type('[[');
  await expect.element(rows().first()).toBeVisible();
  const filter = page.getByTestId('wikilink-search');
  await filter.fill('old');
  await expect.poll(() => rows().elements().length).toBe(1);
  // The filter's "old" is not part of the query behind the brackets. That is still empty, so
  // Escape takes the brackets too, and only the "x" is left.
  await userEvent.keyboard('{Escape}');
  await note.type('x');
  expect(note.text()).toBe('x\n');
});

test('keys alone lead to every kind of place and to the filter, and back into the note', async () => {
  await note.type('[[b');
  await expect.element(rows().first()).toBeVisible();
  // Tab alone would pick a row, but with Shift it is left to the list's own controls.
  await note.press('Shift+Tab');
  await note.press('ArrowLeft');
  await expect.element(list().getByTestId('wikilink-scope-flows')).toHaveFocus();
  await note.press('Tab');
  expect(note.view.hasFocus()).toBe(true);

  await note.press('Shift+Tab');
  for (let step = 0; step < 2; step += 1) await note.press('ArrowRight');
  await expect.element(rows().first()).toHaveTextContent('Beds');
  await note.press('Shift+Tab');
  await expect.element(page.getByTestId('wikilink-search')).toHaveFocus();
  // Leads from the filter back into the note: the "e" lands behind "[[b", and the search is asked
  // for "be". The folders stay chosen meanwhile.
  await note.press('Shift+Tab');
  await note.type('e');
  await expect.poll(() => search.mock.lastCall).toEqual(['be']);
  await expect.element(rows().first()).toHaveTextContent('Beds');
  await note.press('Enter');
  await expect.poll(() => note.text()).toContain('[Beds]');
});

test('a keyboard without keys opens, narrows, chooses in and closes the list', async () => {
  for (const letter of ['[', '[']) await phoneKeyboard.take(letter);
  await phoneKeyboard.show('gar');
  await expect.element(rows().first()).toHaveTextContent('Garden [old]');
  await phoneKeyboard.breakLine();
  await expect.poll(() => note.text()).toBe('[[quenvarlis:note:1|Garden \\[old\\]]] \n');

  for (const letter of ['[', '[']) await phoneKeyboard.take(letter);
  await expect.element(list()).toBeVisible();
  // With one bracket gone there is no trigger any more. The next "[" makes a new one, which opens
  // the list again.
  await phoneKeyboard.erase();
  await expect.element(list()).not.toBeInTheDocument();
  await phoneKeyboard.take('[');
  await phoneKeyboard.show('gar');
  await expect.element(list()).toBeVisible();
  // A finger beside it sends it away for good.
  document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  await expect.element(list()).not.toBeInTheDocument();
  await phoneKeyboard.show('gard');
  await settled();
  await phoneKeyboard.breakLine();
  expect(list().query()).toBeNull();
  // With the list gone the line break is an ordinary one, and makes a second paragraph.
  expect(note.view.state.doc.childCount).toBe(2);
});

test('a note that is locked loses its list', async () => {
  await note.type('[[gar');
  await expect.element(rows().first()).toBeVisible();
  // An editor that can't be edited counts as one without open brackets, which closes the list.
  await note.give({ readOnly: true });
  await expect.element(list()).not.toBeInTheDocument();
});

test('a plain text file gets no list', async () => {
  await note.give({ documentFormat: 'txt' });
  await note.type('[[gar');
  await settled();
  expect(list().query()).toBeNull();
  // The list must not even have been started: a missing one could also be waiting for its answer.
  expect(search).not.toHaveBeenCalled();
});

test('the list leaves the written line free, and nothing else waits for its keys', async () => {
  const complete = vi.fn<CompletionAssistant['complete']>(async () => ' and more');
  setCompletionAssistant({ complete, tell: async () => {} });
  note.view.dom.style.width = '400px';
  await note.type('The beans need water, see [[');
  await expect.element(rows().first()).toBeVisible();
  const line = note.view.coordsAtPos(note.view.state.selection.head);
  await expect.poll(() => list().element().getBoundingClientRect().top).toBeGreaterThanOrEqual(line.bottom);

  // Completion is held back while the list is open. Had this press asked, the first recorded call
  // would end in "[[" instead of the text that Escape leaves.
  await note.press('Control+Space');
  await note.press('Escape');
  await note.press('Control+Space');
  await expect.poll(() => complete.mock.calls[0]?.[0].before).toBe('The beans need water, see ');
});
