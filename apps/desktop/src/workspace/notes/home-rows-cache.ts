/**
 * The list of the home screen as this device last showed it, for each account. It is what a person sees first after a start, and
 * all that they see of it without a network. Writing it is never urgent: it waits for a quiet moment.
 */
import { fieldsOf, isRecord } from '@/domain/unknown-value';
import { accountScopedKey, getAccountLocalOwner } from '@/foundation/account/account-local';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { withoutLeaving } from './local-changes';
import type { DocumentRow } from './rows/document-row';
import { folderOfScope } from './scope-cache';

type Rows = readonly DocumentRow[];

interface HomeRows {
  /** Of the account's record in storage. */
  readonly key: string;
  readonly scopeKey: string;
  readonly rows: Rows;
}

export const HOME_ROWS_MIN_INTERVAL_MS = 30_000;
const FIRST_WAIT_MS = 1_500;
const IDLE_TIMEOUT_MS = 5_000;
const MOST_CHARACTERS = 1_500_000;

let waiting: HomeRows | null = null;
let stored: HomeRows | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
let writtenAt = -Infinity;
/** Storage that refused once is left alone until the page is loaded again. */
let isRefused = false;

function ownKey(): string | null {
  return getAccountLocalOwner() === null ? null : accountScopedKey('quenvarlis-notes-home-rows-v1');
}

/** Undefined when none are stored for this very scope. */
export function readHomeRows(scopeKey: string): Rows | undefined {
  const key = ownKey();
  if (key === null) return undefined;
  try {
    const record = fieldsOf(JSON.parse(localStorage.getItem(key) ?? 'null'));
    const { rows } = record;
    if (record['scopeKey'] !== scopeKey || !Array.isArray(rows)) return undefined;
    const known = rows.filter((row): row is DocumentRow => isRecord(row) && typeof row['id'] === 'string');
    stored = { key, scopeKey, rows: known };
    return known;
  } catch (failure) {
    logErrorOnly('documents.homeRows', failure);
    return undefined;
  }
}

/** Rows of other scopes than the home screen are left out. */
export function scheduleHomeRows(scopeKey: string, rows: Rows): void {
  const key = ownKey();
  if (key === null || isRefused || folderOfScope(scopeKey) !== undefined) return;
  waiting = { key, scopeKey, rows };
  timer ??= setTimeout(
    () => {
      timer = undefined;
      if ('requestIdleCallback' in window) requestIdleCallback(write, { timeout: IDLE_TIMEOUT_MS });
      else write();
    },
    Math.max(FIRST_WAIT_MS, writtenAt + HOME_ROWS_MIN_INTERVAL_MS - Date.now()),
  );
}

/** Writes what waits, at once. */
export function flushHomeRows(): void {
  clearTimeout(timer);
  timer = undefined;
  write();
}

function write(): void {
  const next = waiting;
  waiting = null;
  if (!next || next.key !== ownKey() || isRefused) return;
  const rows = withoutLeaving(next.rows);
  if (isStored({ ...next, rows })) return;
  writtenAt = Date.now();
  const text = JSON.stringify({ scopeKey: next.scopeKey, rows });
  try {
    if (text.length > MOST_CHARACTERS) localStorage.removeItem(next.key);
    else localStorage.setItem(next.key, text);
    stored = { ...next, rows };
  } catch (failure) {
    isRefused = true;
    logErrorOnly('documents.homeRows', failure);
  }
}

function isStored({ key, scopeKey, rows }: HomeRows): boolean {
  return (
    stored?.key === key &&
    stored.scopeKey === scopeKey &&
    stored.rows.length === rows.length &&
    stored.rows.every((row, index) => row === rows[index])
  );
}

/** For a change of account. */
export function forgetHomeRows(): void {
  clearTimeout(timer);
  timer = undefined;
  waiting = null;
  stored = null;
  writtenAt = -Infinity;
}
