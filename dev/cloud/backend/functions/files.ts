/**
 * Files of an account. One goes up in three steps: a ticket, the bytes to the ticket's address, and the commit that makes it
 * the account's own.
 */
import { type BackendCall, type BackendModule, mutation } from '../backend-module';
import { FILES_PATH, UPLOAD_PATH } from '../stored-files';

/**
 * Guards the storage quota of an account and records which files it owns. A ticket is given out
 * only if the announced size still fits, and the commit uses up the ticket and adds a row with the
 * real size of the file. Usage is summed afresh from those rows, so an upload counts only once it
 * is committed.
 */
interface OwnedFile {
  readonly storageId: string;
  readonly sizeBytes: number;
}

const LIMIT_BYTES = 1_000_000_000;

export const files: BackendModule = {
  prepareUpload: mutation(({ db, origin }, { sizeBytes }: { sizeBytes: number }) => {
    // Filling the limit exactly is allowed: with 999,999,000 bytes used, 1,000 more pass and 1,001
    // don't.
    if (usedBytes(db) + sizeBytes > LIMIT_BYTES) throw new Error('STORAGE_QUOTA_EXCEEDED');
    return { uploadUrl: origin + UPLOAD_PATH, ticketId: db.table('uploadTickets').insert({})._id };
  }),
  commitUpload: mutation(({ cloud, db, origin }, { storageId, ticketId }: { storageId: string; ticketId: string }) => {
    const file = cloud.files.get(storageId);
    // The file is looked up first, so a missing file doesn't use up the ticket. Removing the
    // ticket is also the test that it was there.
    if (!file || !db.table('uploadTickets').remove(ticketId)) return { error: 'Upload not found' };
    db.table<OwnedFile>('files').insert({ storageId, sizeBytes: file.size });
    const used = usedBytes(db);
    // The warning starts above 800,000,000 bytes, and full starts at the limit itself.
    const storage = { warn: used > 0.8 * LIMIT_BYTES, full: used >= LIMIT_BYTES, used_bytes: used };
    return { url: origin + FILES_PATH + storageId, storage: { ...storage, limit_bytes: LIMIT_BYTES } };
  }),
  deleteOwnedUpload: mutation(({ cloud, db }, { storageId }: { storageId: string }) => {
    const owned = db.table<OwnedFile>('files');
    const file = owned.all().find((one) => one.storageId === storageId);
    // The order matters: the bytes are deleted only after the account's row was found and removed.
    return { deleted: file !== undefined && owned.remove(file._id) && cloud.files.delete(storageId) };
  }),
};

function usedBytes(db: BackendCall['db']): number {
  return db
    .table<OwnedFile>('files')
    .all()
    .reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
}
