/**
 * Lists the notes of a folder, or of the home screen: what this device still knows of them at once, then the cloud's rows as they
 * come, and behind them the notes of vaults. Only the newest listing shows anything.
 */
import { isNativeRootId, isVaultId } from '@host-shared/vault-ids';
import { keepStableRows } from '@/domain/stable-rows';
import { reportError } from '@/foundation/failures/report-error';
import { documentsBackend, listVaultNotes, withVaultPreviews } from './documents-backend';
import { type DocumentsPorts, quietNoteAction } from './documents-state';
import { readHomeRows } from './home-rows-cache';
import { followLocalChanges, withoutLeaving } from './local-changes';
import type { DocumentRow } from './rows/document-row';
import { toListingPreview } from './rows/listing-row';
import { cachedScope, documentsListScopeKey } from './scope-cache';

type Rows = readonly DocumentRow[];

const COMPLETING_AT_ONCE = 2;

let listings = 0;

export function scopeListing(ports: DocumentsPorts) {
  const { get, set } = ports;

  /** Loads the notes of a folder or, without one, of the home screen. Never throws. */
  const fetchDocuments = (folderId?: string | null): Promise<void> =>
    quietNoteAction(ports, 'documents.fetch', async (isOurs) => {
      listings += 1;
      const listing = listings;
      const isCurrent = () => isOurs() && listing === listings;
      const withLocalChanges = followLocalChanges();
      const scopeKey = documentsListScopeKey(folderId);
      showKnownRows(scopeKey);
      const isLoading = () => get().loadingScopeKey === scopeKey;
      if (get().loadedScopeKey !== scopeKey) set({ loading: true, loadingScopeKey: scopeKey });
      else if (get().loadingScopeKey !== null) set({ loading: false, loadingScopeKey: null });
      const rowsToShow = (rows: Rows) => {
        const previews = withLocalChanges(get().documents, rows).map(toListingPreview);
        return keepStableRows(get().documents, previews);
      };
      const showPage = (rows: Rows) => {
        // A part of the list must not be taken for the list if the rest never comes.
        if (isCurrent() && isLoading()) set({ documents: rowsToShow(rows), loadedScopeKey: null });
      };
      try {
        const ownRows = await listScope(folderId, isCurrent, showPage);
        if (!isCurrent()) return;
        const rows = folderId ? ownRows : await withVaultNotes(ownRows, (known) => showPage(known));
        if (!isCurrent()) return;
        set({ documents: rowsToShow(rows), loadedScopeKey: scopeKey });
        void completeListing(rows, isCurrent);
        void completeVaultListing(rows, isCurrent);
      } finally {
        if (isCurrent() && isLoading()) set({ loading: false, loadingScopeKey: null });
      }
    });

  /** Until the vaults have answered, those of their notes stay that are on screen. */
  const withVaultNotes = async (rows: Rows, showMeanwhile: (rows: Rows) => void): Promise<Rows> => {
    showMeanwhile([...rows, ...get().documents.filter(({ id }) => isVaultId(id))]);
    try {
      const vaultRows = await listVaultNotes();
      return vaultRows ? [...rows, ...vaultRows] : rows;
    } catch (failure) {
      reportError('documents.fetch.vault', failure);
      return rows;
    }
  };

  const showKnownRows = (scopeKey: string): void => {
    if (get().loadedScopeKey === scopeKey) return;
    const rows = cachedScope(scopeKey) ?? readHomeRows(scopeKey);
    if (!rows) return;
    set({ documents: keepStableRows(get().documents, withoutLeaving(rows)), loadedScopeKey: scopeKey });
  };

  /** Asks for the previews that the backend didn't have, in the order of the list. */
  const completeListing = async (rows: Rows, isCurrent: () => boolean): Promise<void> => {
    const waiting = rows.filter(({ id, content_state: state }) => state === 'metadata' && !isVaultId(id)).values();
    const work = async () => {
      // Both take from the same rows.
      for (const { id } of waiting) {
        if (!isCurrent()) return;
        try {
          const completed = await documentsBackend.completeListing(id);
          if (isCurrent()) set({ documents: withCompleted(get().documents, completed) });
        } catch (failure) {
          reportError('documents.listing', failure);
        }
      }
    };
    await Promise.all(Array.from({ length: COMPLETING_AT_ONCE }, work));
  };

  const completeVaultListing = async (rows: Rows, isCurrent: () => boolean): Promise<void> => {
    try {
      const completed = await withVaultPreviews(rows.filter(({ id }) => isVaultId(id)));
      const previews = new Map(completed.filter(({ content }) => content !== '').map((row) => [row.id, row]));
      if (!isCurrent() || previews.size === 0) return;
      const isWaiting = ({ content_state: state }: DocumentRow) => state === 'metadata';
      set({ documents: get().documents.map((row) => (isWaiting(row) && previews.get(row.id)) || row) });
    } catch (failure) {
      reportError('vault.previews', failure);
    }
  };

  return {
    fetchDocuments,
    /** Shows the home screen's notes as this device knows them. */
    recallDocuments: () => showKnownRows(documentsListScopeKey()),
  };
}

function listScope(
  folderId: string | null | undefined,
  isCurrent: () => boolean,
  onPage: (rows: Rows) => void,
): Promise<Rows> {
  const cloudFolder = isNativeRootId(folderId) ? null : folderId;
  return documentsBackend.list(cloudFolder, { forDisplay: true, isCurrent, onPage });
}

function withCompleted(documents: Rows, completed: DocumentRow): Rows {
  const isWaiting = ({ id, content_state: state }: DocumentRow) => id === completed.id && state === 'metadata';
  return documents.some(isWaiting) ? documents.map((row) => (isWaiting(row) ? completed : row)) : documents;
}
