/** Folders of notes. One that goes to the archive takes along all that is in it, and brings the same back. */
import { type BackendModule, mutation, query } from '../backend-module';
import { flowsOf, isLive } from '../crm/stored-crm';
import type { Database, Row } from '../database';
import { notesOf } from '../notes/stored-notes';
import { requireInTrash } from '../trash';

/**
 * Keeps folders as a tree linked by parentId, and moves their notes along with them. Archiving
 * marks a folder, the live folders below it and their live notes with the id of the folder that
 * was removed, and restoring brings back just the rows with that mark. Folders that mirror flows
 * are brought into step by a separate sync. A truthy archivedAt means archived, while 0 and
 * undefined both mean live.
 */
export interface Folder {
  readonly name: string;
  readonly parentId: string | null;
  readonly userId: string;
  readonly createdAt: number;
  readonly archivedAt?: number;
  /** The folder with which it went to the archive. */
  readonly archivedWith?: string;
  /** The request that made it; sent again, it makes no second one. */
  readonly creationRequestId?: string;
  readonly position?: number;
  readonly mirrorFlowId?: string;
  readonly isSystemMirror?: boolean;
}

type NewFolder = Pick<Folder, 'name'> & Partial<Pick<Folder, 'parentId' | 'creationRequestId'>>;

interface ById {
  readonly id: string;
}

export const foldersOf = (db: Database) => db.table<Folder>('folders');

export const folders: BackendModule = {
  list: query(({ db }) => liveFolders(db).toSorted((a, b) => (a.position ?? 0) - (b.position ?? 0))),
  listArchived: query(({ db }) => foldersOf(db).all().filter(isArchived)),
  /** Each flow has a folder of its name. */
  syncFlowMirrors: mutation(({ account, cloud, db }) => {
    const flows = flowsOf(db).all();
    for (const { _id: mirrorFlowId, name, ...flow } of flows) {
      const folder = foldersOf(db)
        .all()
        .find((one) => one.mirrorFlowId === mirrorFlowId);
      const archivedAt = isLive(flow) ? 0 : cloud.now();
      const mirror = { name, mirrorFlowId, isSystemMirror: true, archivedAt };
      // A flow that isn't live and has no folder gets none. An existing folder is patched only if
      // its name differs or its state disagrees with the flow, so one that is already archived
      // under the right name keeps its first archive time.
      if (!folder && isLive(flow)) {
        foldersOf(db).insert({ ...mirror, parentId: null, userId: account.id, createdAt: cloud.now() });
      } else if (folder && (folder.name !== name || Boolean(folder.archivedAt) === isLive(flow))) {
        foldersOf(db).patch(folder._id, mirror);
      }
    }
  }),
  create: mutation(({ account, cloud, db }, { parentId = null, ...sent }: NewFolder) => {
    requireParent(db, parentId);
    const request = sent.creationRequestId;
    const made = request && liveFolders(db).find(({ creationRequestId }) => creationRequestId === request);
    return made || foldersOf(db).insert({ ...sent, parentId, userId: account.id, createdAt: cloud.now() });
  }),
  update: mutation(({ db }, { id, ...changes }: ById & Partial<Pick<Folder, 'name' | 'parentId'>>) => {
    const { parentId } = changes;
    // Undefined means that the parent isn't being changed, while null moves the folder to the top
    // level.
    if (parentId !== undefined) requireParent(db, parentId);
    // The tree includes the folder itself, so it can't become its own parent either. With A above
    // B above C, moving A under C is refused; such a loop would keep treeOf running without end.
    if (parentId && treeOf(foldersOf(db).all(), id).some(({ _id }) => _id === parentId)) {
      throw new Error('A folder can’t lie in itself');
    }
    return foldersOf(db).patch(id, changes);
  }),
  remove: mutation(({ cloud, db }, { id }: ById) => {
    const archived = { archivedAt: cloud.now(), archivedWith: id };
    // Only live folders are walked. One that was archived earlier keeps its own mark, and so stays
    // archived when this folder is restored.
    const tree = treeOf(liveFolders(db), id);
    if (tree.length === 0) throw new Error('Folder not found');
    for (const { _id } of tree) {
      foldersOf(db).patch(_id, archived);
      for (const note of notesOf(db).all()) {
        // Notes already archived are passed over for the same reason: a new mark would bring them
        // back with the folder.
        if (note.folderId === _id && !note.archivedAt) notesOf(db).patch(note._id, archived);
      }
    }
  }),
  restore: mutation(({ db }, { id }: ById) => {
    const back = { archivedAt: 0, archivedWith: undefined };
    for (const table of [foldersOf(db), notesOf(db)]) {
      for (const { _id, archivedWith } of table.all()) if (archivedWith === id) table.patch(_id, back);
    }
    const parentId = foldersOf(db).get(id)?.parentId;
    // The parent may have been archived or deleted in the meantime. The folder then comes back at
    // the top level, since a live folder under a parent that isn't live would have no place in the
    // tree.
    if (parentId && !liveFolders(db).some(({ _id }) => _id === parentId)) foldersOf(db).patch(id, { parentId: null });
  }),
  hardDelete: mutation(({ db }, { id }: ById) => {
    requireInTrash(foldersOf(db).get(id));
    // The whole tree, archived folders included, is collected before the first removal, so
    // children are still found through parents that are about to go.
    for (const { _id } of treeOf(foldersOf(db).all(), id)) {
      foldersOf(db).remove(_id);
      for (const note of notesOf(db).all()) if (note.folderId === _id) notesOf(db).remove(note._id);
    }
  }),
  reorder: mutation(({ db }, { orderedIds }: { orderedIds: readonly string[] }) => {
    // The place in the sent list becomes the position by which list sorts; folders without a
    // position sort as 0.
    orderedIds.forEach((id, position) => foldersOf(db).patch(id, { position }));
    return { count: orderedIds.length };
  }),
};

const isArchived = ({ archivedAt }: Folder) => Boolean(archivedAt);
const liveFolders = (db: Database) =>
  foldersOf(db)
    .all()
    .filter((folder) => !isArchived(folder));

function requireParent(db: Database, parentId: string | null): void {
  // Null stands for the top level and passes. An archived parent is refused just like one that
  // doesn't exist.
  if (parentId !== null && !liveFolders(db).some(({ _id }) => _id === parentId)) throw new Error('Folder not found');
}

/** The folder with all folders below it. */
function treeOf(all: readonly Row<Folder>[], id: string): readonly Row<Folder>[] {
  const found = all.filter(({ _id }) => _id === id);
  // The array grows while the loop runs over it, and the loop reaches the added entries too. For A
  // above B above C, it goes from [A] to [A, B] to [A, B, C]. An unknown id gives an empty list.
  for (const { _id } of found) found.push(...all.filter(({ parentId }) => parentId === _id));
  return found;
}
