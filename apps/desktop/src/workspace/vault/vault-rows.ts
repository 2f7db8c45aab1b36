/** A file of a vault as a note in lists and on screen: its title is the name of the file, the rest stands in its front matter. */
import { fileStemOf } from '@host-shared/document-formats';
import { vaultFolderId, vaultIdFromRel } from '@host-shared/vault-ids';
import type { DocumentRow } from '../notes/rows/document-row';
import { readNoteAppearance, readPageWidth } from './front-matter/metadata';
import { frontmatterTags } from './front-matter/tags';
import { plainFormatOf } from './plain-files';
import { dirOf, type VaultEntry } from './vault-catalog';
import type { VaultPlace } from './vault-host';

/** The row of a vault note, with what its file alone says. */
function fileRow({ relPath, vaultId }: VaultPlace, mtimeMs: number): DocumentRow {
  const changed = new Date(mtimeMs || Date.now()).toISOString();
  return {
    content_state: 'metadata',
    id: vaultIdFromRel(relPath, vaultId),
    user_id: 'vault',
    title: fileStemOf(relPath),
    content: '',
    source: 'manual',
    source_id: null,
    audio_url: null,
    tags: [],
    folder_id: vaultFolderId(dirOf(relPath), vaultId),
    icon: null,
    cover: null,
    page_width: null,
    color: null,
    entity_type: null,
    property_fields: [],
    media_sizes: null,
    last_viewed_at: null,
    vault_transfer_backup: null,
    created_at: changed,
    updated_at: changed,
  };
}

export function listedVaultRow({ relPath, mtimeMs, icon, cover }: VaultEntry, vaultId: string): DocumentRow {
  return { ...fileRow({ relPath, vaultId }, mtimeMs), icon, cover };
}

/** What a file holds. */
export interface VaultText {
  readonly content: string;
  readonly contentHash: string;
  readonly mtimeMs: number;
}

export function vaultDocumentRow(place: VaultPlace, { content, contentHash, mtimeMs }: VaultText): DocumentRow {
  const row: DocumentRow = {
    ...fileRow(place, mtimeMs),
    content_state: 'full',
    content,
    ...(contentHash && { content_hash: contentHash }),
  };
  if (plainFormatOf(place.relPath) !== undefined) return row;
  return {
    ...row,
    tags: frontmatterTags(content),
    ...readNoteAppearance(content),
    page_width: content === '' ? null : readPageWidth(content),
  };
}
