/*
 * Runs the custom dictionary, the reported spelling suggestions and the correction of a word in a
 * field in a real browser, with a recording host in place of the desktop. What the modules send to
 * the host is read from its list of calls, and `report` plays what the host would say. The
 * dictionary and the latest suggestion live in their modules and outlast a test, so the hooks
 * empty the words and calls before each test and take mirrors, fake time and page content away
 * after it.
 */
import { recordingHost } from '@dev/host/recording-host';
import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import {
  addWordToDictionary,
  getDictionaryWords,
  reloadDictionaryForAccountSwitch,
  removeWordFromDictionary,
  seedDictionaryWords,
  setDictionaryMirror,
  setDictionaryRemoveMirror,
  subscribeDictionary,
} from './custom-dictionary';
import { misspelledRangeInField, replaceMisspellingInField } from './misspelled-word';
import { getFreshSpellContext, subscribeSpellContext, useSpellcheckSuggestions } from './spell-context';

/**
 * One host serves all tests, because the spell context registers with a host only once. A new host
 * for each test would report to nobody after the first.
 */
const host = recordingHost();

beforeEach(() => {
  window.quenvarlis = host.bridge;
  host.calls.length = 0;
  seedDictionaryWords([]);
});
afterEach(() => {
  setDictionaryMirror();
  setDictionaryRemoveMirror();
  vi.useRealTimers();
  document.body.replaceChildren();
});

test('a word added twice stands in the dictionary once, and the host and the cloud hear it both times', () => {
  const [changed, added, removed] = [
    vi.fn<() => void>(),
    vi.fn<(word: string) => void>(),
    vi.fn<(word: string) => void>(),
  ];
  const stop = subscribeDictionary(changed);
  setDictionaryMirror(added);
  setDictionaryRemoveMirror(removed);

  addWordToDictionary(' Qvarl ');
  addWordToDictionary('Qvarl');
  // Blanks alone reach the host, as each call does just as it was typed, but neither the list nor
  // the mirror.
  addWordToDictionary('  ');
  expect(getDictionaryWords()).toEqual(['Qvarl']);
  expect(added.mock.calls).toEqual([['Qvarl'], ['Qvarl']]);
  expect(changed).toHaveBeenCalledTimes(1);
  expect(host.calls.map(({ member, input }) => [member, ...input])).toEqual([
    ['addWordToDictionary', ' Qvarl '],
    ['addWordToDictionary', 'Qvarl'],
    ['addWordToDictionary', '  '],
  ]);

  // The removal of a word that isn't there still goes to the mirror, while subscribers hear
  // nothing: their count stays at 1.
  removeWordFromDictionary('unknown');
  expect(removed).toHaveBeenCalledWith('unknown');
  expect(changed).toHaveBeenCalledTimes(1);
  // The switch reads the stored list again. The 7 is no text and is left out.
  localStorage.setItem('qv-custom-dictionary', '["other", 7]');
  reloadDictionaryForAccountSwitch();
  expect(getDictionaryWords()).toEqual(['other']);
  stop();
});

test('suggestions belong to the click that they came with', () => {
  // Only the date is faked and stands still, so the report's age is exactly what is added: 500 ms
  // is within the limit of 700, 800 is past it.
  vi.useFakeTimers({ toFake: ['Date'] });
  const heard = vi.fn<(context: unknown) => void>();
  const stop = subscribeSpellContext(heard);
  const context = { word: 'teh', suggestions: ['the'] };
  host.report('onSpellcheckContext', { ...context, suggestions: ['the', 7] });
  expect(heard.mock.calls).toEqual([[context]]);
  expect([getFreshSpellContext(Date.now() + 500), getFreshSpellContext(Date.now() + 800)]).toEqual([context, null]);
  // The next click met a word that is well spelled.
  host.report('onSpellcheckContext', { word: '', suggestions: [] });
  // An empty word counts as none misspelled, and it replaces "teh" at once, though that is still
  // fresh.
  expect(getFreshSpellContext()).toBeNull();
  stop();
});

test('an open menu shows what was reported before and what comes later', async () => {
  const Menu = () => createElement('p', null, useSpellcheckSuggestions()?.suggestions.join() ?? 'none');
  // Has the module hear the host before a menu exists, also when this test runs alone. The menu
  // then takes "teh" from the stored report as its first state, and "wrod" through its own
  // subscription.
  const stop = subscribeSpellContext(() => undefined);
  host.report('onSpellcheckContext', { word: 'teh', suggestions: ['the'] });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(createElement(Menu));
  await vi.waitFor(() => expect(document.body.textContent).toBe('the'));
  host.report('onSpellcheckContext', { word: 'wrod', suggestions: ['word', 'rod'] });
  await vi.waitFor(() => expect(document.body.textContent).toBe('word,rod'));
  root.unmount();
  stop();
});

// Offsets count UTF-16 units, so "𝒜" takes two and "teh" begins at 2. It is a letter all the same,
// and "teh" after it is no whole word, just as in "tehran".
test.each([
  ['teh end', 0, 3, 'teh', [0, 3]],
  ['tehran teh', 8, 8, 'teh', [7, 10]],
  ['tehran teh', 1, 1, 'teh', null],
  ['tehñ teh', 5, 5, 'teh', [5, 8]],
  ['𝒜teh', 2, 2, 'teh', null],
  ['teh', 0, 0, '', null],
])('in %j, the selection from %d to %d and %j lead to %j', (value, start, end, word, found) => {
  const range = misspelledRangeInField(value, start, end, word);
  expect(range && [range.start, range.end]).toEqual(found);
});

test('a word in a field is corrected so that the field’s own undo brings it back', async () => {
  const field = document.createElement('textarea');
  field.value = 'tehran teh end';
  const heard = vi.fn<() => void>();
  field.addEventListener('input', heard);
  // The same call fails before the field is in the document and succeeds after.
  expect(replaceMisspellingInField(field, 8, 8, 'teh', 'the')).toBe(false);
  document.body.append(field);
  expect(replaceMisspellingInField(field, 8, 8, 'teh', 'the')).toBe(true);
  // The cursor lands behind the new word: it begins at 7 and has three letters, which makes 10.
  expect([field.value, field.selectionStart, heard.mock.calls.length]).toEqual(['tehran the end', 10, 1]);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(field.value).toBe('tehran teh end');

  // Only the next call of the editing command is refused. The correction must then arrive by
  // another way, with the same text and cursor.
  vi.spyOn(document, 'execCommand').mockReturnValueOnce(false);
  expect(replaceMisspellingInField(field, 8, 8, 'teh', 'the')).toBe(true);
  expect([field.value, field.selectionStart]).toEqual(['tehran the end', 10]);
  // "the" does stand at 8, so only the read-only state can be the reason for the refusal.
  field.readOnly = true;
  expect(replaceMisspellingInField(field, 8, 8, 'the', 'teh')).toBe(false);
});
