/*
 * Puts raw messages through readReceipt and afterReceipt in turn, from one shared starting state,
 * and compares the whole state that results.
 */
import { expect, test } from 'vitest';
import { afterReceipt, readReceipt } from './receipts';

const state = { revision: 5, generation: 'a', sequence: 8 };

// In the new journal sequence 2 replaces 8, although it is lower: sequences are compared only
// within one generation.
test.each([
  ['the next edit', { revision: 6, generation: 'a', txSeq: 9 }, { revision: 6, generation: 'a', sequence: 9 }],
  ['a late one', { revision: 4, generation: 'a', txSeq: 7 }, state],
  ['a new journal', { revision: 6, generation: 'b', txSeq: 2 }, { revision: 6, generation: 'b', sequence: 2 }],
  ['one that names no journal', { revision: 6, txSeq: 9 }, { ...state, revision: 6 }],
])('a receipt for %s', (_name, message, expected) => {
  expect(afterReceipt(state, readReceipt({ ok: true, ...message }))).toEqual(expected);
});
