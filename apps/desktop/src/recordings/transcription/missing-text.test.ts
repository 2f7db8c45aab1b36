import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { TranscriptSegment } from '@/text/transcript/turns';
import { type GapToFill, mergeGapSegments, transcribeLiveGaps } from './missing-text';

beforeEach(() => void vi.stubGlobal('navigator', { onLine: true }));

const gap = (fileStartMs: number, fileEndMs: number, more: Partial<GapToFill> = {}): GapToFill => ({
  sessionId: 's',
  fileStartMs,
  fileEndMs,
  startedAt: 1_000_000,
  timelineStartMs: 60_000,
  supersedes: [],
  ...more,
});
const cut = vi.fn(async () => new File([], 'cut.wav'));
const hear =
  (...segments: TranscriptSegment[]) =>
  async () => ({ text: 'all of it', segments });

test.each<[what: string, segment: TranscriptSegment, times: readonly (number | undefined)[] | null]>([
  ['a word within', { text: ' a ', start: 2.5, end: 3 }, [61_000, 61_500]],
  ['a word before', { text: 'a', start: 0.2, end: 1 }, null],
  ['a word over the start, most of it within', { text: 'a', start: 1, end: 2.5 }, [60_000, 61_000]],
  ['a word over the start, most of it before', { text: 'a', start: 0.4, end: 2 }, null],
  ['a word over the end', { text: 'a', start: 5, end: 6 }, [63_500, 64_000]],
  ['a word behind', { text: 'a', start: 5.5, end: 6 }, null],
  ['a word without times', { text: 'a' }, [60_000, 60_000]],
  ['no word', { text: ' ', start: 2, end: 3 }, null],
])('of a cut with margins, %s', async (_what, segment, times) => {
  const { segments } = await transcribeLiveGaps([gap(10_000, 14_000)], { cut, transcribe: hear(segment) });
  expect(segments.map(({ start_ms, end_ms }) => [start_ms, end_ms])).toEqual(times ? [times] : []);
});

test('of a sentence that reaches into the margins, only the words of the gap are new', async () => {
  const words = 'so we get five beds'.split(' ').map((text, index) => ({ text, start: index + 0.8, end: index + 1.6 }));
  const sentence = { text: 'So we get five beds.', start: 0.8, end: 5.6, words };
  const { segments } = await transcribeLiveGaps([gap(10_000, 13_000)], { cut, transcribe: hear(sentence) });
  expect(segments).toMatchObject([{ text: 'we get five', start_ms: 60_300, end_ms: 63_000 }]);
});

test('a gap without a place on the timeline goes by the clock, and its text takes the place of what was there', async () => {
  const gaps = [gap(800, 2000, { timelineStartMs: undefined, supersedes: ['x'] })];
  const filled = await transcribeLiveGaps(gaps, { cut, transcribe: hear() });
  expect(filled).toEqual({
    segments: [
      {
        id: 'gap-s-800-0',
        text: 'all of it',
        source_text: 'all of it',
        created_at: new Date(1_000_000).toISOString(),
      },
    ],
    superseded: ['x'],
    failed: [],
  });
  const live = [
    { id: 'w', text: 'w' },
    { id: 'x', text: 'x' },
  ];
  expect(mergeGapSegments(live, filled).map(({ id }) => id)).toEqual(['w', 'gap-s-800-0']);

  // Where nothing is heard, the words that are there stay.
  const silent = async () => ({ text: '', segments: [] });
  const unheard = await transcribeLiveGaps(gaps, { cut, transcribe: silent });
  expect(unheard).toEqual({ segments: [], superseded: [], failed: [] });
});

test('what isn’t done by the deadline has failed, and nothing more is begun', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  cut.mockClear();
  const gaps = [gap(0, 1000), gap(2000, 3000), gap(4000, 5000)];
  const transcribe = vi.fn((_sound: File, { fileStartMs }: GapToFill) =>
    fileStartMs === 0 ? hear()() : new Promise<never>(() => {}),
  );
  const filling = transcribeLiveGaps(gaps, { cut, transcribe, deadline: Date.now() + 180_000, quiet: true });
  await vi.advanceTimersByTimeAsync(180_000);
  expect((await filling).failed).toEqual(gaps.slice(1));
  expect(cut).toHaveBeenCalledTimes(2);
});
