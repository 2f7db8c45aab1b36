import { expect, it } from 'vitest';
import { createTurnReads } from './turn-reads';

it('a note read in pieces counts as read once they cover one version of it', () => {
  const reads = createTurnReads();
  const gave = (hash: string, from: number, to: number) => reads.gave('n', { hash, length: 9_000, from, to });
  expect(reads.stateOf('n')).toEqual({ kind: 'unread' });
  gave('a', 0, 6_000);
  expect(reads.stateOf('n')).toEqual({ kind: 'part' });
  gave('b', 6_000, 9_000);
  expect(reads.stateOf('n')).toEqual({ kind: 'part' });
  gave('b', 0, 6_000);
  expect(reads.stateOf('n')).toEqual({ kind: 'whole', hash: 'b' });
});
