/**
 * Ids of folders that the cloud doesn't know yet, and the real ones as they become known. A local id means something on the page
 * that made it alone: wherever a folder's id is stored or sent, the real one has to stand.
 */
const LOCAL_PREFIX = 'local-folder-';

const serverIds = new Map<string, string>();
const localIds = new Map<string, string>();

export function newLocalFolderId(): string {
  const random = Array.from(crypto.getRandomValues(new Uint8Array(6)), (byte) => (byte % 36).toString(36));
  return `${LOCAL_PREFIX}${Date.now().toString(36)}-${random.join('')}`;
}

export function isLocalFolderId(id: string | null | undefined): id is string {
  return id?.startsWith(LOCAL_PREFIX) ?? false;
}

/** The id that the cloud gave the folder, as far as it is known by now. */
export function resolveFolderIdSync(id: string): string {
  return serverIds.get(id) ?? id;
}

/** The same for a folder before and after the cloud has made it, so that its row needn't be drawn anew. */
export function folderClientKey(id: string): string {
  return localIds.get(id) ?? id;
}

export function rememberFolderId(localId: string, serverId: string): void {
  serverIds.set(localId, serverId);
  localIds.set(serverId, localId);
}

/** For a change of account. */
export function forgetFolderIds(): void {
  serverIds.clear();
  localIds.clear();
}
