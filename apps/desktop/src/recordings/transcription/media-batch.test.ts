/*
 * Checks the batch summary from registration to forgetting, with the real English texts in place
 * of the translator. One batch of five is looked at through a list that lacks one member and holds
 * a stranger.
 */
import { expect, test } from 'vitest';
import type { LocalProcess, ProcessStatus } from '@/domain/processes/process-record';
import { mediaBatchLine, mediaBatchView, registerMediaBatch } from './media-batch';
import { mediaBatchTexts } from './media-batch-texts';

const process = (id: string, status: ProcessStatus, error: string | null = null) =>
  ({ id, status, error }) as LocalProcess;

const t = (key: string, params: Readonly<Record<string, string | number>> = {}) =>
  mediaBatchTexts[key as keyof typeof mediaBatchTexts][0].replace(/\{(\w+)\}/g, (_, name) => String(params[name]));

test('all blocks of a batch say how far it is, and why some of it failed', () => {
  const forget = registerMediaBatch(['a', 'b', 'c', 'd', 'e']);
  const processes = [
    process('a', 'completed'),
    process('b', 'failed', 'Failed to fetch (NETWORK)'),
    process('c', 'running'),
    process('d', 'failed', 'Nobody speaks here (NO_SPEECH)'),
    process('other', 'failed'),
  ];
  const view = mediaBatchView('a', processes);
  expect(view?.pending).toEqual(['c']);
  // Completed a and failed b and d make 3; c still runs, and e is in no list, so it counts only
  // towards the 5.
  expect(view && mediaBatchLine(view, t)).toBe('3 of 5 done · 1 failed (no connection 1) · 1 without speech');
  expect(mediaBatchView('b', processes)).toBe(view);
  expect(mediaBatchView('other', processes)).toBeNull();
  forget();
  // The list is the same, but the id no longer leads to a batch, so the cached view isn't reached.
  expect(mediaBatchView('a', processes)).toBeNull();
});
