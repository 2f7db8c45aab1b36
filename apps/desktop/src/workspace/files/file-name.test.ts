/*
 * Checks which names come out of awkward titles, and where long ones are cut.
 */
import { expect, test } from 'vitest';
import { isFileNameTooLong, sanitizeFileName } from './file-name';

test.each([
  ['  My: note?  ', 'My- note-'],
  ['a\tb  c', 'a-b c'],
  ['..hidden..', 'hidden'],
  ['...', ''],
  ['CON', '_CON'],
  ['com1.txt', '_com1.txt'],
  ['lpt²', '_lpt²'],
  ['console', 'console'],
  ['\u202Efdp.evil.txt', 'fdp.evil.txt'],
])('%j', (title, name) => {
  expect(sanitizeFileName(title)).toBe(name);
});

test('a long title is cut between whole characters', () => {
  const wave = '👋🏽';
  // The hand and its skin tone take four bytes each, so 25 pairs fill the 200 bytes exactly.
  expect(sanitizeFileName(wave.repeat(40))).toBe(wave.repeat(25));
  // The cut after 200 bytes leaves a blank at the end, which goes too.
  expect(sanitizeFileName(`${'a'.repeat(199)} b`)).toBe('a'.repeat(199));
  expect(['a'.repeat(200), 'é'.repeat(101)].map(isFileNameTooLong)).toEqual([false, true]);
});
