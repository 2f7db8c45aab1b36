import { expect, test } from 'vitest';
import { createBookmarkAnchor } from './anchor';
import { resolveBookmarkAnchor } from './resolve-anchor';

const NOTE = `We begin at the lake. Bring bread, cheese and apples for everybody. Anna has the map.
The bus leaves at nine. Bring a coat. Nobody waits.
In the evening we sing. Bring a coat. The nights are cold.`;
const LONG = 'Bring bread, cheese and apples for everybody.';
const SHORT = 'Nobody waits.';

const anchorOf = (quote: string, text = NOTE, at = text.indexOf(quote)) =>
  createBookmarkAnchor(text, at, at + quote.length);
const found = (text: string, anchor: ReturnType<typeof anchorOf>) => {
  const passage = resolveBookmarkAnchor(text, anchor);
  return passage && text.slice(passage.start, passage.end);
};

test.each([
  ['two words added', LONG, 'Bring bread, cheese, a knife and apples for everybody.'],
  ['its capitals', LONG, LONG.toUpperCase()],
  ['capitals and accents of a short one', SHORT, 'NOBÓDY waits.'],
  ['a word of a short one', SHORT, null],
  ['it is gone', LONG, null],
])('a sentence is found when this changed: %s', (_, quote, changed) => {
  const text = NOTE.replace(quote, changed ?? 'Other words.');
  expect(found(text, anchorOf(quote))).toBe(changed);
});

test.each([LONG, 'We begin at the lake.', 'In the evening we sing.'])(
  '%j is found when any word of it is another',
  (quote) => {
    for (const word of quote.match(/\w+/g) ?? []) {
      const changed = quote.replace(word, 'other');
      expect(found(NOTE.replace(quote, changed), anchorOf(quote))).toBe(changed);
    }
  },
);

test('a sentence is found where its paragraph went, and of two equal ones the one between the same neighbours', () => {
  const [first = '', second = '', third = ''] = NOTE.split('\n');
  const moved = [third, first, second].join('\n');
  expect(found(moved, anchorOf(LONG))).toBe(LONG);
  for (const around of ['nine. Bring a coat.', 'sing. Bring a coat.']) {
    const start = NOTE.indexOf(around) + 6;
    const anchor = anchorOf('Bring a coat.', NOTE, start);
    expect(resolveBookmarkAnchor(moved, anchor)?.start).toBe(moved.indexOf(around) + 6);
  }
  const same = 'echo '.repeat(60);
  expect(resolveBookmarkAnchor(same, anchorOf('echo', same, 150))?.start).toBe(150);
});

test('an anchor holds no more than the start of a long passage, and no half of an emoji', () => {
  const text = `${'😀'.repeat(25)}a${'😀'.repeat(1_100)}`;
  const { quote, prefix, suffix, hint } = createBookmarkAnchor(text, 50, 2_100);
  expect([quote.length, prefix.length, suffix.length, hint]).toEqual([1_999, 48, 48, 50]);
  // It fails for half an emoji.
  for (const piece of [quote, prefix, suffix]) expect(encodeURIComponent(piece)).not.toBe('');
});
