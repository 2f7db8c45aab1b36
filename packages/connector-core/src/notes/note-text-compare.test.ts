/*
 * Checks which differences between two texts sameNoteText overlooks and which it reports, as a
 * table of cases that one test runs through.
 */
import { expect, test } from 'vitest';
import { sameNoteText } from './note-text-compare';

/**
 * The attributes bring their own leading space, so an empty string leaves the bare tag.
 */
const section = (attributes: string, words: string) =>
  `<section data-quenvarlis-block="transcription"${attributes}>\n\n${words}\n\n</section>`;

test.each([
  ['blank space', 'One\n\ntwo  three\n', 'One two three', true],
  ['a word', 'One two', 'One too', false],
  ['what a transcript is known by', section(' data-block-id="a" data-baseline="x > y"', 'Hi'), section('', 'Hi'), true],
  ['what a transcript says', section(' data-block-id="a"', 'Hi'), section(' data-block-id="a"', 'Ho'), false],
  ['other attributes', section(' data-source="audio"', 'Hi'), section('', 'Hi'), false],
])('%s', (_case, a, b, isSame) => {
  expect(sameNoteText(a, b)).toBe(isSame);
});
