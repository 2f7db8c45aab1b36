/** The first line of each listed vault note. The host reads it from the file, so it is kept until the file changes. */
import { isVaultId } from '@host-shared/vault-ids';
import { fieldsOf } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import type { DocumentRow } from '../notes/rows/document-row';
import { activeVaultId, vaultSourceOf } from './mounted-sources';
import { callVault, hasVaultCall, vaultPlaceOf } from './vault-host';
import { isVaultReadOnly } from './vault-store';

export const VAULT_PREVIEW_CACHE_LIMIT = 2_000;

interface Preview {
  /**
   * The row's `updated_at` in milliseconds when the preview was stored; another value in the row
   * makes the entry stale.
   */
  readonly stamp: number;
  readonly preview: string;
}

/** The one written last stands last. */
const previews = new Map<string, Preview>();
/**
 * Requests under way, by `requestKey`. Overlapping fills wait for the same promise instead of
 * asking the host twice.
 */
const running = new Map<string, Promise<void>>();

export function vaultPreviewCacheSize(): number {
  return previews.size;
}

export function forgetVaultPreview(id: string): void {
  previews.delete(id);
}

/** The very same list when no preview is known that it lacks. */
export function applyKnownVaultPreviews(rows: readonly DocumentRow[]): readonly DocumentRow[] {
  const shown = rows.map((row) => {
    // An empty preview is falsy, so its row stays the same object, as does a row that has more
    // than metadata.
    const preview = row.content_state === 'metadata' && isVaultId(row.id) ? knownPreview(row)?.preview : '';
    return preview ? { ...row, content: preview, content_state: 'preview' as const } : row;
  });
  return shown.some((row, index) => row !== rows[index]) ? shown : rows;
}

/** Asks the host for those that are missing. */
export async function fillVaultPreviews(rows: readonly DocumentRow[]): Promise<readonly DocumentRow[]> {
  if (!hasVaultCall('previews')) return rows;
  // `missing` includes rows that another call is already fetching. Those drop out of `asked`, but
  // are still awaited below.
  const missing = rows.filter((row) => isVaultId(row.id) && !knownPreview(row));
  const asked = missing.filter((row) => !running.has(requestKey(row)));
  for (const vaultId of new Set(asked.map(({ id }) => vaultPlaceOf(id).vaultId))) {
    if (!isAvailable(vaultId)) continue;
    const group = asked.filter(({ id }) => vaultPlaceOf(id).vaultId === vaultId);
    // `finally` runs its callback asynchronously, so the keys are set in the loop below before
    // they can be deleted.
    const request = askFor(vaultId, group).finally(() => group.forEach((row) => running.delete(requestKey(row))));
    for (const row of group) running.set(requestKey(row), request);
  }
  await Promise.all(missing.map(async (row) => running.get(requestKey(row))));
  return applyKnownVaultPreviews(rows);
}

async function askFor(vaultId: string | undefined, rows: readonly DocumentRow[]): Promise<void> {
  const paths = rows.map(({ id }) => vaultPlaceOf(id).relPath);
  try {
    const answer = new Map(Object.entries(fieldsOf(await callVault('previews', paths, vaultId))));
    for (const row of rows) {
      const preview = answer.get(vaultPlaceOf(row.id).relPath);
      // A blank line is stored as an empty text, so the note counts as known and isn't asked for
      // again. Without a string in the answer, the next fill asks anew.
      if (typeof preview === 'string') remember(row, preview.trim() === '' ? '' : preview);
    }
  } catch (failure) {
    // A failure is not reported once the vault has been unmounted or become read-only in the
    // meantime.
    if (isAvailable(vaultId)) reportError('vault.previews', failure);
  }
}

function remember(row: DocumentRow, preview: string): void {
  // A Map keeps the place of a key that is set again; deleting it first moves the entry to the
  // end.
  previews.delete(row.id);
  previews.set(row.id, { stamp: stampOf(row), preview });
  const [oldest] = previews.keys();
  // Each write adds at most one entry, so dropping one is enough: the 2,001st pushes out the one
  // written longest ago. Reading doesn't renew an entry.
  if (previews.size > VAULT_PREVIEW_CACHE_LIMIT && oldest !== undefined) previews.delete(oldest);
}

function knownPreview(row: DocumentRow): Preview | undefined {
  const known = previews.get(row.id);
  return known?.stamp === stampOf(row) ? known : undefined;
}

function stampOf({ updated_at: updatedAt }: DocumentRow): number {
  // A date that can't be parsed gives NaN, which would never equal itself; 0 lets such a preview
  // be found again.
  return Date.parse(updatedAt) || 0;
}

function requestKey(row: DocumentRow): string {
  // With the stamp in the key, a note that changes during a request gets a request of its own.
  return `${row.id}\0${stampOf(row)}`;
}

/**
 * Without an id, the active vault is meant; null becomes undefined for the calls below.
 */
function isAvailable(vaultId = activeVaultId() ?? undefined): boolean {
  return vaultSourceOf(vaultId)?.mounted === true && !isVaultReadOnly(vaultId);
}
