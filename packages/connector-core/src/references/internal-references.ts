/**
 * Links to places of the workspace, as they stand in notes and in what the assistant writes: `quenvarlis://ref/v1/note/ID`.
 * They come from anywhere, so what breaks a rule leads nowhere.
 */
import { INTERNAL_REFERENCE_PREFIX } from '@quenvarlis/api-client';

const KINDS = ['note', 'folder', 'task-project', 'flow', 'vault', 'graph-source', 'module-view', 'bookmark'] as const;
const VAULT_FOLDER = 'vault-folder';

export type InternalReference =
  | { readonly kind: (typeof KINDS)[number]; readonly id: string }
  | { readonly kind: typeof VAULT_FOLDER; readonly vaultId: string; readonly folderId: string };

export function formatInternalReference(reference: InternalReference): string {
  const ids = reference.kind === VAULT_FOLDER ? [reference.vaultId, reference.folderId] : [reference.id];
  return INTERNAL_REFERENCE_PREFIX + [reference.kind, ...ids.map(encodeURIComponent)].join('/');
}

const MAX_REFERENCE_CHARS = 2_048;
const MAX_ID_CHARS = 512;

export function parseInternalReference(text: string): InternalReference | null {
  if (text.length > MAX_REFERENCE_CHARS || !text.startsWith(INTERNAL_REFERENCE_PREFIX)) return null;
  const path = text.slice(INTERNAL_REFERENCE_PREFIX.length);
  if (/[?#]/.test(path)) return null;
  const [name, ...encodedIds] = path.split('/');
  const [id, folderId, ...others] = encodedIds.map(decodeId);
  if (!id || others.length > 0) return null;
  if (name === VAULT_FOLDER) return folderId ? { kind: name, vaultId: id, folderId } : null;
  const kind = KINDS.find((known) => known === name);
  return kind && folderId === undefined ? { kind, id } : null;
}

/** Null for an id that no place can have. */
function decodeId(encoded: string): string | null {
  try {
    const id = decodeURIComponent(encoded);
    // oxlint-disable-next-line no-control-regex -- These are what it looks for.
    return id !== '' && id.length <= MAX_ID_CHARS && !/[\u0000-\u001F\u007F]/.test(id) ? id : null;
  } catch {
    return null;
  }
}

/** A bookmark's id names the note in which it stands, too. */
export function parseBookmarkReferenceId(id: string): { noteId: string; bookmarkId: string } | null {
  const [, noteId, bookmarkId] = /^(.+)~([^~]+)$/s.exec(id) ?? [];
  return noteId && bookmarkId ? { noteId, bookmarkId } : null;
}
