import { expect, onTestFinished, test, vi } from 'vitest';
import { followLinkStages } from './link-stages';
import { transcriptionStallWatchdog } from './stall-watchdog';

test('while the host works, a link moves on at 3, 20, 40 and 55 s', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const shown: unknown[] = [];
  const end = followLinkStages((stage) => shown.push([Date.now() / 1_000, stage]));
  vi.advanceTimersByTime(70_000);
  end();
  vi.advanceTimersByTime(70_000);
  expect(shown).toEqual([
    [0, 'openingLink'],
    [3, 'downloading'],
    [20, 'extracting'],
    [40, 'sending'],
    [55, 'processing'],
  ]);
});

test('silence counts from the last sign of life, and a computer that was asleep gets another chance', () => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const onStall = vi.fn();
  const watchdog = transcriptionStallWatchdog(onStall);
  vi.advanceTimersByTime(3_600_000);
  watchdog.touch('uploading');
  vi.advanceTimersByTime(495_000);
  watchdog.touch('server');
  vi.advanceTimersByTime(1_005_000);
  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  vi.advanceTimersByTime(1_020_000);
  expect(onStall).not.toHaveBeenCalled();
  vi.advanceTimersByTime(15_000);
  expect(onStall).toHaveBeenCalledOnce();
});
