/**
 * What the app told the person: the inbox, which wants attention, and the quiet log of what it did. The items are
 * stored in plain text, so tokens and signed addresses are hidden before anything enters.
 */
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { parseRecord } from '@/domain/unknown-value';
import { subscribeAccountLocalOwner } from '@/foundation/account/account-local';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { writeBehindStorage } from '@/foundation/storage/write-behind';
import { appendErrorLog } from './error-log';
import {
  MAX_SHOWN,
  type NotificationItem,
  type NotificationTone,
  isActivityNotification,
  isProcessNotification,
  isRepeat,
  migrateNotificationsState,
  newestOfEach,
  storableItems,
  storedItems,
  withChangesElsewhere,
} from './notification-items';
import { notificationRecord } from './notification-record';
import { logText, redactSecrets } from './technical-text';

export interface NotificationInput {
  readonly message: string;
  readonly detail?: string;
  readonly source?: string;
  readonly context?: string;
  readonly actionId?: string;
  readonly mustSee?: boolean;
}

interface NotificationsState {
  readonly items: readonly NotificationItem[];
  /** Gives the item's id. A repeat of an unread item renews that one. */
  readonly push: (input: NotificationInput | string, tone: NotificationTone) => string;
  /** A quiet record, unless `notify` asks for attention; then it is also stored at once. */
  readonly pushLog: (
    input: NotificationInput | string,
    tone?: NotificationTone,
    options?: { readonly notify?: boolean },
  ) => void;
  /** People see the message and at most a code; the rest of the detail and the error go to the host's log. */
  readonly pushError: (input: NotificationInput | string, error?: unknown) => string;
  /** An action that an item already has is kept. */
  readonly attachAction: (id: string, actionId: string) => void;
  readonly markMustSee: (id: string) => void;
  readonly dismiss: (id: string) => void;
  readonly markContextRead: (context: string) => void;
  readonly markIdsRead: (ids: readonly string[]) => void;
  readonly markAllRead: () => void;
  readonly clear: () => void;
  readonly clearInbox: () => void;
}

const storage = writeBehindStorage<Pick<NotificationsState, 'items'>>();

export const useNotificationsStore = create<NotificationsState>()(
  persist(
    (set, get) => {
      const change = (fits: (item: NotificationItem) => boolean, changes: Partial<NotificationItem>) => {
        if (!get().items.some(fits)) return;
        set(({ items }) => ({ items: items.map((item) => (fits(item) ? { ...item, ...changes } : item)) }));
      };
      const putInFront = (item: NotificationItem) =>
        set(({ items }) => ({ items: newestOfEach([item, ...items.filter(({ id }) => id !== item.id)], MAX_SHOWN) }));

      return {
        items: [],
        push(input, tone) {
          const item = makeItem(input, tone);
          const earlier = get().items.find((candidate) => isRepeat(candidate, item));
          const shown = earlier ? renewed(earlier, item, typeof input === 'object' && !!input.source) : item;
          putInFront(shown);
          return shown.id;
        },
        pushLog(input, tone = 'info', { notify = false } = {}) {
          const channel = notify && tone !== 'success' ? 'notification' : 'activity';
          const item: NotificationItem = { ...makeItem(input, tone), read: !notify, channel };
          putInFront(item);
          if (notify && !isActivityNotification(item) && !isProcessNotification(item)) storage.flush();
        },
        pushError(input, error) {
          const { detail, ...rest } = asInput(input);
          const code = detail && /^\[[A-Z_]+\]$/.test(detail) ? detail : undefined;
          const technical = [code ? undefined : detail, error ? logText(error) : undefined].filter(Boolean).join('\n');
          if (technical) appendErrorLog(rest.context ?? 'notification', rest.message, technical);
          return get().push({ ...rest, detail: code }, 'error');
        },
        attachAction: (id, actionId) => change((item) => item.id === id && !item.actionId, { actionId }),
        markMustSee: (id) => change((item) => item.id === id && !item.mustSee, { mustSee: true }),
        dismiss: (id) => set(({ items }) => ({ items: items.filter((item) => item.id !== id) })),
        markContextRead: (context) => change((item) => item.context === context && !item.read, { read: true }),
        markIdsRead: (ids) => change((item) => ids.includes(item.id) && !item.read, { read: true }),
        markAllRead: () => change((item) => !item.read, { read: true }),
        clear: () => set({ items: [] }),
        clearInbox: () => set(({ items }) => ({ items: items.filter(isActivityNotification) })),
      };
    },
    {
      name: notificationRecord(),
      version: 7,
      storage,
      partialize: ({ items }) => ({ items: storableItems(items) }),
      migrate: migrateNotificationsState,
      merge: (stored, current) => ({ ...current, items: storedItems(stored) }),
    },
  ),
);

// The account session reports its failures here, so this can't be one of its steps.
subscribeAccountLocalOwner(() => {
  const { persist } = useNotificationsStore;
  storage.flush();
  const name = notificationRecord();
  if (name === persist.getOptions().name) return;
  persist.setOptions({ name });
  void persist.rehydrate();
});

// Each window writes the whole record, and would write over what others told.
if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (key !== useNotificationsStore.persist.getOptions().name || newValue === null) return;
    const [before, after] = [itemsIn(oldValue), itemsIn(newValue)];
    useNotificationsStore.setState(({ items }) => ({ items: withChangesElsewhere(items, before, after) }));
  });
}

function itemsIn(record: string | null): readonly NotificationItem[] {
  return storedItems(parseRecord(record ?? '')?.['state']);
}

let itemsMade = 0;

function makeItem(input: NotificationInput | string, tone: NotificationTone): NotificationItem {
  const { message, detail, source = 'renderer', context, actionId, mustSee } = asInput(input);
  const timestamp = Date.now();
  return {
    id: `n-${timestamp}-${++itemsMade}`,
    tone,
    message: redactSecrets(message),
    ...(detail !== undefined && { detail: redactSecrets(detail) }),
    source,
    ...(context !== undefined && { context }),
    ...(actionId !== undefined && { actionId }),
    ...(mustSee && { mustSee }),
    timestamp,
    read: tone === 'info' || tone === 'debug',
    channel: 'notification',
  };
}

function asInput(input: NotificationInput | string): NotificationInput {
  return typeof input === 'string' ? { message: input } : input;
}

function renewed(earlier: NotificationItem, item: NotificationItem, sourceGiven: boolean): NotificationItem {
  return {
    ...earlier,
    timestamp: item.timestamp,
    detail: item.detail ?? earlier.detail,
    source: sourceGiven ? item.source : earlier.source,
    ...(item.mustSee && { mustSee: true }),
  };
}

interface NotificationAction {
  readonly labelKey: TextKey;
  run(): void | Promise<void>;
}

type ActionResolver = (actionId: string) => NotificationAction | undefined;

const resolvers = new Set<ActionResolver>();

/** For the features that make action ids: how to run them. Gives the function that takes the resolver out again. */
export function registerNotificationActions(resolver: ActionResolver): () => void {
  resolvers.add(resolver);
  return () => resolvers.delete(resolver);
}

/** The text and the action of a notification's button, from the first feature that knows the id. */
export function notificationAction(actionId: string): NotificationAction | undefined {
  for (const resolver of resolvers) {
    const action = resolver(actionId);
    if (action) return action;
  }
  return undefined;
}
