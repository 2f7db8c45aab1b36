/*
 * Checks the text and the share a process shows in a note, with a `translate` that leaves the last
 * part of a key.
 */
import { expect, test } from 'vitest';
import { processingProgressText } from './progress-text';

const translate = (key: string) => key.replace(/.*\./, '');

// Full work shows 99 until it ends, and a total of 1 gives no share at all.
test.each([
  [{ stageLabelKey: 'a.upload', done: 42, total: 100, pct: 42 }, false, 'upload · 42%', 42],
  [{ stageLabelKey: 'a.upload', done: 5, total: 5, pct: 100 }, false, 'upload · 99%', 99],
  [{ stageLabelKey: '', done: 1, total: 1, pct: 100 }, false, 'Working', null],
  [{ stageLabelKey: 'a.upload', done: 2, total: 5, pct: 40 }, true, 'upload · 2 / 5 ready', 40],
  [{ stageLabelKey: 'transcribe.stageReconnecting', done: 2, total: 5, pct: 40 }, false, 'stageReconnecting', 40],
])('%j, a batch: %j', (progress, isBatch, text, pct) => {
  expect(processingProgressText(progress, { isBatch, usual: 'Working' }, translate)).toEqual({ text, pct });
});
