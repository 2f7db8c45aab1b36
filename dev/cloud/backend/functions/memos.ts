/** The smallest thing that people can write on several devices at once. The draft engine is tried with it. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database } from '../database';
import { editEntity, type EntityEdit } from '../entity-edits';

export interface Memo {
  readonly title: string;
  readonly content: string;
  readonly tags: readonly string[];
  readonly folderId: string | null;
  /** The request that made it; sent again, it makes no second one. */
  readonly captureRequestId?: string;
}

export const memos: BackendModule = {
  get: query(({ db }, { id }: { id: string }) => {
    const memo = memosOf(db).get(id);
    if (!memo) throw new Error('La entidad ya no está disponible');
    return memo;
  }),
  create: mutation(({ db }, memo: Partial<Memo>) => {
    const { captureRequestId } = memo;
    const made =
      captureRequestId &&
      memosOf(db)
        .all()
        .find((one) => one.captureRequestId === captureRequestId);
    return made || memosOf(db).insert({ title: '', content: '', tags: [], folderId: null, ...memo });
  }),
  update: mutation((call, { patch, ...edit }: EntityEdit & { patch: Partial<Memo> }) =>
    editEntity(call, 'memo', memosOf(call.db), edit, patch),
  ),
  /** Tests can still read what was in it. */
  remove: mutation(({ db }, { id }: { id: string }) => {
    const memo = memosOf(db).get(id);
    if (memo) removedMemosOf(db).insert(memo);
    return memosOf(db).remove(id);
  }),
};

export const memosOf = (db: Database) => db.table<Memo>('memos');
export const removedMemosOf = (db: Database) => db.table<Memo>('removedMemos');
