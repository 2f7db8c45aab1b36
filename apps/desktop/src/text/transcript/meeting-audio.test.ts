/*
 * Checks how a stored audio record is read back: whole, with its faulty fields dropped, or
 * refused. Each test changes the shared `gap` and `full` values or builds odd ones, and hands them
 * to the parser as an object or as JSON text. The last test swaps in its own error sink to tell
 * quiet refusals from reported ones.
 */
import { expect, test, vi } from 'vitest';
import { setReportErrorSink } from '@/foundation/failures/report-error';
import { parseMeetingAudioMetadata } from './meeting-audio';

const gap = { sessionId: 's-1', fileStartMs: 0, fileEndMs: 20_000, startedAt: 1_700_000_000_000, timelineStartMs: 5 };
const full = {
  sessions: ['s-1', 'S_2'],
  jobId: 'job-1',
  audioUrl: `quenvarlis-media://${'a1'.repeat(32)}/${'b2'.repeat(32)}`,
  separated: true,
  interruptedAtMin: 1440,
  stoppedAt: 1_700_000_000_000,
  stopReason: 'microphone',
  audioSaved: false,
  missingGaps: [gap],
  retryFailed: true,
};

test('a valid record comes back as it was written', () => {
  // Comparing the texts also checks the order of the fields, so `full` lists them in the order in
  // which the parser writes them.
  expect(JSON.stringify(parseMeetingAudioMetadata(JSON.stringify(full)))).toBe(JSON.stringify(full));
});

test('what is not valid is left out', () => {
  const odd = {
    sessions: [],
    jobId: 'a b',
    audioUrl: 'javascript:alert(1)',
    separated: 'true',
    interruptedAtMin: 1441,
    stoppedAt: -1,
    stopReason: 'toString',
    audioSaved: 1,
    missingGaps: [{ ...gap, fileEndMs: 0 }, { ...gap, sessionId: '' }, null],
    retryFailed: false,
    more: 1,
  };
  expect(parseMeetingAudioMetadata(odd)).toEqual({ sessions: [] });

  // The one valid gap stands at index 500, just behind the 500 entries that are read, so no list
  // is left.
  const tooLate = [...Array(500).fill(null), gap];
  expect(parseMeetingAudioMetadata({ sessions: [], missingGaps: tooLate })).toEqual({ sessions: [] });
  const { timelineStartMs: _, ...untimed } = gap;
  const gaps = [{ ...gap, timelineStartMs: null, more: 1 }];
  expect(parseMeetingAudioMetadata({ sessions: [], missingGaps: gaps })?.missingGaps).toEqual([untimed]);
});

test('without valid sessions there is no record, and damaged text is reported', () => {
  const sink = vi.fn<() => undefined>();
  setReportErrorSink(sink);
  const sessions = (count: number): object => ({ sessions: Array(count).fill('s') });
  expect(parseMeetingAudioMetadata(sessions(1000))).not.toBeNull();
  // The text 'null' is valid JSON and an empty string is never parsed, so neither of them reaches
  // the sink.
  const refused = [sessions(1001), { sessions: ['a/b'] }, {}, [], 'null', '', null, undefined];
  expect(refused.filter((stored) => parseMeetingAudioMetadata(stored) !== null)).toEqual([]);
  expect(sink).not.toHaveBeenCalled();

  expect(parseMeetingAudioMetadata('{"sessions":')).toBeNull();
  expect(sink).toHaveBeenCalledWith(expect.objectContaining({ context: 'meeting.audio.metadata' }));
  setReportErrorSink();
});
