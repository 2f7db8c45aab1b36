/*
 * Checks the two steps that carry a job across a restart: what is decided about one whose window
 * is gone, and what of it is written down. Each case lays a few fields over one base job, which by
 * itself is at work, a day old and still has its file.
 */
import { expect, test } from 'vitest';
import type { TranscriptionJob } from './job';
import { changesAfterRestart, compactJobForLog } from './restored-job';

const DAY_MS = 24 * 60 * 60 * 1_000;
const NOW = 100 * DAY_MS;

const base: TranscriptionJob = {
  id: 'a',
  status: 'processing',
  total_chunks: 0,
  processed_chunks: 0,
  filename: 'Talk.wav',
  inlineCapture: true,
  destination: { kind: 'note', id: 'n' },
  documentId: 'n',
  folderId: null,
  blockId: 'tx-a',
  startedAt: NOW - DAY_MS,
  localSource: { id: 's', name: 'Talk.wav', size: 1, lastModified: 0 },
};

/**
 * A field given as undefined takes away the one in the base, as with the missing file. The limit
 * of seven days counts as passed once it is reached: 8 days since the start and exactly 7 since
 * the pause both end in failure, while a pause of 1 day changes nothing.
 */
const cases: readonly (readonly [left: Partial<TranscriptionJob>, changes: Partial<TranscriptionJob> | null])[] = [
  [{ stage: 'uploading' }, { status: 'paused', resumeAfterRestart: true }],
  [{ status: 'pending' }, { status: 'paused', resumeAfterRestart: true }],
  [{ startedAt: NOW - 8 * DAY_MS }, { status: 'failed' }],
  [{ localSource: undefined }, { status: 'paused', pausedSince: NOW }],
  [{ status: 'paused' }, { status: 'paused', pausedSince: NOW }],
  [{ status: 'paused', pausedSince: NOW - DAY_MS }, null],
  [{ status: 'paused', pausedSince: NOW - 7 * DAY_MS }, { status: 'failed' }],
  [{ status: 'paused', resumeAfterRestart: true }, null],
  [{ stage: 'saving' }, { status: 'failed', failedStage: 'delivery', deliveryRetryPending: true, endIfSlotLost: true }],
  [{ status: 'failed', stage: 'failed' }, null],
  [{ status: 'completed', stage: 'completed' }, null],
];

test.each(cases)('a job whose window is gone goes on where that makes sense: %j', (left, changes) => {
  const found = changesAfterRestart({ ...base, ...left }, NOW);
  if (changes === null) expect(found).toBeNull();
  else expect(found).toMatchObject(changes);
});

test('a text that has arrived isn’t kept twice', () => {
  const result = { text: 'Hello', segments: [] };
  const checkpoint = { jobId: 'local-1', execution: 'local', localText: ['Hello'], localSegments: [] } as const;
  expect(compactJobForLog({ ...base, result, checkpoint })).toMatchObject({ result, checkpoint });
  const delivered = compactJobForLog({ ...base, result, checkpoint, deliveryCompleted: true });
  // The text stands both in the result and in the checkpoint's `localText`, so the whole record is
  // searched to find either one left behind.
  expect(JSON.stringify(delivered)).not.toContain('Hello');
});
