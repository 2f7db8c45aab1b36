/*
 * Checks the stored record of an automatic microphone change, then the switch that is running,
 * which the module holds in one variable that a later switch takes over.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  automaticInputFallbackFor,
  clearAutomaticInputFallback,
  markInputSwitchFellBack,
  runInputSwitch,
  saveAutomaticInputFallback,
} from './automatic-input';

beforeEach(() => localStorage.clear());

test('the replaced microphone is remembered for the one in use', () => {
  const fallback = { use: 'headset', insteadOf: 'desk', wasDefault: true, recovered: false };
  saveAutomaticInputFallback(fallback);
  expect(automaticInputFallbackFor('headset')).toEqual(fallback);
  expect(automaticInputFallbackFor('desk')).toBeNull();

  clearAutomaticInputFallback();
  expect(automaticInputFallbackFor('headset')).toBeNull();
  // Cut-off JSON makes the parser throw, which has to read as no record.
  localStorage.setItem('qv.audio.automaticInput', '{"use":');
  expect(automaticInputFallbackFor('headset')).toBeNull();
});

test('only the running switch can fall back', async () => {
  let finishFirst = (): void => {};
  const first = runInputSwitch('desk', () => new Promise<void>((resolve) => (finishFirst = resolve)));
  // Starts while the first is still pending, so "desk" no longer matches the running switch.
  const second = runInputSwitch('headset', async () => {
    expect(markInputSwitchFellBack('desk')).toBe(false);
    expect(markInputSwitchFellBack('headset')).toBe(true);
  });
  expect(await second).toBe(false);
  finishFirst();
  expect(await first).toBe(true);
  // Both switches have ended, so nothing is left to mark.
  expect(markInputSwitchFellBack('headset')).toBe(false);
});
