/** What a person is told of a vault as a whole: that not all of it is listed, or that notes in it stay hidden. */
import { logErrorOnly } from '@/foundation/failures/report-error';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { currentUiLocale, translateNow } from '@/workspace/translate';
import type { VaultListing } from './vault-catalog';

const MOST_LISTED = 5_000;
const told = new Set<string>();

export function warnOfVault(message: string, detail?: string): void {
  useNotificationsStore.getState().push({ message, context: 'vault', ...(detail && { detail }) }, 'warning');
}

/** Warns once for each place of a vault that its list isn't complete. */
export function announceListLimit(vault: string, { entries, directoryPaths }: VaultListing): void {
  if (told.has(vault)) return;
  told.add(vault);
  warnOfVault(
    translateNow('vault.listLimit', {
      limit: new Intl.NumberFormat(currentUiLocale()).format(MOST_LISTED),
      documents: entries.length,
      folders: directoryPaths.length,
    }),
  );
}

/** Tells of a vault's hidden notes, and again only when a further one is hidden. */
export function announceHiddenVaultNotes(vaultId: string, folder: string, hidden: readonly string[]): void {
  if (hidden.length === 0) return;
  const key = `quenvarlis:hidden-notes-announced:${vaultId}`;
  const announced = readAnnounced(key);
  if (hidden.every((note) => announced.has(note))) return;
  try {
    localStorage.setItem(key, JSON.stringify(hidden));
  } catch (failure) {
    logErrorOnly('vault.hiddenNotes.remember', failure);
  }
  warnOfVault(translateNow('vaultHidden.found', { folder, total: String(hidden.length), plural: hidden.length }));
}

function readAnnounced(key: string): ReadonlySet<unknown> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return new Set(Array.isArray(stored) ? stored : []);
  } catch (failure) {
    logErrorOnly('vault.hiddenNotes.read', failure);
    return new Set();
  }
}
