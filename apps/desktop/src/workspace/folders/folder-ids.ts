/**
 * Ids of folders that the cloud doesn't know yet. They mean something on the page that made them alone: wherever a folder's id is
 * stored or sent, the cloud's own id has to stand.
 */
const LOCAL_PREFIX = 'local-folder-';

export function newLocalFolderId(): string {
  const random = Array.from(crypto.getRandomValues(new Uint8Array(6)), (byte) => (byte % 36).toString(36));
  return `${LOCAL_PREFIX}${Date.now().toString(36)}-${random.join('')}`;
}

export function isLocalFolderId(id: string | null | undefined): id is string {
  return id?.startsWith(LOCAL_PREFIX) ?? false;
}
