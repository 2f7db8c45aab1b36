/**
 * Where the quick styles of each account are kept: on this device, with a copy in the cloud for its others. A change made
 * here wins over the copy until it has been sent. Until somebody changes them there are the starters.
 */
import { fieldsOf } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { backendFunctions } from '@/foundation/cloud/backend/backend-functions';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { type FormatPreset, normalizeFormatPresets, starterFormatPresets } from './preset';

export const FORMAT_PRESETS_STORAGE_PREFIX = 'quenvarlis-format-presets-v1';

type Listener = (accountId: string | null) => void;

const listeners = new Set<Listener>();

/** Hears whose quick styles changed; gives the function that ends this. */
export function subscribeFormatPresets(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function loadFormatPresets(accountId: string | null): FormatPreset[] {
  const stored = tryStorage<unknown>(() => JSON.parse(localStorage.getItem(keyOf(accountId)) ?? 'null'));
  return Array.isArray(stored) ? normalizeFormatPresets(stored) : starterFormatPresets();
}

/** Gives what was stored. Throws when storage refuses it, and reports that, too. */
export function saveFormatPresets(accountId: string | null, presets: readonly FormatPreset[]): FormatPreset[] {
  const stored = normalizeFormatPresets(presets);
  try {
    write(accountId, stored);
    if (accountId) localStorage.setItem(unsentKeyOf(accountId), '1');
  } catch (failure) {
    reportError('quick-styles.save', failure);
    throw failure;
  }
  if (accountId) void syncFormatPresets(accountId);
  return stored;
}

/** How often each account's quick styles were written here: tells whether one changed while the cloud answered. */
const writes = new Map<string | null, number>();

function write(accountId: string | null, presets: readonly FormatPreset[]): void {
  localStorage.setItem(keyOf(accountId), JSON.stringify(presets));
  writes.set(accountId, (writes.get(accountId) ?? 0) + 1);
  for (const listener of listeners) listener(accountId);
}

function keyOf(accountId: string | null): string {
  return `${FORMAT_PRESETS_STORAGE_PREFIX}:${encodeURIComponent(accountId || 'guest')}`;
}

// The copy in the cloud

const running = new Map<string, Promise<void>>();

/** Sends the change that waits, after one that is on its way. What fails stays for the next time. */
export async function syncFormatPresets(accountId: string): Promise<void> {
  const sync = (running.get(accountId) ?? Promise.resolve()).then(() => sendUnsent(accountId));
  running.set(accountId, sync);
  await sync;
  if (running.get(accountId) === sync) running.delete(accountId);
}

/** Takes over what another device changed. Gives the styles that hold now, or null when the cloud had nothing to say. */
export async function rehydrateFormatPresets(): Promise<FormatPreset[] | null> {
  const accountId = getAccountLocalOwner();
  const backend = backendFunctions();
  if (!accountId || !backend) return null;
  if (isUnsent(accountId)) {
    await syncFormatPresets(accountId);
    return loadFormatPresets(accountId);
  }
  const before = writes.get(accountId);
  try {
    const { formatPresets } = fieldsOf(await backend.query('userPreferences:get', {}));
    const isOvertaken = accountId !== getAccountLocalOwner() || before !== writes.get(accountId) || isUnsent(accountId);
    if (isOvertaken || !Array.isArray(formatPresets)) return null;
    const presets = normalizeFormatPresets(formatPresets);
    write(accountId, presets);
    return presets;
  } catch (failure) {
    reportError('quick-styles.load', failure);
    return null;
  }
}

async function sendUnsent(accountId: string): Promise<void> {
  const backend = backendFunctions();
  if (!backend || accountId !== getAccountLocalOwner() || !isUnsent(accountId)) return;
  const before = writes.get(accountId);
  try {
    await backend.mutation('userPreferences:setFormatPresets', { formatPresets: loadFormatPresets(accountId) });
    if (before === writes.get(accountId)) localStorage.removeItem(unsentKeyOf(accountId));
  } catch (failure) {
    reportError('quick-styles.sync', failure);
  }
}

function isUnsent(accountId: string): boolean {
  return tryStorage(() => localStorage.getItem(unsentKeyOf(accountId))) === '1';
}

function unsentKeyOf(accountId: string): string {
  return `${keyOf(accountId)}:pending`;
}
