/**
 * Counts how browser sign-ins end, for people who don't get in and so can't be asked. The counts name no account and no
 * device: their id lasts one day. Nobody is counted who chose on this device not to share usage statistics. Counting
 * never disturbs a sign-in.
 */
import { randomHexId } from '@/domain/random-id';
import { fieldsOf, parseRecord } from '@/domain/unknown-value';
import { APP_VERSION, desktopPlatformName } from '@/foundation/cloud/api/app-version';
import { signedOutMutation } from '@/foundation/cloud/backend/live-client';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { plainText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { SETTINGS_STORAGE_KEY } from '@/foundation/settings/persistence';
import { allAccountLocalCopies } from './account-local';

const RECORD_KEY = 'qv.signedOutCounts.v1';
const FLUSH_DELAY_MS = 3_000;

type Counts = Readonly<Record<string, number>>;

interface DayRecord {
  readonly day: string;
  /** Stands for this device, for one day. */
  readonly token: string;
  readonly pending: Counts;
  readonly counted: Counts;
}

let flushTimer: ReturnType<typeof setTimeout> | undefined;

export function countSignedOutEvent(event: string): void {
  guarded(() => {
    if (signedOutCountsOptedOut()) return;
    const record = readRecord();
    if (countOf(record.counted, event) >= (event.startsWith('failed_') ? 3 : 1)) return;
    writeRecord({ ...record, counted: addOne(record.counted, event), pending: addOne(record.pending, event) });
    flushTimer ??= setTimeout(flushSignedOutCounts, FLUSH_DELAY_MS);
  });
}

/** Reports the pending counts. They are dropped even if that fails: a count too few does less harm than one too many. */
export function flushSignedOutCounts(): void {
  clearTimeout(flushTimer);
  flushTimer = undefined;
  guarded(async () => {
    const record = readRecord();
    if (Object.keys(record.pending).length === 0) return;
    writeRecord({ ...record, pending: {} });
    if (signedOutCountsOptedOut()) return;
    await signedOutMutation('signedOutCounts:report', {
      os: desktopPlatformName(),
      appVersion: APP_VERSION,
      install: record.token,
      counts: record.pending,
    });
  });
}

/** Test editions never count. Of the people who share this device, one who refused is enough. */
function signedOutCountsOptedOut(): boolean {
  if (['hot', 'legacy-dev'].includes(getDesktopBridge()?.edition ?? '')) return true;
  return allAccountLocalCopies(SETTINGS_STORAGE_KEY).some((stored) => {
    if (stored === null) return false;
    const settings = parseRecord(stored ?? '');
    return !settings || settings['shareUsageStats'] === false;
  });
}

function readRecord(): DayRecord {
  const day = new Date().toLocaleDateString('sv-SE');
  const { day: storedDay, token, pending, counted } = parseRecord(localStorage.getItem(RECORD_KEY) ?? '') ?? {};
  if (storedDay !== day || typeof token !== 'string' || !/^[0-9a-f]{32}$/.test(token)) {
    return { day, token: randomHexId(), pending: {}, counted: {} };
  }
  return { day, token, pending: readCounts(pending), counted: readCounts(counted) };
}

function readCounts(value: unknown): Counts {
  const counts = Object.entries(fieldsOf(value)).filter(([, count]) => typeof count === 'number');
  return Object.fromEntries(counts) as Counts;
}

function writeRecord(record: DayRecord): void {
  localStorage.setItem(RECORD_KEY, JSON.stringify(record));
}

function countOf(counts: Counts, event: string): number {
  return counts[event] ?? 0;
}

function addOne(counts: Counts, event: string): Counts {
  return { ...counts, [event]: countOf(counts, event) + 1 };
}

function guarded(step: () => unknown): void {
  const call = async () => step();
  call().catch((error: unknown) => appendErrorLog('usage-stats', `signed-out counts: ${plainText(error)}`));
}
