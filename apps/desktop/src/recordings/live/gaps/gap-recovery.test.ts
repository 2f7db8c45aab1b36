/*
 * Checks that withFoundText drops a found word only where the same word was written at nearly the
 * same time, so that a word said again stays. `said` gives each word a second, from which the
 * times to compare are worked out.
 */
import { expect, test } from 'vitest';
import type { LiveSegment } from '@/text/transcript/turns';
import { withFoundText } from './gap-recovery';

/** A word lasts a second. */
const said = (text: string, second: number): LiveSegment => ({
  id: `${text} ${second}`,
  text,
  start_ms: second * 1000,
  end_ms: (second + text.split(' ').length) * 1000,
  created_at: new Date(1_000_000 + second * 1000).toISOString(),
});
const texts = (segments: readonly LiveSegment[]) => segments.map(({ text }) => text);

test('the text of a gap stands where it was said, without the words that stand on either side', () => {
  const live = [said('no', 0), said('no two', 1), said('fi', 5), said('Seven, no', 7)];
  // "two" at 2300 ms goes because of the written one at 2000, but the "no" after it, at 3300,
  // stays: the nearest written "no" is at 1000. "seven" at 7400 matches "Seven," at 7000.
  const segments = [said('two no', 2.3), said('no', 4), said('six', 6), said('seven', 7.4)];
  expect(texts(withFoundText(live, { segments, superseded: ['fi 5'], failed: [] }))).toEqual([
    'no',
    'no two',
    'no',
    'no',
    'six',
    'Seven, no',
  ]);
});

test('where a stream knows no times, the moment at which a text came tells its place', () => {
  const untimed = (text: string, second: number) => ({ ...said(text, second), start_ms: null });
  const live = [untimed('one two', 4), untimed('seven eight', 12)];
  // "two" at 1.5 s goes because the stream's text with it came 2.5 s later, within LATE_MS.
  const segments = [untimed('two', 1.5), untimed('three four', 5)];
  const all = withFoundText(live, { segments, superseded: [], failed: [] });
  expect(texts(all)).toEqual(['one two', 'three four', 'seven eight']);
});
