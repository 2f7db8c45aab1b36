/*
 * Checks that registering a closer first runs the one before it, that a closer that rejects fails
 * just that one registration, and that releasing an old closer leaves a newer one in place.
 */
import { expect, test } from 'vitest';
import { closeOpenDrawing, registerDrawingCloser } from './open-request';

test('a drawing that is open closes before the next one opens, and one that can’t close blocks only this time', async () => {
  expect(await closeOpenDrawing()).toBe(false);
  const closed: string[] = [];
  let isDiskFull = true;
  const release = await registerDrawingCloser(async () => {
    if (isDiskFull) throw new Error('disk full');
    closed.push('first');
    release();
  });
  await expect(registerDrawingCloser(async () => {})).rejects.toThrow('disk full');
  isDiskFull = false;
  // The failed attempt left the first closer registered, so it runs again here.
  const releaseSecond = await registerDrawingCloser(async () => void closed.push('second'));
  expect(closed).toEqual(['first']);
  // It is closed already, and the one that is open now stays.
  release();
  expect(await closeOpenDrawing()).toBe(true);
  expect(closed).toEqual(['first', 'second']);
  releaseSecond();
  expect(await closeOpenDrawing()).toBe(false);
});
