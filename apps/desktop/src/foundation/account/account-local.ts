/**
 * The values in local storage that belong to one account. Those of one account at a time, the plain owner, lie under
 * the plain keys; every other account has an envelope that holds all of its values. The plain owner is kept in storage
 * and is not always the current owner: after a start that one is none until the sign-in is known.
 */
import { fieldsOf, isRecord, parseRecord, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { backendTokenOwner } from '@/foundation/cloud/backend/backend-token';
import { tryStorage } from '@/foundation/storage/try-storage';
import { storedToken } from './stored-tokens';

export const MEETING_MIC_HOLD_KEY = 'qv-meeting-mic-hold';

export const ACCOUNT_LOCAL_KEYS: readonly string[] = [
  'quenvarlis-clipboard-history-v1',
  'quenvarlis-custom-prompts',
  'quenvarlis-crm-leads-v1',
  'quenvarlis-crm-state-v2',
  'quenvarlis-crm-archived-flows-v1',
  'quenvarlis-property-schema',
  'qv-custom-dictionary',
  'quenvarlis-document-versions-fallback-v1',
  'quenvarlis-notes-folder-fields-v1',
  'qv-meeting-recovery',
  'quenvarlis-vault-debate-v1',
  'quenvarlis-settings',
  MEETING_MIC_HOLD_KEY,
];

const PLAIN_OWNER_KEY = 'quenvarlis-account-local-data-owner-v1';
/** Holds all values of both accounts while a window swaps them. */
const MOVE_KEY = 'quenvarlis-account-local-data-move-v1';
const ENVELOPE_PREFIX = 'quenvarlis-account-local-data-v1:';
const UNOWNED_PREFIX = 'quenvarlis-account-local-data-unowned-v1';
const CORRUPT_PREFIX = 'quenvarlis-account-local-data-corrupt-v1:';

const SIGNED_OUT = 'signed-out';

type Owner = string | null;
type Values = ReadonlyMap<string, string | null>;

let currentOwner: Owner = null;
let isOwnerKnown = false;
let generation = 0;
const listeners = new Set<() => void>();

export function getAccountLocalOwner(): Owner {
  return currentOwner;
}

/** Grows with every change of account. Long work takes it at its start and gives up when it finds another one. */
export function getAccountLocalGeneration(): number {
  return generation;
}

export function isAccountLocalOwner(owner: Owner | undefined): boolean {
  return ownerName(owner) === ownerName(currentOwner);
}

/** The account whose values lie under the plain keys: until the sign-in is known, the one that was last here. */
export function getPlainOwner(): Owner {
  finishMove();
  return localStorage.getItem(PLAIN_OWNER_KEY) || null;
}

/**
 * The account whose values are in use. Until the sign-in is known, it is that of the stored session, or else the one
 * that was last here. They differ when storage was full at the last change of account.
 */
export function getOwnerInUse(): Owner {
  if (isOwnerKnown) return currentOwner;
  return backendTokenOwner(storedToken()) ?? tryStorage(getPlainOwner) ?? null;
}

/** True from the very first sign-in until somebody signs out: until then everything here is this account's. */
export function isFirstAccount(): boolean {
  const owner = getOwnerInUse();
  return owner !== null && owner === getPlainOwner() && !hasEnvelopes();
}

/** Calls the listener after each change of account; gives the function that ends this. */
export function subscribeAccountLocalOwner(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The key of a record that each account has for itself, beside the shared ones of this module. */
export function accountScopedKey(key: string, owner: Owner = currentOwner): string {
  return `${key}:${encodeURIComponent(ownerName(owner))}`;
}

/**
 * Gives a value that an older version kept for everybody to the account that was last here. Its key is one of `accountScopedKey`
 * from then on. To be called before anything reads it.
 */
export function givePlainValueToItsOwner(key: string): void {
  const [owner, value] = [getPlainOwner(), localStorage.getItem(key)];
  if (owner === null || value === null) return;
  const ownKey = accountScopedKey(key, owner);
  if (localStorage.getItem(ownKey) === null) localStorage.setItem(ownKey, value);
  localStorage.removeItem(key);
}

/** The item of local storage in which one of the shared keys has its value for this account. */
export function accountLocalItem(key: string, owner: Owner): string {
  return (owner || null) === getPlainOwner() ? key : envelopeKey(owner);
}

export function readAccountLocal(key: string, owner: Owner = currentOwner): string | null {
  if ((owner || null) === getPlainOwner()) return localStorage.getItem(key);
  return owner ? (readEnvelope(owner).get(key) ?? null) : null;
}

export function writeAccountLocal(key: string, value: string | null, owner: Owner = currentOwner): void {
  if ((owner || null) === getPlainOwner()) return writePlain(key, value);
  if (!owner) throw new Error('Account-local capture has no owner');
  writeEnvelope(owner, new Map([...readEnvelope(owner), [key, value]]));
}

/** The plain value, then that of each envelope; undefined stands for an envelope that can't be read. */
export function allAccountLocalCopies(key: string): (string | null | undefined)[] {
  const names = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
  const envelopes = names.filter((name) => name.startsWith(ENVELOPE_PREFIX) || name.startsWith(UNOWNED_PREFIX));
  return [
    localStorage.getItem(key),
    ...envelopes.map((name) => {
      const values = parseEnvelope(localStorage.getItem(name))?.values;
      return values && textOrNull(values[key]);
    }),
  ];
}

/**
 * Makes this account the current owner and swaps the values: those under the plain keys go into their owner's envelope,
 * the account's own come out of its envelope. For the account session alone, which does it in order with the rest.
 * When storage refuses, the values stay where they are and the error reaches the caller; the account is then served
 * from its envelope.
 */
export function setAccountLocalOwner(owner: Owner): void {
  const plain = getPlainOwner();
  isOwnerKnown = true;
  if (owner === currentOwner && owner === plain) return;
  try {
    if (owner !== plain) movePlainValues(plain, owner);
  } finally {
    currentOwner = owner;
    generation += 1;
    for (const listener of listeners) listener();
  }
}

function movePlainValues(from: Owner, to: Owner): void {
  if (from === null && !hasEnvelopes()) {
    // The very first sign-in: what the person made without an account becomes the account's.
    return writePlain(PLAIN_OWNER_KEY, to);
  }
  const leaving = new Map(ACCOUNT_LOCAL_KEYS.map((key) => [key, localStorage.getItem(key)]));
  const arriving = readEnvelope(to ?? SIGNED_OUT);
  const touched = [...ACCOUNT_LOCAL_KEYS, PLAIN_OWNER_KEY, envelopeKey(from), envelopeKey(to)];
  const before = touched.map((key) => [key, localStorage.getItem(key)] as const);
  // Storage that refuses whatever is written wouldn't take back what is removed from it: writing the same again finds that out.
  for (const [key, value] of before) if (value !== null) localStorage.setItem(key, value);
  // Storage may have no room for both places at once, so the old ones are emptied first.
  const replaceAll = (write: () => void) => {
    for (const key of touched) localStorage.removeItem(key);
    write();
  };
  const move = { from, to, leaving: Object.fromEntries(leaving), arriving: Object.fromEntries(arriving) };
  // Without room for it, windows that change the account at the same moment have to be lucky.
  tryStorage(() => localStorage.setItem(MOVE_KEY, JSON.stringify(move)));
  try {
    replaceAll(() => {
      writeEnvelope(from ?? SIGNED_OUT, leaving);
      for (const [key, value] of arriving) writePlain(key, value);
      writePlain(PLAIN_OWNER_KEY, to);
    });
  } catch (error) {
    replaceAll(() => before.forEach(([key, value]) => writePlain(key, value)));
    throw error;
  } finally {
    localStorage.removeItem(MOVE_KEY);
  }
}

/**
 * Ends what another window has begun, or one that crashed: the steps of a swap arrive here one by one, and who took a place that is
 * only empty for a moment for an account without values would store just that. Both windows write the same.
 */
function finishMove(): void {
  const move = parseRecord(localStorage.getItem(MOVE_KEY) ?? '');
  if (!move) return;
  const [from, to] = [textOrNull(move['from']), textOrNull(move['to'])];
  const valuesOf = (side: unknown): Values =>
    new Map(ACCOUNT_LOCAL_KEYS.map((key) => [key, textOrNull(fieldsOf(side)[key])]));
  tryStorage(() => {
    writeEnvelope(from ?? SIGNED_OUT, valuesOf(move['leaving']));
    for (const [key, value] of valuesOf(move['arriving'])) writePlain(key, value);
    localStorage.removeItem(envelopeKey(to));
    writePlain(PLAIN_OWNER_KEY, to);
    localStorage.removeItem(MOVE_KEY);
  });
}

function ownerName(owner: Owner | undefined): string {
  return owner?.trim() || SIGNED_OUT;
}

function writePlain(key: string, value: string | null): void {
  if (value === null) localStorage.removeItem(key);
  else localStorage.setItem(key, value);
}

// Envelopes

interface AccountLocalEnvelope {
  readonly version: unknown;
  readonly ownerId: unknown;
  readonly values: UnknownRecord;
}

function envelopeKey(owner: Owner): string {
  return ENVELOPE_PREFIX + encodeURIComponent(ownerName(owner));
}

function hasEnvelopes(): boolean {
  return Object.keys(localStorage).some((key) => key.startsWith(ENVELOPE_PREFIX));
}

function readEnvelope(owner: string): Values {
  const text = localStorage.getItem(envelopeKey(owner));
  const envelope = parseEnvelope(text);
  const valid = envelope?.version === 1 && envelope.ownerId === owner;
  if (text !== null && !valid) setAside(owner, text);
  return new Map(ACCOUNT_LOCAL_KEYS.map((key) => [key, valid ? textOrNull(envelope.values[key]) : null]));
}

function writeEnvelope(owner: string, values: Values): void {
  const envelope = { version: 1, ownerId: owner, values: Object.fromEntries(values) };
  localStorage.setItem(envelopeKey(owner), JSON.stringify(envelope));
}

function parseEnvelope(text: string | null): AccountLocalEnvelope | undefined {
  const { version, ownerId, values } = parseRecord(text ?? '') ?? {};
  return isRecord(values) ? { version, ownerId, values } : undefined;
}

/** Keeps the text of an envelope that can't be read, once, before the next write replaces it. */
function setAside(owner: string, text: string): void {
  const key = CORRUPT_PREFIX + encodeURIComponent(ownerName(owner));
  const kept = Object.keys(localStorage).filter((name) => name === key || name.startsWith(`${key}:`));
  if (kept.some((name) => localStorage.getItem(name) === text)) return;
  localStorage.setItem(kept.includes(key) ? `${key}:${Date.now()}` : key, text);
}
