/*
 * Checks the size cache through its two exported functions. The map behind them belongs to the
 * module, so the second test starts with the 4,000 entries the first one left.
 */
import { expect, test } from 'vitest';
import { knownMediaSizes, rememberMediaSize } from './media-sizes';

test('the newest sizes are kept, and a size told again is new', () => {
  for (let i = 0; i < 4_000; i++) rememberMediaSize(`https://example.org/${i}`, i);
  rememberMediaSize('https://example.org/0', 10);
  // This would be entry 4,001, so the oldest goes: `/1`, because telling `/0` again moved it to
  // the end.
  rememberMediaSize('https://example.org/more', 20);
  expect(knownMediaSizes(['https://example.org/0', 'https://example.org/1', 'https://example.org/more'])).toEqual({
    'https://example.org/0': 10,
    'https://example.org/more': 20,
  });
});

test('what is no size, or lies in the note itself, is left out', () => {
  for (const bytes of [-1, Number.NaN, Number.POSITIVE_INFINITY]) rememberMediaSize('https://example.org/bad', bytes);
  rememberMediaSize('data:,x', 1);
  // The fallback passes the same filters: `data:` addresses are dropped before any lookup, and -1
  // is dropped after it.
  const fallback = new Map([
    ['https://example.org/old', 5],
    ['data:,x', 1],
    ['https://example.org/bad', -1],
  ]);
  expect(knownMediaSizes(['data:,x', '', 'https://example.org/bad'], fallback)).toBeUndefined();
  expect(knownMediaSizes(['https://example.org/old'], fallback)).toEqual({ 'https://example.org/old': 5 });
});
