/**
 * Counts how often things happen, by name and never with content, and reports the numbers a minute later. Only while the
 * person shares usage statistics; what isn't reported yet when the page closes is lost.
 */
import { appendErrorLog } from '@/foundation/failures/error-log';
import { describeError } from '@/foundation/failures/technical-text';
import { useSettingsStore } from '@/foundation/settings/settings-store';

const REPORT_AFTER_MS = 60_000;
const KEYS_AT_ONCE = 40;
const MOST_A_DAY = 1_000;
const MOST_REMEMBERED = 500;

const counts = new Map<string, number>();
/** When each throttled event was last counted. */
const lastCounted = new Map<string, number>();
let timer: ReturnType<typeof setTimeout> | undefined;
let today = { date: '', counted: 0 };

export function countUsageEvent(event: string, detail?: string): void {
  if (!isAllowed()) return;
  const date = new Date().toDateString();
  if (today.date !== date) today = { date, counted: 0 };
  if (today.counted >= MOST_A_DAY) return;
  today.counted += 1;
  add(detail ? `${event}:${detail}` : event, 1);
  timer ??= setTimeout(() => void report(), REPORT_AFTER_MS);
}

/** Counts what belongs to one key, such as a note, at most once in the window. */
export function countUsageEventThrottled(key: string, event: string, windowMs = 600_000): void {
  const entry = `${event}|${key}`;
  const now = Date.now();
  if (now - (lastCounted.get(entry) ?? -Infinity) < windowMs) return;
  lastCounted.set(entry, now);
  const [oldest] = lastCounted.keys();
  if (lastCounted.size > MOST_REMEMBERED && oldest !== undefined) lastCounted.delete(oldest);
  countUsageEvent(event);
}

function isAllowed(): boolean {
  return useSettingsStore.getState().shareUsageStats;
}

function add(key: string, count: number): void {
  counts.set(key, (counts.get(key) ?? 0) + count);
}

async function report(): Promise<void> {
  timer = undefined;
  const taken = [...counts];
  counts.clear();
  if (!isAllowed()) {
    lastCounted.clear();
    today = { date: '', counted: 0 };
    return;
  }
  while (taken.length > 0) {
    const batch = taken.splice(0, KEYS_AT_ONCE);
    try {
      // The page of a note opens without the client of the cloud.
      const { backendMutation } = await import('./backend/backend-client');
      await backendMutation('analytics:report', { counts: Object.fromEntries(batch) });
    } catch (failure) {
      appendErrorLog('usage-stats', describeError(failure));
      // Not the batch that failed: it may have arrived.
      for (const [key, count] of taken) add(key, count);
      return;
    }
  }
}
