/** The addresses under which the desktop host serves the sound of files that it keeps for transcription. */

/** A recording on this machine: the account that it belongs to, and the host's record of the file. */
export interface LocalMedia {
  readonly accountKey: string;
  readonly sourceId: string;
}

const LOCAL_MEDIA_URL = /^quenvarlis-media:\/\/([\da-f]{64})\/([\da-f]{64})$/;

/** Null for any other text. */
export function parseLocalMediaUrl(text: string): LocalMedia | null {
  const [, accountKey, sourceId] = LOCAL_MEDIA_URL.exec(text) ?? [];
  return accountKey && sourceId ? { accountKey, sourceId } : null;
}
