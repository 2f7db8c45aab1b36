/** The tools that read and write whole notes. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { requireLoadedContent } from '@quenvarlis/api-client';
import type { RequestedInput } from '../entities/action-calls';
import { runPropertyQuery, usesPropertyQuery } from '../entities/property-query';
import { failureText, isNetworkLoss } from '../results/connector-errors';
import { ToolRefusal } from '../results/tool-refusal';
import { toolResult } from '../results/tool-result';
import type { ToolFamily, ToolServices } from '../tool-family';
import {
  boundedTitlePage,
  discoveryPageRequest,
  documentContentWindow,
  documentMetadataListPage,
  searchDocumentContent,
} from './bounded-documents';
import type { DocumentFields } from './documents-adapter';
import { concurrentEdit } from './rewrite-note';
import { cutText } from './whole-characters';

export const noteTools = {
  quenvarlis_list_documents: async (input: ActionInput<'notes.list'>, { documents }: ToolServices) => {
    const { folderId } = input;
    // A request that uses properties takes another path, with its own result; the folder still
    // limits it.
    if (usesPropertyQuery(input)) {
      return toolResult(await runPropertyQuery(documents.properties, 'note', input, folderId));
    }
    // One page is fetched, and boundedTitlePage then shapes its items together with the cursor for
    // the next one.
    const { items, nextCursor } = await documents.listPage({ folderId, ...discoveryPageRequest(input) });
    return toolResult(boundedTitlePage(items, nextCursor));
  },

  // The document is fetched first; the input then decides which window of its content goes into
  // the answer.
  quenvarlis_get_document: async (input: ActionInput<'notes.get'>, { documents }: ToolServices) =>
    toolResult(documentContentWindow(await documents.get(input.id), input)),

  quenvarlis_search_document: async (input: ActionInput<'notes.search_in_document'>, { documents }: ToolServices) =>
    toolResult(searchDocumentContent(await documents.get(input.id), input)),

  quenvarlis_create_document: async (input: RequestedInput<'notes.create'>, { documents }: ToolServices) => {
    // The request id is no field of the note, so it is taken out before the rest becomes a row. It
    // travels under another name with a prefix: 'abc' becomes 'create:abc', and a missing id stays
    // undefined.
    const { request_id: request, ...note } = input;
    return toolResult(
      await documents.create({ ...rowFields(note), capture_request_id: request && `create:${request}` }),
    );
  },

  quenvarlis_update_document: async ({ id, ...changes }: ActionInput<'notes.update'>, { documents }: ToolServices) => {
    const row = await documents.update(id, rowFields(changes));
    // A conflict comes back as a mark on the row and not as an exception. Without this test the
    // caller would take it for a saved change.
    if (row.save_conflict) throw new ToolRefusal(concurrentEdit(id));
    return toolResult(row);
  },

  quenvarlis_duplicate_document: async ({ id }: ActionInput<'notes.duplicate'>, { documents }: ToolServices) => {
    const note = await documents.get(id);
    const content = requireLoadedContent(note, id);
    // Fields are named one by one, so a new field of notes is not copied until it is added here.
    // Null becomes undefined where the code says so. The limit of 500 covers the title together
    // with its suffix: 496 characters and the 8 of ' (copia)' would make 504, so the end is cut.
    const copy = await documents.create({
      title: cutText(`${note.title} (copia)`, 500),
      content,
      source: note.source ?? undefined,
      source_id: note.source_id ?? undefined,
      audio_url: note.audio_url ?? undefined,
      tags: note.tags,
      folder_id: note.folder_id ?? undefined,
      icon: note.icon,
      cover: note.cover,
      color: note.color,
      entity_type: note.entity_type,
      property_fields: note.property_fields,
      media_sizes: note.media_sizes,
    });
    // The copy counts as verified only if the content that came back is exactly the content sent;
    // a difference in blank space is enough to make it false.
    return toolResult({ ...copy, applied: true, persisted: true, verified: copy.content === content });
  },

  quenvarlis_list_archived_documents: async (input: ActionInput<'notes.list_archived'>, { documents }: ToolServices) =>
    toolResult(documentMetadataListPage(await documents.listArchived(), input)),

  quenvarlis_archive_document: async ({ id }: ActionInput<'notes.archive'>, { documents }: ToolServices) => {
    await documents.archive(id);
    return toolResult({ status: 'archived' });
  },

  quenvarlis_delete_document: async ({ id }: ActionInput<'notes.delete_permanently'>, { documents }: ToolServices) => {
    await documents.delete(id);
    return toolResult({ status: 'deleted' });
  },

  quenvarlis_restore_document: async ({ id, folderId }: ActionInput<'notes.restore'>, { documents }: ToolServices) => {
    // The folder is checked before the note is touched, so a bad id leaves the note in the trash.
    // Null and undefined name no folder to check.
    if (typeof folderId === 'string' && !(await documents.folderIsActive(folderId))) {
      throw new ToolRefusal(
        `Folder ${folderId} does not exist, is not yours or is in the trash. Get the folder id with quenvarlis_list_folders. The note was not restored.`,
      );
    }
    await documents.restore(id);
    // Undefined asks for no move. Null goes on to the update below and is written as the folder.
    if (folderId === undefined) return toolResult({ status: 'restored' });
    // Restoring and moving are two calls. Only the second is guarded: if restoring fails, the
    // error goes to the caller as it is.
    try {
      await documents.update(id, { folder_id: folderId });
      return toolResult({ status: 'restored', moved: true, folderId });
    } catch (failure) {
      // The note is back whatever became of the move: as a plain failure it would be restored once more.
      const moved = isNetworkLoss(failure) ? null : false;
      // Applied and persisted speak of the restore, which has happened by now. For the move,
      // `moved` is false if it failed, and null if the network was lost, because it may have
      // arrived all the same.
      const receipt = { applied: true, persisted: true, verified: false };
      return toolResult({
        status: 'restored',
        moved,
        folderId,
        code: 'move_failed',
        error: failureText(failure),
        ...receipt,
      });
    }
  },
} satisfies ToolFamily;

/**
 * Turns the names of the tool input into those of the row; names that are alike in both pass
 * through in `same`. A field left out of the input becomes a key with the value undefined, not
 * null. A new field with differing names must be added both to the destructuring and to the
 * result.
 */
function rowFields(input: ActionInput<'notes.create'> | Omit<ActionInput<'notes.update'>, 'id'>): DocumentFields {
  const { sourceId, audioUrl, folderId, entityType, propertyFields, mediaSizes, ...same } = input;
  return {
    ...same,
    source_id: sourceId,
    audio_url: audioUrl,
    folder_id: folderId,
    entity_type: entityType,
    property_fields: propertyFields,
    media_sizes: mediaSizes,
  };
}
