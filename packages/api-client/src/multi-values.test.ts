/*
 * Checks that known labels keep their commas, the longest fitting one first, and that text
 * beginning with "[" is split like any other unless it is a JSON list of strings.
 */
import { expect, test } from 'vitest';
import { parseMultiValues, serializeMultiValues } from './multi-values';

test.each([
  ['  ', [], []],
  ['a, b ,, c,', [], ['a', 'b', 'c']],
  ['Red, dark , Blue', ['Red', 'Red, dark', 'Blue'], ['Red, dark', 'Blue']],
  ['Reddish, Red', ['Red'], ['Reddish', 'Red']],
  ['[a, b', [], ['[a', 'b']],
  ['[1]', [], ['[1]']],
  [serializeMultiValues(['a, b', ' ']), [], ['a, b', ' ']],
])('%o with the labels %o holds %o', (text, labels, values) => {
  expect(parseMultiValues(text, labels)).toEqual(values);
});
