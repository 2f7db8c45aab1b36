/*
 * Checks the order for numbers, words and dates by sorting each list from its opposite, once in
 * each direction.
 */
import { expect, test } from 'vitest';
import { sortedPlaces } from './sort-rows';

test('a column is sorted by what it holds, and what holds nothing comes last', () => {
  const sorted = (texts: string[], direction: 1 | -1) => sortedPlaces(texts, direction).map((place) => texts[place]);
  const cases: [up: string[], down: string[]][] = [
    [
      ['9', '10', '100', '', '=B1'],
      ['100', '10', '9', '', '=B1'],
    ],
    [
      ['Alpha', 'beta', 'Émile', 'gamma'],
      ['gamma', 'Émile', 'beta', 'Alpha'],
    ],
    [
      ['item', 'Item 9', 'item 10'],
      ['item 10', 'Item 9', 'item'],
    ],
    [
      ['31/12/23', '5/3/2024', '2024-04-01'],
      ['2024-04-01', '5/3/2024', '31/12/23'],
    ],
  ];
  for (const [up, down] of cases) {
    expect(sorted(down, 1)).toEqual(up);
    expect(sorted(up, -1)).toEqual(down);
  }
  // Case is ignored, so "A" and "a" are equal and keep their present order, as do "b" and "B"; the
  // sort has to be stable.
  expect(sortedPlaces(['b', 'A', 'a', 'B'], 1)).toEqual([1, 2, 0, 3]);
});
