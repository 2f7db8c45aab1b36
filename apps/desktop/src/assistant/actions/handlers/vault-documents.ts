/** What the assistant does with the notes of vaults, which are files on this computer. */
import {
  documentContentWindow,
  documentMetadataListPage,
  searchDocumentContent,
} from '@quenvarlis/connector-core/notes/bounded-documents';
import { splitFrontmatter } from '@host-shared/document-text';
import { isVaultFolderId, isVaultId } from '@host-shared/vault-ids';
import { nonEmptyTextOr, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { sanitizeFileName } from '@/workspace/files/file-name';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import { vaultDocuments } from '@/workspace/vault/vault-documents';
import type { PageAction } from '../page-actions';

export const vaultDocumentActions: Readonly<Record<string, PageAction>> = {
  quenvarlis_list_vault_documents: {
    async run(input) {
      const folderId = input['folderId'] === undefined ? undefined : folderIdOf(input);
      // A list reads no texts.
      const rows = (await vaultDocuments.list(folderId)).map((row) => ({ ...shownDocument(row), content: undefined }));
      return documentMetadataListPage(rows, input);
    },
  },
  quenvarlis_get_vault_document: {
    run: async (input) => documentContentWindow(await documentOf(input), input),
  },
  quenvarlis_search_vault_document: {
    run: async (input) => searchDocumentContent(await documentOf(input), input),
  },
  quenvarlis_create_vault_document: {
    isDoneOnce: true,
    async run(input) {
      const [title, content] = [nonEmptyTextOr(input['title'], ''), nonEmptyTextOr(input['content'], '')];
      const made = await documentsBackend.create({ folder_id: folderIdOf(input), title, content, source: 'manual' });
      return writtenDocument(made, title, content);
    },
  },
  quenvarlis_update_vault_document: {
    isDoneOnce: true,
    async run(input, { expectedContentHash }) {
      const id = documentIdOf(input);
      const [title, content] = [textOrNull(input['title']), textOrNull(input['content'])];
      if (title === null && content === null) {
        throw new Error('vault_documents.update needs title and/or content.');
      }
      const text = content !== null && { content, expected_content_hash: expectedContentHash };
      const changed = await documentsBackend.update(id, { ...(title !== null && { title }), ...text });
      return writtenDocument(changed, title, content);
    },
  },
  quenvarlis_trash_vault_document: {
    isDoneOnce: true,
    async run(input) {
      const id = documentIdOf(input);
      // A note of the cloud would be gone for good.
      await documentsBackend.delete(id);
      return { trashed: true, id, ...DONE, verified: true };
    },
  },
};

const DONE = { applied: true, persisted: true };

function shownDocument({ id, title, content, content_hash, folder_id: folderId, updated_at: updatedAt }: DocumentRow) {
  return { id, title, content, content_hash, folderId, updatedAt };
}

/**
 * The answer after a write: without the text, which the model has just written. A null title or text wasn't asked for.
 */
function writtenDocument(row: DocumentRow, title: string | null, content: string | null) {
  const { content: text, ...shown } = shownDocument(row);
  // A name that is taken gets a number, and the front matter may hold more than was written into it.
  const isNamed = title === null || row.title.startsWith(sanitizeFileName(title));
  const isWritten = content === null || bodyOf(text) === bodyOf(content);
  return { ...shown, totalChars: text.length, ...DONE, verified: isNamed && isWritten };
}

const bodyOf = (text: string) => splitFrontmatter(text).body.trim();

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
