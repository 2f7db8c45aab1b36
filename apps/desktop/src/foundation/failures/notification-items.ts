/**
 * The items of the inbox and of the activity log, and the rules for which list one belongs to, how many are kept and
 * what may be stored. Both lists are one array, newest first.
 */
import { fieldsOf } from '@/domain/unknown-value';

export type NotificationTone = 'success' | 'info' | 'debug' | 'warning' | 'error';

export interface NotificationItem {
  readonly id: string;
  readonly tone: NotificationTone;
  readonly message: string;
  /** Of an error only its code, "[NETWORK]": the rest goes to the host's log. */
  readonly detail?: string;
  readonly source: string;
  readonly context?: string;
  /** Names an action that the notification offers (`notificationAction`). */
  readonly actionId?: string;
  readonly mustSee?: true;
  /** When it was made, or last repeated. */
  readonly timestamp: number;
  readonly read: boolean;
  readonly channel?: 'notification' | 'activity';
}

export const MAX_SHOWN = 1000;
const MAX_STORED = 300;

const ACTIVITY_CONTEXTS = new Set([
  'batch',
  'transcription.url',
  'dictation',
  'hotkeys',
  'overlay-ipc',
  'overlay-renderer',
  'overlay',
]);

/** These say what goes on in this very page, and mean nothing after a reload. */
const SESSION_ONLY_CONTEXTS = new Set(['meeting.paused', 'audio.meeting.noVoice']);

export function isActivityNotification({ actionId, context = '', tone, channel }: NotificationItem): boolean {
  if (actionId) return false;
  if (context.startsWith('process.')) return true;
  if (ACTIVITY_CONTEXTS.has(context) && tone !== 'warning' && tone !== 'error') return true;
  return channel === 'activity';
}

export function isProcessNotification({ context = '' }: Pick<NotificationItem, 'context'>): boolean {
  return context.startsWith('process.') || context.startsWith('processes.');
}

/** True when `item` says the same as an earlier one that nobody has read. */
export function isRepeat(earlier: NotificationItem, item: NotificationItem): boolean {
  return (
    !earlier.read &&
    earlier.tone === item.tone &&
    earlier.message === item.message &&
    earlier.context === item.context &&
    earlier.actionId === item.actionId &&
    !isActivityNotification(earlier)
  );
}

/** Keeps the newest of each list, so a busy activity log never drives out what wants attention. */
export function newestOfEach(items: readonly NotificationItem[], limit: number): NotificationItem[] {
  const kept = { activity: 0, inbox: 0 };
  return items.filter((item) => ++kept[isActivityNotification(item) ? 'activity' : 'inbox'] <= limit);
}

export function storableItems(items: readonly NotificationItem[]): NotificationItem[] {
  const lasting = items.filter(
    (item) => !isProcessNotification(item) && !SESSION_ONLY_CONTEXTS.has(item.context ?? ''),
  );
  return newestOfEach(lasting, MAX_STORED);
}

/** Reads what an earlier version stored. Old records held technical text, which is not for people. */
export function migrateNotificationsState(stored: unknown, version: number): { items: NotificationItem[] } {
  const items = storedItems(stored).filter((item) => !isProcessNotification(item));
  const lasting = version < 3 ? items.filter(({ tone }) => tone !== 'info' && tone !== 'debug') : items;
  return { items: version < 5 ? lasting.map(withCodeOnly) : lasting };
}

export function storedItems(stored: unknown): NotificationItem[] {
  const { items } = fieldsOf(stored);
  return Array.isArray(items) ? items.filter(isItem) : [];
}

/** Takes over what another window changed in the shared record; this window's other notifications stay. */
export function withChangesElsewhere(
  items: readonly NotificationItem[],
  before: readonly NotificationItem[],
  after: readonly NotificationItem[],
): NotificationItem[] {
  const textOf = (item: NotificationItem) => JSON.stringify(item);
  const [known, left] = [new Set(before.map(textOf)), new Set(after.map(textOf))];
  const kept = items.filter((item) => !known.has(textOf(item)) || left.has(textOf(item)));
  const ids = new Set(kept.map(({ id }) => id));
  const added = after.filter((item) => !known.has(textOf(item)) && !ids.has(item.id));
  // Both windows may have told the same before they heard of each other.
  const isToldAgain = (item: NotificationItem, others: readonly NotificationItem[], since: number) =>
    others.some((other) => !other.read && other.timestamp >= since && isRepeat(item, other));
  const all = [
    ...kept.filter((item) => !isToldAgain(item, added, item.timestamp + 1)),
    ...added.filter((item) => !isToldAgain(item, kept, item.timestamp)),
  ];
  return newestOfEach(
    all.toSorted((a, b) => b.timestamp - a.timestamp),
    MAX_SHOWN,
  );
}

function isItem(value: unknown): value is NotificationItem {
  const { id, tone, message, timestamp, context } = fieldsOf(value);
  return (
    typeof id === 'string' &&
    typeof tone === 'string' &&
    typeof message === 'string' &&
    typeof timestamp === 'number' &&
    (context === undefined || typeof context === 'string')
  );
}

function withCodeOnly(item: NotificationItem): NotificationItem {
  if (item.tone !== 'error' && item.tone !== 'warning') return item;
  const { detail, ...rest } = item;
  const code = /^\[[A-Z_]+\](?=\s|$)/.exec(detail?.trim() ?? '')?.[0];
  return code ? { ...rest, detail: code } : rest;
}
