/*
 * Checks the functions that order, limit and cut the list of copied texts, without a store or
 * storage. Helpers build entries whose age is set in seconds, and the tests mostly compare just
 * the texts that come out.
 */
import { expect, test } from 'vitest';
import {
  type ClipboardEntry,
  clipboardEntryText,
  MOST_ENTRIES,
  withEntry,
  withPinToggled,
  withRestored,
} from './clipboard-entries';

const copied = (text: string, second: number, pinned = false): ClipboardEntry => {
  const createdAt = new Date(second * 1_000).toISOString();
  return { id: `id-${text}`, text, createdAt, sourceApp: null, pinned };
};
const texts = (entries: readonly ClipboardEntry[] | null) => entries?.map(({ text }) => text);
/**
 * Runs from '0' at second 99 down to '79' at second 20, so '79' is the oldest.
 */
const fullList = (pinned: boolean) => Array.from({ length: MOST_ENTRIES }, (_, i) => copied(`${i}`, 99 - i, pinned));

test('pinned texts stay on top, and a text that is copied again keeps its id and its pin', () => {
  const list = withPinToggled([copied('b', 2), copied('a', 1)], 'id-a');
  expect(texts(withEntry(list, copied('c', 3)))).toEqual(['a', 'c', 'b']);
  const again = withEntry(list, { ...copied('a', 4), id: 'new' });
  expect([texts(again), again[0]?.id, again[0]?.pinned]).toEqual([['a', 'b'], 'id-a', true]);

  // 'a' holds this id already, so 'd' must get a new one.
  const ofOtherText = withEntry(list, { ...copied('d', 5), id: 'id-a' });
  expect(new Set(ofOtherText.map(({ id }) => id)).size).toBe(3);
});

test('a full list loses its oldest text, also for one that is brought back, but never a pinned one', () => {
  expect(texts(withEntry(fullList(false), copied('new', 100)))?.slice(-1)).toEqual(['78']);
  const restored = withRestored(fullList(false), copied('old', 1));
  expect(texts(restored)?.slice(-2)).toEqual(['78', 'old']);
  expect(withRestored(fullList(true), copied('old', 1))).toBeNull();
  expect(texts(withEntry(fullList(true), copied('new', 100)))).not.toContain('new');
});

test('a long text is cut where the same text is found again, and no emoji in two', () => {
  // One unit below the limit: the cut leaves a space at the end of one text and half a surrogate
  // pair at the end of the other.
  const start = 'x'.repeat(19_999);
  expect(clipboardEntryText(` a\r\nb `)).toBe('a\nb');
  expect(clipboardEntryText(`${start} more`)).toBe(start);
  expect(clipboardEntryText(`${start}😀`)).toBe(start);
});
