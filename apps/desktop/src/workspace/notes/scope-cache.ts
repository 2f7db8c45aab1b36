/** The lists that were shown last, so that a folder's notes stand there at once when somebody comes back to it. */
import { useSettingsStore } from '@/foundation/settings/settings-store';
import type { DocumentRow } from './rows/document-row';

type Rows = readonly DocumentRow[];

const MOST_SCOPES = 30;

/** The last one written stands last. */
const scopes = new Map<string, Rows>();

/** Names a folder's list, or that of the home screen. Other vaults make other lists. */
export function documentsListScopeKey(folderId?: string | null): string {
  const { vaultPath, vaultSources } = useSettingsStore.getState();
  return JSON.stringify({
    folderId: folderId || null,
    vaultPath: vaultPath || null,
    vaultSources: vaultSources.map(({ vaultId, path, mounted }) => ({ vaultId, path, mounted })),
  });
}

/** Undefined for the home screen. */
export function folderOfScope(scopeKey: string): string | undefined {
  const { folderId } = JSON.parse(scopeKey) as { folderId: string | null };
  return folderId ?? undefined;
}

export function cachedScope(scopeKey: string): Rows | undefined {
  return scopes.get(scopeKey);
}

export function cacheScope(scopeKey: string, rows: Rows): void {
  scopes.delete(scopeKey);
  scopes.set(scopeKey, rows);
  const [oldest] = scopes.keys();
  if (scopes.size > MOST_SCOPES && oldest !== undefined) scopes.delete(oldest);
}

export function dropFromScopes(id: string): void {
  for (const [key, rows] of scopes) {
    if (rows.some((row) => row.id === id))
      scopes.set(
        key,
        rows.filter((row) => row.id !== id),
      );
  }
}

export function forgetScopes(): void {
  scopes.clear();
}
