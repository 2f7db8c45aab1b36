/** How far a reading is, for the dock and for whoever shows it. */
import { clamp } from '@/domain/numbers';
import type { ReadAloudState } from './speech-state';

export interface ReadingProgress {
  /** In seconds. What has no sound yet counts with what it will probably take. */
  readonly elapsed: number;
  readonly duration: number;
  /** From 0 to 1. */
  readonly fraction: number;
}

export function readingProgress({ chunks, currentIdx, currentTime }: ReadAloudState): ReadingProgress {
  const sum = (from: number, to: number) => chunks.slice(from, to).reduce((all, { seconds }) => all + seconds, 0);
  const duration = sum(0, chunks.length);
  const elapsed = clamp(sum(0, currentIdx) + currentTime, 0, duration);
  return { elapsed, duration, fraction: duration > 0 ? elapsed / duration : 0 };
}

/** "3 / 5 · ~1m35s / ~5m" */
export function readAloudProgressLabel(reading: ReadAloudState): string {
  const { elapsed, duration } = readingProgress(reading);
  const total = formatApproxDuration(duration);
  const { length } = reading.chunks;
  if (length <= 1) return total && `~${total}`;
  const place = `${Math.min(reading.currentIdx + 1, length)} / ${length}`;
  if (!total) return place;
  return elapsed > 1 ? `${place} · ~${formatApproxDuration(elapsed)} / ~${total}` : `${place} · ~${total} total`;
}

export function formatApproxDuration(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds <= 0) return '';
  const whole = Math.round(seconds);
  if (whole < 60) return `${whole}s`;
  const rest = whole % 60;
  return `${Math.floor(whole / 60)}m${rest ? `${rest}s` : ''}`;
}
