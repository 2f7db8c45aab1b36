/*
 * Checks when processes stall, expire or leave the list, and how stored rows are read and mended.
 * Each case builds its processes from one helper by their age and hands the rules a fixed time, so
 * that limits can be tested to the millisecond.
 */
import { expect, test } from 'vitest';
import { type LocalProcess, materializeLocalProcess, type ProcessFields } from './process-record';
import { migrateScreenTranslatorImport, migrateV1ProcessRow, normalizeInterruptedProcess } from './process-migration';
import { applyProcessRetention, expireStaleDictations, isProcessStalled } from './process-rules';

/**
 * All ages are counted back from this moment, so the results don't depend on the clock.
 */
const NOW = Date.parse('2026-05-01T12:00:00Z');
const SECOND = 1_000;
const HOUR = 3_600 * SECOND;
const DAY = 24 * HOUR;
const ago = (ms: number) => new Date(NOW - ms).toISOString();

/**
 * The age sets both times. `fields` comes last, so a test can still set one of them apart from the
 * other.
 */
function processOf(fields: Partial<ProcessFields> = {}, ageMs = 0): LocalProcess {
  return materializeLocalProcess({
    id: 'p',
    type: 'transcribe_file',
    status: 'running',
    title: 'Talk',
    stageLabelKey: '',
    createdAt: ago(ageMs),
    updatedAt: ago(ageMs),
    ...fields,
  });
}

// The same upload that stalls after two hours when running has seven days when paused.
test.each([
  { status: 'running', stageLabelKey: 'transcribe.stageUploading', limit: 2 * HOUR },
  { status: 'running', stageLabelKey: 'transcribe.stageProcessing', limit: DAY },
  { status: 'paused', stageLabelKey: 'transcribe.stageUploading', limit: 7 * DAY },
] as const)('$status in $stageLabelKey stalls after $limit ms', ({ limit, ...fields }) => {
  expect(isProcessStalled(processOf(fields, limit - 1), NOW)).toBe(false);
  // The limit itself already counts as stalled. In the next line a third argument one millisecond
  // longer moves the bound, so the same age passes again.
  expect(isProcessStalled(processOf(fields, limit), NOW)).toBe(true);
  expect(isProcessStalled(processOf(fields, limit), NOW, limit + 1)).toBe(false);
  expect(isProcessStalled(processOf({ ...fields, status: 'completed' }, limit), NOW)).toBe(false);
});

test('finished work is kept for two weeks, and only where active work leaves room', () => {
  // Each further process is one millisecond older, so the order by time is never a tie within a
  // list.
  const list = (count: number, fields: Partial<ProcessFields>, ageMs = 0) =>
    Array.from({ length: count }, (_, index) =>
      processOf({ id: `${fields.status} ${index}`, ...fields }, ageMs + index),
    );
  const kept = (processes: readonly LocalProcess[]) => applyProcessRetention(processes, NOW).map(({ id }) => id);

  expect(kept(list(1, { status: 'completed' }, 14 * DAY))).toHaveLength(1);
  // Exactly 14 days are still kept; one millisecond more is too old.
  expect(kept(list(1, { status: 'completed' }, 14 * DAY + 1))).toEqual([]);
  // 200 active processes fill the list, so even a failure from this moment finds no place, however
  // old the active ones are.
  expect(kept([...list(200, { status: 'running' }, 30 * DAY), ...list(1, { status: 'failed' })])).not.toContain(
    'failed 0',
  );
  // 199 active processes leave one place for three failures. They are handed over oldest first, so
  // 'failed 0' can win it only by its time, and it comes out in front of the older running ones.
  const mixed = kept([...list(199, { status: 'running' }, DAY), ...list(3, { status: 'failed' }).toReversed()]);
  expect(mixed).toHaveLength(200);
  expect(mixed[0]).toBe('failed 0');
});

test('a dictation without an end is kept for a day after it began', () => {
  const interrupted = { type: 'dictation', status: 'canceled', error: '@@processes.interruptedOnClose' } as const;
  // Both were updated a minute ago, so only the time of creation can part them. At 25 hours the
  // two weeks for finished work would still have kept the second.
  const begun = (ms: number) => processOf({ ...interrupted, createdAt: ago(ms), updatedAt: ago(60 * SECOND) });
  expect(applyProcessRetention([begun(23 * HOUR), begun(25 * HOUR)], NOW)).toEqual([begun(23 * HOUR)]);
});

// Where `end` equals `status`, the dictation must be left alone even past the limit: a recording
// may last longer than a day.
test.each([
  { stage: 'Hotkey', status: 'queued', done: 0, limit: 30 * SECOND, end: 'failed' },
  { stage: 'Recording', status: 'queued', done: 0, limit: DAY, end: 'queued' },
  { stage: 'Recording', status: 'running', done: 1, limit: DAY, end: 'running' },
  { stage: 'Paused', status: 'running', done: 1, limit: 3 * HOUR, end: 'canceled' },
  { stage: 'Transcribing', status: 'running', done: 1, limit: 300 * SECOND, end: 'canceled' },
] as const)('a dictation that is $status in $stage is $end after $limit ms', ({ stage, limit, end, ...fields }) => {
  const dictation = {
    type: 'dictation',
    stageLabelKey: `processes.stageDictation${stage}`,
    total: 1,
    ...fields,
  } as const;
  const later = (ms: number) => expireStaleDictations([processOf(dictation, ms)], NOW);
  // Unlike a stall, this limit is exclusive: at the exact age nothing has changed yet.
  expect(later(limit).changed).toEqual([]);
  const [process] = later(limit + 1).processes;
  expect(process?.status).toBe(end);
  // An expired dictation gains one warning in its history; an untouched one has no events at all.
  expect(process?.events?.map(({ tone }) => tone) ?? []).toEqual(end === fields.status ? [] : ['warning']);
});

test('rows of both versions are read, and what is no process is not', () => {
  const first = { id: 7, type: 'dictation', status: 'failed', title: 'Memo', stageLabelKey: 'x', documentId: 'note' };
  const read = (row: object) => migrateV1ProcessRow(row, ago(0));
  // The number 7 becomes a text, the total of 0 becomes 1, the empty error becomes null, and the
  // missing times are filled with the second argument.
  expect(read({ ...first, done: 0, total: 0, error: '' })).toEqual({
    id: '7',
    type: 'dictation',
    status: 'failed',
    title: 'Memo',
    stageLabelKey: 'x',
    progress: { done: 0, total: 1, pct: 0 },
    origin: 'dictation',
    owner: { kind: 'note', id: 'note' },
    entityOrigin: { entityType: 'note', entityId: 'note', title: 'Memo', path: 'Memo', module: 'notes' },
    createdAt: ago(0),
    updatedAt: ago(0),
    error: null,
  });
  // As a record, the total of 0 stays, and so do the 40 percent, which 3 of 0 would not give. The
  // global owner wins over `documentId`.
  const progress = { done: 3, total: 0, pct: 40 };
  expect(read({ ...first, progress, owner: { kind: 'global' } })).toMatchObject({
    progress,
    owner: { kind: 'global' },
  });
  // An unknown tone falls back to 'info'. The entry without a message and the null are dropped.
  expect(read({ ...first, events: [{ message: 'a', tone: 'loud' }, { tone: 'info' }, null] })?.events).toEqual([
    { ts: ago(0), message: 'a', tone: 'info' },
  ]);
  // 'toString' exists on every plain object, so it passes unless the type is looked up among own
  // keys only.
  for (const broken of [{ type: 'toString' }, { status: 'lost' }, { id: '' }, { title: null }]) {
    expect(read({ ...first, ...broken })).toBeNull();
  }
});

test('what earlier versions wrote is mended', () => {
  const error = 'Proceso interrumpido (la app se cerró)';
  expect(normalizeInterruptedProcess(processOf({ type: 'dictation', status: 'failed', error }))).toMatchObject({
    status: 'canceled',
    stageLabelKey: 'processes.stageDictationCanceled',
    error: '@@processes.interruptedOnClose',
  });
  // The helper leaves the stage empty, which counts as an old import stage and is therefore
  // replaced.
  const translation = processOf({ type: 'note_import', title: 'Screen Translator' });
  expect(migrateScreenTranslatorImport(translation)).toMatchObject({
    type: 'translation',
    origin: 'translation',
    stageLabelKey: 'processes.stageTranslating',
  });
});
