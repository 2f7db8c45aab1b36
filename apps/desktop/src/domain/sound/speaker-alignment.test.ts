/*
 * Aligns short texts and compares the outcome as text, first with the default budget, then with
 * one of 3 pairs that forces a split, and last looks at the tokens themselves.
 */
import { expect, test } from 'vitest';
import { alignSpeakerWords, wordTokens } from './speaker-alignment';

/** The words of the first text, each with the place of its counterpart. */
function aligned(transcript: string, heard: string, pairBudget?: number): string {
  const [a, b] = [wordTokens(transcript), wordTokens(heard)];
  const matches = alignSpeakerWords(a, b, pairBudget);
  return a.map(({ word }, index) => (matches[index]! < 0 ? word : `${word}${matches[index]}`)).join(' ');
}

test.each([
  ['one two three', 'one two three', 'one0 two1 three2'],
  ['Él dijo: «¡Sí!»', 'el dijo si', 'el0 dijo1 si2'],
  ['one new three', 'one two three', 'one0 new three2'],
  ['say it it now', 'say it now', 'say0 it it now2'],
  ['a left right z', 'a right left z', 'a0 left right z3'],
  ['', 'one', ''],
  ['one', '', 'one'],
])('"%s" in "%s"', (transcript, heard, expected) => {
  expect(aligned(transcript, heard)).toBe(expected);
});

test('longer texts are split at words that both hold once', () => {
  // Eleven equal pairs exceed 3, so "begin" and "well" become anchors. Between them one "so" is
  // certain; before them two compete for one place, and both stay open.
  expect(aligned('so so begin so well', 'so begin so well so', 3)).toBe('so so begin1 so2 well3');
  // No word is unique here, so there is no anchor and nothing is matched.
  expect(aligned('so so so', 'so so so so', 3)).toBe('so so so');
});

test('tokens know where they stand in the text', () => {
  // The accent is a character of its own: "el" has two letters but spans 9 to 12.
  expect(wordTokens('Ana—42, ¿e\u0301l?')).toEqual([
    { word: 'ana', at: 0, end: 3 },
    { word: '42', at: 4, end: 6 },
    { word: 'el', at: 9, end: 12 },
  ]);
});
