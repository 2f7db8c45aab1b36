/*
 * Compares exact strings, because key order, escaping and undefined written as null all shape the
 * text.
 */
import { expect, test } from 'vitest';
import { canonicalJson } from './canonical-json';

test('equal values have one text, whatever the order of their fields', () => {
  expect(canonicalJson({ b: [1, { d: undefined, c: '"' }], a: null })).toBe('{"a":null,"b":[1,{"c":"\\"","d":null}]}');
  expect(canonicalJson(undefined)).toBe('null');
});
