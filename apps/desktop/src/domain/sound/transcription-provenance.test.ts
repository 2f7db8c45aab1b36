import { expect, test } from 'vitest';
import { formatClockDuration, formatHoursMinutes, formatMsClock } from '../durations';
import {
  displaySourceUrl,
  fileProvenance,
  makeTranscriptId,
  parseTranscriptionProvenance,
  provenanceTitle,
  refreshUrlProvenance,
  removedUrlProvenance,
  transcriptSourceLabel,
  urlProvenance,
  validateTranscriptionUrl,
} from './transcription-provenance';

const captured = { schema_version: 1, source_type: 'meeting', captured_at: '2026-01-02T03:04:05Z' } as const;

test('a stored record is taken whole or not at all', () => {
  const full = { ...urlProvenance('vimeo.com/channels/x/123'), batch_id: null, from_a_later_version: [1] };
  expect(parseTranscriptionProvenance(JSON.stringify(full))).toEqual(full);
  expect(parseTranscriptionProvenance(captured)).toBe(captured);

  const refused: object[] = [
    { schema_version: 2 },
    { source_type: 'toString' },
    { captured_at: 'yesterday' },
    { original_url: 'javascript:alert(1)' },
    { canonical_url: 'https://me:secret@example.com' },
    { mime_type: 7 },
    { size_bytes: '7' },
    { sensitivity_reasons: ['private_host', 1] },
    { capture_channel: 'both' },
  ];
  expect(refused.filter((change) => parseTranscriptionProvenance({ ...captured, ...change }))).toEqual([]);
  expect(['', '{', 'null', '[]', null, undefined, 3].map(parseTranscriptionProvenance)).toEqual(Array(7).fill(null));

  const padded = (length: number): string => JSON.stringify(captured).padEnd(length);
  expect(parseTranscriptionProvenance(padded(32_768))).toEqual(captured);
  expect(parseTranscriptionProvenance(padded(32_769))).toBeNull();
});

test('a link is checked before anything is made of it', () => {
  const long = `https://example.com/${'a'.repeat(8172)}`;
  const cases: [link: string, result: string][] = [
    [' example.com/talk ', 'https://example.com/talk'],
    [long, long],
    [`${long}a`, 'transcription-url-too-long'],
    ['  ', 'transcription-url-empty'],
    ['https://', 'transcription-url-invalid'],
    ['ftp://example.com', 'transcription-url-scheme'],
    ['localhost:3000/a', 'transcription-url-scheme'],
    ['https://me@example.com', 'transcription-url-credentials'],
  ];
  const check = (link: string): string => {
    try {
      return validateTranscriptionUrl(link).href;
    } catch (error) {
      return error instanceof Error ? error.message : 'no error';
    }
  };
  expect(cases.map(([link]) => [link, check(link)])).toEqual(cases);
});

test('what a link says about its source, and how much of it may be shown', () => {
  const video = 'https://www.youtube.com/watch?v=a%26b';
  const cases: [link: string, provider: string, canonical: string | null, reasons: string[], shown: string][] = [
    [
      'https://youtu.be/a%26b?t=3',
      'youtube',
      'https://www.youtube.com/watch?v=a%2526b',
      [],
      'https://youtu.be/a%26b?t=3',
    ],
    ['https://m.youtube.com/watch?v=a%26b&token=1', 'youtube', video, ['sensitive_query'], video],
    ['https://vimeo.com/channels/x/123', 'vimeo', 'https://vimeo.com/123', [], 'https://vimeo.com/channels/x/123'],
    ['https://notyoutube.com/?v=1', 'generic_web', null, [], 'https://notyoutube.com/?v=1'],
    [
      'https://www.dropbox.com/a.mp3?X-Amz-Signature=1&apiKey=2#t',
      'dropbox',
      null,
      ['sensitive_query'],
      'https://www.dropbox.com/a.mp3',
    ],
    ['https://example.com/?apiKey=', 'generic_web', null, [], 'https://example.com/?apiKey='],
    ['http://172.16.0.1/?a=1', 'generic_web', null, ['private_host'], 'http://172.16.0.1/'],
    ['http://172.15.0.1/?a=1', 'generic_web', null, [], 'http://172.15.0.1/?a=1'],
    ['http://[::1]/?a=1', 'generic_web', null, ['private_host'], 'http://[::1]/'],
  ];
  const found = cases.map(([link]) => {
    const made = urlProvenance(link);
    return [link, made.source_provider, made.canonical_url, made.sensitivity_reasons, displaySourceUrl(link, made)];
  });
  expect(found).toEqual(cases);
  expect(displaySourceUrl('ftp://example.com', urlProvenance('example.com'))).toBeNull();
});

test('a changed link keeps what the person said, a removed one leaves nothing of itself', () => {
  const first = { ...urlProvenance('example.com/a?token=1', { remoteTitle: 'A' }), user_marked_sensitive: true };
  const changed = refreshUrlProvenance({ ...first, captured_at: captured.captured_at }, 'example.com/b');
  expect(changed).toMatchObject({
    captured_at: captured.captured_at,
    original_url: 'https://example.com/b',
    remote_title_at_capture: null,
    user_marked_sensitive: true,
  });
  expect(Object.keys(removedUrlProvenance(changed))).toEqual([
    'schema_version',
    'source_type',
    'captured_at',
    'removed_at',
  ]);
});

test('a transcript is called after its source', () => {
  const file = fileProvenance({ name: ' talk.mp3 ', type: '', size: 1, lastModified: 0 });
  expect(transcriptSourceLabel(file, '', [{ start: 3725.9 }, { start: 1, end: NaN }])).toBe('talk.mp3 · 1:02:05');
  expect(transcriptSourceLabel(file, '', [], 0.5)).toBe('talk.mp3');
  expect(transcriptSourceLabel(urlProvenance('example.com'), '', [], 90)).toBe('example.com');

  const links = ['example.com/a/My%20talk.m4a?x=1', 'example.com/watch', 'example.com/%E0%A4%A.mp3'];
  expect(links.map((link) => provenanceTitle(urlProvenance(link), 'x'))).toEqual([
    'My talk.m4a',
    'example.com',
    'example.com',
  ]);
  expect(provenanceTitle(captured, 'Meeting')).toBe('Meeting');
});

test('ids and durations', () => {
  expect(makeTranscriptId(' job 42/a ')).toBe('tx-job-42-a');
  expect(makeTranscriptId('x'.repeat(200))).toHaveLength(99);
  expect(makeTranscriptId(' ')).toMatch(/^tx-[\da-f]{8}-/);
  expect([3725.9, 65, -1, NaN].map(formatClockDuration)).toEqual(['1:02:05', '1:05', '0:00', '0:00']);
  expect(formatMsClock(3_725_999)).toBe('62:05');
  expect([30_000, 61 * 60_000].map(formatHoursMinutes)).toEqual(['1 min', '1 h 01 min']);
});
