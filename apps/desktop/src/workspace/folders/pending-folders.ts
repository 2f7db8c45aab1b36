/** The folders that are being made in the cloud, for all that has to wait for their real ids. */
import type { BackendSession } from '@/foundation/cloud/backend/backend-client';
import { isLocalFolderId, resolveFolderIdSync } from './folder-ids';
import type { FolderRow } from './folders-backend';

interface Creation {
  readonly made: Promise<FolderRow>;
  /** The backend as the account sees it for which the folder is made. */
  readonly session: BackendSession | null;
}

/** By local id, until the cloud has answered or nobody wants the folder any more. */
export const pendingFolders = new Map<string, Creation>();

/** Waits for a folder that is being made, and fails as its creation does. */
export async function cloudFolderId(id: string): Promise<string> {
  const creation = pendingFolders.get(id);
  if (creation) return (await creation.made).id;
  const known = resolveFolderIdSync(id);
  if (isLocalFolderId(known)) throw new Error('Folder not found');
  return known;
}

/** Waits for a folder that is being made. One that couldn't be made keeps the given id. */
export function resolveFolderCanonicalId(id: string): Promise<string> {
  return cloudFolderId(id).catch(() => id);
}
