/*
 * Checks how withFoundText places the text found for a gap among the live segments and drops the
 * words that repeat at its edges. Ids join text and second, so that `superseded` can name a
 * segment.
 */
import { expect, test } from 'vitest';
import type { LiveSegment } from '@/text/transcript/turns';
import { withFoundText } from './gap-recovery';

const said = (text: string, second: number | null, channel = 0): LiveSegment => ({
  id: `${text} ${second}`,
  text,
  channel,
  ...(second !== null && { start_ms: second * 1000 }),
  created_at: new Date(1_000_000 + (second ?? 0) * 1000).toISOString(),
});

test.each([
  ['stands where it was said', ['five', 'six'], ['one two', 'five', 'six', 'seven eight']],
  ['leaves out what stands on either side', ['two five', 'six', 'seven'], ['one two', 'five', 'six', 'seven eight']],
  ['may be nothing new', ['two', 'seven eight'], ['one two', 'seven eight']],
])('the text of a gap %s', (_what, found, expected) => {
  // In the second case the found words are two, five, six, seven: "two" ends the segment before
  // and "seven" begins the one after on channel 0, so one word goes at each end.
  const live = [said('one two', 1), said('seven eight', 7), said('one two', 7, 1)];
  const segments = found.map((text, index) => said(text, 3 + index));
  const all = withFoundText([...live, said('fi', 4)], { segments, superseded: ['fi 4'], failed: [] });
  expect(all.filter(({ id }) => id !== 'one two 7').map(({ text }) => text)).toEqual(expected);
});

test('without times it goes by the moment at which a text came', () => {
  // A single segment without start_ms puts them all in order by created_at, here 0, 4 and 9
  // seconds after the base.
  const live = [said('one two', null), { ...said('seven eight', 9), start_ms: null }];
  const all = withFoundText(live, { segments: [said('five six', 4)], superseded: [], failed: [] });
  expect(all.map(({ text }) => text)).toEqual(['one two', 'five six', 'seven eight']);
});
