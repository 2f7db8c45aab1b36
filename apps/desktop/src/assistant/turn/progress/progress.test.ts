import { expect, test } from 'vitest';
import { createProgressGuard, recordProgressStep, replanAfterIdleRounds } from './progress-guard';
import { detectStalledCalls, recordCall } from './stalled-calls';
import {
  classifyToolProgress,
  createWorkPace,
  paceWork,
  progressKind,
  type ProgressKind,
  resetWorkPacing,
} from './work-pacing';

test('the same call with the same result is told at the second, and ends the turn at the third or the eighth', () => {
  const results = Array.from({ length: 8 }, (_, index) =>
    JSON.stringify({ data: { status: 'ok', items: [], request_id: `r${index}`, elapsedMs: index } }),
  );
  const records = results.map((result) => recordCall('list_titles', { module: 'notes' }, result));
  const outcomes = (window: number) =>
    records.map((_, index) => {
      const found = detectStalledCalls(records.slice(0, index + 1), window);
      return found.stalled ? 'stalled' : found.feedback ? 'told' : 'fine';
    });
  expect(outcomes(3).slice(0, 3)).toEqual(['fine', 'told', 'stalled']);
  expect(outcomes(8)).toEqual(['fine', ...Array.from({ length: 6 }, () => 'told'), 'stalled']);
  expect(detectStalledCalls(records)).toMatchObject({ cause: expect.stringContaining('list_titles returned ok') });

  const other = recordCall('list_titles', { module: 'notes' }, '{"data":{"status":"ok","items":[1]}}');
  expect(detectStalledCalls([...records, other])).toEqual({ stalled: false });
  const running = recordCall('activity_status', {}, { result: { status: 'Running' } });
  expect(detectStalledCalls([running, running, running, running])).toEqual({ stalled: false });
  expect(recordCall('x', {}, `${'{"result":'.repeat(10_000)}1${'}'.repeat(10_000)}`).resultCode).toHaveLength(80);
});

test('advice comes once: after three failures, after sixteen things opened one by one, after three rounds of nothing new', () => {
  const guard = createProgressGuard();
  const run = (actionId: string, input: object, failed = false) =>
    recordProgressStep(guard, { tool: 'run_registry_action', args: { actionId, input, why: Math.random() }, failed });

  const failures = [1, 2, 3, 4].map(() => run('notes.update', { id: 'n' }, true).note);
  expect(failures.map((note) => note?.includes('notes.update failed 3 times'))).toEqual([
    undefined,
    undefined,
    true,
    undefined,
  ]);
  const notes = Array.from({ length: 18 }, (_, index) => run('notes.get', { id: `n${index}` }).note);
  expect(notes.map((note, index) => note && index)).toEqual(notes.map((_, index) => (index === 15 ? 15 : undefined)));
  expect(notes[15]).toContain('opened 16 different items');

  expect(run('notes.get', { id: 'n1' }).covered).toBe(false);
  expect(run('notes.list', { query: 'data-qv-fold' }).covered).toBe(false);
  expect(run('notes.list', { query: 'peas' }).covered).toBe(true);
  const rounds = [false, false, true, false, false, false, false].map((covered) =>
    replanAfterIdleRounds(guard, covered, 'Log'),
  );
  expect(rounds.map((advice) => advice?.slice(-4))).toEqual([...Array.from({ length: 5 }), '\nLog', undefined]);
});

test('a turn that searched once may open as many notes as it likes', () => {
  const guard = createProgressGuard();
  recordProgressStep(guard, { tool: 'search_workspace', args: { query: 'peas' }, failed: false });
  const steps = Array.from({ length: 20 }, (_, index) =>
    recordProgressStep(guard, { tool: 'read_note', args: { id: `n${index}` }, failed: false }),
  );
  expect(steps.filter(({ note }) => note)).toEqual([]);
});

test('work on a note goes on, and without any it is nudged and then stopped', () => {
  const pace = createWorkPace();
  const paced = (...kinds: ProgressKind[]) => kinds.map((kind) => paceWork(pace, kind));
  expect(paced('none', 'none', 'work', 'none', 'none', 'none')).toEqual([
    'continue',
    'nudge',
    'continue',
    'continue',
    'nudge',
    'stop',
  ]);
  resetWorkPacing(pace);
  expect(paced('explore', 'explore', 'explore', 'explore')).toEqual(['continue', 'continue', 'continue', 'nudge']);
  expect(progressKind(['none', 'explore', 'work'])).toBe('work');
  expect(progressKind([])).toBe('none');
});

test('what counts as work is text that is new to the turn, and every change of it', () => {
  const pace = createWorkPace();
  const kindOf = (tool: string, args: object, result: object | string, lookup = false) =>
    classifyToolProgress(pace, { tool, args: { ...args }, result, failed: false, lookup });
  const read = (from: number, to: number) => kindOf('read_document', { from, to }, { from, to });
  const write = (revision: number, more: object = {}) =>
    kindOf('apply_patch', { patch: `${revision}` }, { revision, ...more });

  expect([read(0, 1_000), read(500, 1_100), read(900, 1_300)]).toEqual(['work', 'none', 'work']);
  expect([write(1), write(1), read(0, 1_000)]).toEqual(['work', 'none', 'work']);
  expect([write(2, { unchanged: true }), kindOf('apply_patch', { patch: 3 }, 'SIN CAMBIOS.')]).toEqual([
    'none',
    'none',
  ]);

  const search = (matches: object[]) => kindOf('search_document', { query: 'peas' }, { matches });
  expect([search([{ from: 5_000 }]), search([{ from: 5_000 }]), search([])]).toEqual(['work', 'none', 'none']);
  const lookAround = () => kindOf('search_workspace', { query: 'peas' }, { items: [1] });
  expect([lookAround(), lookAround()]).toEqual(['explore', 'none']);
  expect(kindOf('search_workspace', { query: '<span' }, { items: [1] })).toBe('none');
  expect([kindOf('read_note', { id: 'n1' }, {}), kindOf('run_registry_action', { actionId: 'x' }, {}, true)]).toEqual([
    'explore',
    'explore',
  ]);
});
