/*
 * These tests check `diffWords` in two ways: cases written by hand are drawn in a bracket
 * notation, and random or very long texts are rebuilt from the old text and its spans. The drawing
 * makes hunk borders visible; the rebuilding proves that no change is lost or misplaced. The last
 * test pins where `splitSentences` cuts.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { diffWords, type DiffSpan, splitSentences } from './text-diff';

/** The old text with each change as "[old→new]", and a bar between hunks. */
function shown(oldText: string, newText: string, exactWhitespace = false): string {
  let text = '';
  let end = 0;
  let group = 0;
  for (const span of diffWords(oldText, newText, { exactWhitespace })) {
    // A bar stands only where the group number rises, so the first hunk, group 0, gets none, and
    // neither do further changes of one hunk.
    text += oldText.slice(end, span.start) + (span.group > group ? '|' : '');
    text += `[${oldText.slice(span.start, span.end)}→${span.replace}]`;
    ({ end, group } = span);
  }
  return text + oldText.slice(end);
}

// 今日天気 and 今日天候 share three of four characters, at least half, so only the last is replaced; 昨晩大雨
// shares none and is replaced whole. The last row has no bars because a change that holds `*`
// keeps its whole hunk together.
test.each([
  ['The colour is red.', 'The color is red.', 'The [colour→color] is red.'],
  ['Hello, world.', 'Hello; world.', 'Hello[,→;] world.'],
  ['今日天気', '今日天候', '今日天[気→候]'],
  ['今日天気', '昨晩大雨', '[今日天気→昨晩大雨]'],
  ['One. Three.', 'One. Two. Three.', 'One. [→Two. ]Three.'],
  ['One. Two.', 'One.', 'One.[ Two.→]'],
  ['One.', 'One. Two.', 'One.[→ Two.]'],
  ['One. Two. Three.', 'One. Three.', 'One. [Two. →]Three.'],
  ['a  b. c.', 'a b.', 'a[  → ]b.|[ c.→]'],
  [
    'A red car and a big house near a lake.',
    'A blue car and a small house near a pond.',
    'A [red→blue] car and a |[big→small] house near a |[lake→pond].',
  ],
  ['A *red* car and a big house.', 'A red car and a small house.', 'A [*→]red[*→] car and a [big→small] house.'],
])('%j becomes %j', (oldText, newText, expected) => {
  expect(shown(oldText, newText)).toBe(expected);
});

test('whitespace counts when it is asked for', () => {
  expect(shown('One.  Two.', 'One. Two.')).toBe('One.  Two.');
  expect(shown('One.  Two.', 'One. Two.', true)).toBe('One.[  → ]Two.');
});

function applied(text: string, spans: readonly DiffSpan[], by: 'span' | 'hunk'): string {
  // Every span of a group carries the same hunk fields, so only the first one counts; otherwise a
  // hunk would be put in repeatedly.
  const changes = spans
    .filter(({ group }, index) => by === 'span' || spans[index - 1]?.group !== group)
    .map((span) => (by === 'span' ? span : { start: span.hunkStart, end: span.hunkEnd, replace: span.hunkReplace }));
  // Positions refer to the old text, so the last change goes in first and leaves those before it
  // valid.
  return changes.reduceRight((rest, { start, end, replace }) => rest.slice(0, start) + replace + rest.slice(end), text);
}

test('all changes together give the new text, taken one by one or by their hunks', () => {
  const word = fc.constantFrom('alpha', 'beta', 'gamma', 'delta', 'it’s', '**bold**', '[a](b)', '東京都', '😀', '-');
  const end = fc.constantFrom(' ', ' ', ' ', '. ', '.\n', '\n\n', '\n', '  ');
  const text = fc.array(fc.tuple(word, end), { maxLength: 10 }).map((parts) => parts.flat().join(''));
  fc.assert(
    fc.property(text, text, (oldText, newText) => {
      const spans = diffWords(oldText, newText, { exactWhitespace: true });
      expect(applied(oldText, spans, 'span')).toBe(newText);
      expect(applied(oldText, spans, 'hunk')).toBe(newText);

      // Without `exactWhitespace` the old blanks may stay at the end of a sentence, so only the
      // words can be compared.
      const tolerant = applied(oldText, diffWords(oldText, newText), 'hunk');
      const words = (written: string) => written.split(/\s+/).filter(Boolean);
      expect(words(tolerant)).toEqual(words(newText));
    }),
    { numRuns: 2000, seed: 1 },
  );
});

/** With tables that nothing bounds, each of these would take minutes or all memory. */
test('long texts take a cheaper way', () => {
  const sentences = (count: number, word: string, end: string) =>
    Array.from(
      { length: count },
      (_, index) => `The ${word} number ${index % 7} of them is ${word}${index}.${end}`,
    ).join('');
  // 2,000 by 2,000 sentences are exactly the 4,000,000 pairs allowed. 3,000 by 3,000 are too many,
  // and without line breaks each text then counts as one line. 20,000 lines are too many either
  // way.
  for (const [count, end] of [
    [2000, ' '],
    [3000, ' '],
    [500, '\n'],
    [20_000, '\n'],
  ] as const) {
    const [oldText, newText] = [sentences(count, 'lake', end), sentences(count, 'hill', end)];
    expect(applied(oldText, diffWords(oldText, newText, { exactWhitespace: true }), 'span')).toBe(newText);
  }
  expect(diffWords('Same. ' + 'a b '.repeat(1000), 'Same. ' + 'c d '.repeat(1000))).toHaveLength(1);
});

test('a sentence ends behind its blanks, its quotes and its line', () => {
  const text = 'He said “no.” Then… left\n\nVersion 1.5 (of two.) ok';
  expect(splitSentences(text).map((segment) => segment.text)).toEqual([
    'He said “no.” ',
    'Then… ',
    'left\n\n',
    'Version 1.5 (of two.) ',
    'ok',
  ]);
  // A match may only begin at the first of several stops; trying again from each one would take
  // quadratic time.
  expect(splitSentences('.'.repeat(200_000))).toHaveLength(1);
});
