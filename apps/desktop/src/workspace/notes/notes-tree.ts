/** The rows of all notes, for the tree of folders: without texts or previews, and reloaded in parts where that is possible. */
import { isVaultId } from '@host-shared/vault-ids';
import { keepStableRows } from '@/domain/stable-rows';
import type { UnknownRecord } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { isScreensMode } from '@/foundation/screens/screens-mode';
import { documentsBackend, listVaultNotes } from './documents-backend';
import { type DocumentsPorts, quietNoteAction } from './documents-state';
import { followLocalChanges } from './local-changes';
import { newestFirst } from './note-sort';
import type { DocumentRow } from './rows/document-row';

/**
 * Holds for each of the two backfills, so one load waits for at most eight batches before it lists
 * anything.
 */
const MOST_BATCHES = 4;

export function notesTree(ports: DocumentsPorts) {
  const { get, set } = ports;
  // The latest full load. A patch waits for it, since a load that ends later would put its older
  // rows over the patched ones.
  let running: Promise<void> = Promise.resolve();
  /** True while the tree that was loaded last is that of this account. */
  let isLoaded = () => false;

  const show = (rows: readonly DocumentRow[]) => set({ treeDocuments: keepStableRows(get().treeDocuments, rows) });

  const fetchTreeDocuments = (): Promise<void> => {
    running = quietNoteAction(ports, 'documents.fetchTree', async (isOurs) => {
      if (isScreensMode()) return;
      await completeOldNotes('documents.metadataBackfill', documentsBackend.backfillMetadataBatch);
      await completeOldNotes('documents.listingBackfill', documentsBackend.backfillListingBatch);
      // Taken before the request goes out and applied to its answer, so that the span between the
      // two is covered. The same order holds in `patchTreeDocuments`.
      const withLocalChanges = followLocalChanges();
      const rows = await documentsBackend.listMeta();
      // A vault that can't be listed counts as empty and doesn't keep the cloud notes from
      // showing.
      const vaultRows = (await listVaultNotes().catch(() => null)) ?? [];
      if (!isOurs()) return;
      show(withLocalChanges(get().treeDocuments, [...rows, ...vaultRows]));
      // Keeps the check itself, not its result: once the account changes it answers false, and the
      // next patch becomes a full load.
      isLoaded = isOurs;
    });
    return running;
  };

  /** Looks again at these notes alone. */
  const patchTreeDocuments = (ids: readonly string[]): Promise<void> =>
    quietNoteAction(ports, 'documents.patchTree', async (isOurs) => {
      if (isScreensMode()) return;
      if (!isLoaded()) return fetchTreeDocuments();
      await running;
      const withLocalChanges = followLocalChanges();
      const answer = await documentsBackend.listMetaByIds(ids);
      if (!isOurs()) return;
      if (!answer) return fetchTreeDocuments();
      // Rows asked for are taken out first and come back only if the answer has them unarchived.
      // Asked for n1 and n2 and given n1 alone, the tree loses n2.
      const asked = new Set([...ids, ...answer.missing]);
      const others = get().treeDocuments.filter(({ id }) => !asked.has(id));
      const fresh = answer.rows.filter((row) => !row.archived_at);
      const rows = withLocalChanges(get().treeDocuments, [...fresh, ...others]);
      // Only cloud notes are sorted by date; vault notes follow in the order they already had.
      const ofCloud = rows.filter(({ id }) => !isVaultId(id));
      ofCloud.sort((a, b) => newestFirst(a.updated_at, b.updated_at));
      show([...ofCloud, ...rows.filter(({ id }) => isVaultId(id))]);
    });

  return { fetchTreeDocuments, patchTreeDocuments };
}

/**
 * Stops at the first batch that reports `isDone`. A failure is reported but not thrown, so the
 * listing after it still runs.
 */
async function completeOldNotes(context: string, runBatch: () => Promise<UnknownRecord>): Promise<void> {
  try {
    for (let batch = 0; batch < MOST_BATCHES; batch += 1) {
      if ((await runBatch())['isDone'] === true) return;
    }
  } catch (failure) {
    reportError(context, failure);
  }
}
