/**
 * What this device keeps in local storage for each account. A record is read anew whenever its text has changed, so nobody holds what
 * another account had, or what stood there before another window wrote. What storage refuses, this window keeps until it closes.
 */
import { tryStorage } from '@/foundation/storage/try-storage';
import {
  ACCOUNT_LOCAL_KEYS,
  accountLocalItem,
  accountScopedKey,
  getOwnerInUse,
  givePlainValueToItsOwner,
  readAccountLocal,
  subscribeAccountLocalOwner,
  writeAccountLocal,
} from './account-local';

type Owner = string | null;

export interface AccountRecord<Value> {
  /** The value of the account that is here now, unless another one is named. The same object until it changes. */
  readonly get: (owner?: Owner) => Value;
  /** Puts a value in use; null takes the record away. False when storage refuses it: then this window alone has it. */
  readonly set: (value: Value, owner?: Owner) => boolean;
  /** As `set`, but throws when storage refuses, and then changes nothing. */
  readonly store: (value: Value, owner?: Owner) => void;
  /** Hears of each change of the value that is in use; gives the function that ends it. */
  readonly subscribe: (listener: (change: RecordChange) => void) => () => void;
}

/** What made a record change: this window, another one, or another account that is here now. */
export type RecordChange = 'here' | 'elsewhere' | 'account';

interface RecordPlace {
  /** One of the shared keys, or a key of its own, to which the account is added. */
  readonly key: string;
  /** For what stands beside a record: comes behind the account in the key. */
  readonly part?: string;
  /** An older version had one value for everybody. It goes to the account that was last here. */
  readonly wasShared?: boolean;
  /** Hears why stored JSON couldn't be loaded, or why storage refused a value that `set` put in use. */
  readonly onFailure?: (step: 'load' | 'save', failure: unknown) => void;
}

interface JsonRecord<Value> extends RecordPlace {
  /** Gives the value, and its default for anything else: undefined for nothing, and the bare text for what isn't JSON. */
  readonly read: (stored: unknown) => Value;
}

interface TextRecord<Value> extends RecordPlace {
  readonly read: (stored: string | null) => Value;
}

export function accountRecord<Value>({ read, ...place }: JsonRecord<Value>): AccountRecord<Value> {
  const parsed = (text: string): unknown => {
    try {
      return JSON.parse(text);
    } catch (failure) {
      place.onFailure?.('load', failure);
      return text;
    }
  };
  const textOf = (value: Value) => (value == null ? null : JSON.stringify(value));
  return recordOfTexts(place, (text) => read(text === null ? undefined : parsed(text)), textOf);
}

/** A record that is stored as the plain text that it is. */
export function accountText<Value extends string | null>({ read, ...place }: TextRecord<Value>): AccountRecord<Value> {
  return recordOfTexts(place, read, (value) => value);
}

/** The text of a value that `read` gave as it was stored, to keep it aside when it turns out to be damaged. */
export function storedTextOf(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value);
}

function recordOfTexts<Value>(
  { key, part, wasShared, onFailure }: RecordPlace,
  valueOf: (text: string | null) => Value,
  textOf: (value: Value) => string | null,
): AccountRecord<Value> {
  if (wasShared) tryStorage(() => givePlainValueToItsOwner(key));
  const item = part === undefined && ACCOUNT_LOCAL_KEYS.includes(key) ? sharedItem(key) : ownItem(key, part);

  /** By account: what storage refused, and what it holds instead. Once that changes, another window has written since. */
  const refused = new Map<Owner, { readonly text: string | null; readonly instead: string | null }>();
  const stored = (owner: Owner) => tryStorage(() => item.read(owner)) ?? null;
  const currentText = (owner: Owner) => {
    const text = stored(owner);
    const refusal = refused.get(owner);
    return refusal?.instead === text ? refusal.text : text;
  };
  let last: { readonly text: string | null; readonly value: Value } | undefined;

  const listeners = new Set<(change: RecordChange) => void>();
  const tell = (change: RecordChange) => listeners.forEach((listener) => listener(change));
  subscribeAccountLocalOwner(() => tell('account'));
  if (typeof window !== 'undefined') {
    window.addEventListener('storage', ({ key: name }) => {
      if (name === null || name === item.nameFor(getOwnerInUse())) tell('elsewhere');
    });
  }

  const store = (value: Value, owner: Owner) => {
    item.write(owner, textOf(value));
    refused.delete(owner);
  };
  const storeOrHold = (value: Value, owner: Owner): boolean => {
    try {
      store(value, owner);
      return true;
    } catch (failure) {
      refused.set(owner, { text: textOf(value), instead: stored(owner) });
      onFailure?.('save', failure);
      return false;
    }
  };

  return {
    get(owner = getOwnerInUse()) {
      const text = currentText(owner);
      if (!last || last.text !== text) last = { text, value: valueOf(text) };
      return last.value;
    },
    set(value, owner = getOwnerInUse()) {
      const isStored = storeOrHold(value, owner);
      tell('here');
      return isStored;
    },
    store(value, owner = getOwnerInUse()) {
      store(value, owner);
      tell('here');
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** Where each account has the record in local storage. */
interface StoredItem {
  readonly nameFor: (owner: Owner) => string;
  readonly read: (owner: Owner) => string | null;
  readonly write: (owner: Owner, text: string | null) => void;
}

function sharedItem(key: string): StoredItem {
  return {
    nameFor: (owner) => accountLocalItem(key, owner),
    read: (owner) => readAccountLocal(key, owner),
    write: (owner, text) => writeAccountLocal(key, text, owner),
  };
}

function ownItem(key: string, part: string | undefined): StoredItem {
  const nameFor = (owner: Owner) => accountScopedKey(key, owner) + (part === undefined ? '' : `:${part}`);
  return {
    nameFor,
    read: (owner) => localStorage.getItem(nameFor(owner)),
    write(owner, text) {
      if (text === null) localStorage.removeItem(nameFor(owner));
      else localStorage.setItem(nameFor(owner), text);
    },
  };
}
