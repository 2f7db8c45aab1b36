/** What the assistant does with the notes of vaults, which are files on this computer. */
import {
  documentContentWindow,
  documentMetadataListPage,
  searchDocumentContent,
} from '@quenvarlis/connector-core/notes/bounded-documents';
import { isVaultFolderId, isVaultId } from '@host-shared/vault-ids';
import { nonEmptyTextOr, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import { vaultDocuments } from '@/workspace/vault/vault-documents';
import type { PageAction } from '../page-actions';

export const vaultDocumentActions: Readonly<Record<string, PageAction>> = {
  quenvarlis_list_vault_documents: {
    async run(input) {
      const folderId = input['folderId'] === undefined ? undefined : folderIdOf(input);
      return documentMetadataListPage((await vaultDocuments.list(folderId)).map(shownDocument), input);
    },
  },
  quenvarlis_get_vault_document: {
    run: async (input) => documentContentWindow(await documentOf(input), input),
  },
  quenvarlis_search_vault_document: {
    run: async (input) => searchDocumentContent(await documentOf(input), input),
  },
  quenvarlis_create_vault_document: {
    async run(input) {
      const [title, content] = [nonEmptyTextOr(input['title'], ''), nonEmptyTextOr(input['content'], '')];
      const made = await documentsBackend.create({ folder_id: folderIdOf(input), title, content, source: 'manual' });
      return shownDocument(made);
    },
  },
  quenvarlis_update_vault_document: {
    async run(input, { expectedContentHash }) {
      const id = documentIdOf(input);
      const [title, content] = [textOrNull(input['title']), textOrNull(input['content'])];
      if (title === null && content === null) {
        throw new Error('vault_documents.update needs title and/or content.');
      }
      const text = content !== null && { content, expected_content_hash: expectedContentHash };
      return shownDocument(await documentsBackend.update(id, { ...(title !== null && { title }), ...text }));
    },
  },
  quenvarlis_trash_vault_document: {
    async run(input) {
      const id = documentIdOf(input);
      // A note of the cloud would be gone for good.
      await documentsBackend.delete(id);
      return { trashed: true, id };
    },
  },
};

function shownDocument({ id, title, content, content_hash, folder_id: folderId, updated_at: updatedAt }: DocumentRow) {
  return { id, title, content, content_hash, folderId, updatedAt };
}

async function documentOf(input: UnknownRecord) {
  return shownDocument(await documentsBackend.get(documentIdOf(input)));
}

function documentIdOf({ id }: UnknownRecord): string {
  if (!isVaultId(id)) throw new Error('A canonical vault:* document id is required.');
  return id;
}

function folderIdOf({ folderId }: UnknownRecord): string {
  if (typeof folderId !== 'string' || !isVaultFolderId(folderId)) {
    throw new Error('A canonical vaultdir:* directory id is required.');
  }
  return folderId;
}
