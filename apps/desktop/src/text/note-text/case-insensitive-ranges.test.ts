import { expect, test } from 'vitest';
import { foldedSubstringMatches } from './case-insensitive-ranges';

test.each<[text: string, query: string, found: string[]]>([
  ['ABab aba', 'ab', ['AB', 'ab', 'ab']],
  ['aaa', 'aa', ['aa']],
  ['İstanbul ab AB', 'ab', ['ab', 'AB']],
  ['İstanbul istanbul', 'İ', ['İ']],
  // The letter's small form is an "i" with a dot above, of which a plain "i" is only a part.
  ['İstanbul istanbul', 'i', ['i']],
  ['😀İ😀', '😀', ['😀', '😀']],
  ['a.c abc', '.', ['.']],
  ['abc', '', []],
])('in %j, %j is found as it is written', (text, query, found) => {
  const matches = foldedSubstringMatches(text, query);
  expect(matches.map(({ start, end }) => text.slice(start, end))).toEqual(found);
});
