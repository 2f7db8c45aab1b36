/**
 * Saves notes of the cloud by way of drafts, so that an edit outlives a reload, a lost line and a change by somebody else. Where
 * two wrote into the same text, the backend keeps the later one as a version beside it, and the person is led there.
 */
import { sha256Hex } from '@quenvarlis/api-client';
import { isVaultId } from '@host-shared/vault-ids';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { translateNow } from '@/workspace/translate';
import type { EntitySnapshot } from '../entities/drafts/draft-record';
import { withEntityDesiredState } from '../entities/drafts/draft-state';
import { conflictReviewAction } from '../entities/drafts/draft-gone-copy';
import { DocumentSaveConflictError } from './cloud-documents';
import { documentsBackend } from './documents-backend';
import type { DocumentPatch, DocumentRow } from './rows/document-row';

export interface NoteSaveOptions {
  /** The note's `updated_at` in milliseconds, as the backend must still have it. */
  readonly expectedUpdatedAt?: number;
  readonly operationId?: string;
  /** The caller deals with a `DocumentSaveConflictError` itself. */
  readonly conflictHandled?: boolean;
}

/** Undefined once another account has signed in. */
type Update = (id: string, patch: DocumentPatch, options?: NoteSaveOptions) => Promise<DocumentRow | undefined>;

/** What comes with an edit and is no field of the note. */
type Request = Pick<DocumentPatch, 'expected_content_hash' | 'save_session_id' | 'content_origin' | 'ai_turn_id'>;

/** `shownRow` gives what the window holds of a note: a row with or without its text. */
export function noteSaves(update: Update, shownRow: (id: string) => DocumentRow | undefined): Update {
  /** The hash of the text that each sitting saved last. Who writes on during a save builds on that one. */
  const savedHashes = new Map<string, string>();

  const save = withEntityDesiredState(
    'note',
    async (id: string, patch: DocumentPatch, options?: NoteSaveOptions) => {
      const row = await update(id, patch, options);
      const { content, save_session_id: sitting } = patch;
      if (content !== undefined && sitting && row?.content_hash) savedHashes.set(sitting, row.content_hash);
      return row;
    },
    {
      enabled: (id) => !isVaultId(id),
      current: (id) => snapshotOf(shownRow(id)),
      read: async (id) => snapshotOf(await documentsBackend.get(id)),
      async acknowledge(id, operationId) {
        const row = await documentsBackend.editReceipt(id, operationId);
        return row && snapshotOf(row);
      },
      patch(id, [patch]) {
        const { title, ...fields } = splitPatch(patch).fields;
        if (title === undefined) return fields;
        const named = title.trim() ? title : shownRow(id)?.title;
        return { ...fields, ...(named && { title: named }) };
      },
      sitting: ([patch]) => patch.save_session_id,
      arguments(fields, [patch, options], remote, operationId) {
        const { request } = splitPatch(patch);
        const serverHash = textOrNull(remote.fields['content_hash']);
        const isOwnText = serverHash !== null && savedHashes.get(request.save_session_id ?? '') === serverHash;
        return [
          { ...fields, ...request, ...(isOwnText && { expected_content_hash: serverHash }) },
          { ...options, operationId, ...(remote.revision !== null && { expectedUpdatedAt: remote.revision }) },
        ];
      },
      rejected: (failure) => failure instanceof DocumentSaveConflictError,
      rejection: {
        keep(failure, [{ expected_content_hash: base, save_session_id: session }]) {
          if (!(failure instanceof DocumentSaveConflictError) || !base || !session) return undefined;
          return { recoveryVersionId: failure.recoveryVersionId, base, session };
        },
        notice: (id) => ({ message: translateNow('notes.saveConflictStuck'), actionId: conflictReviewAction(id) }),
        same: ({ base, session }, [patch], { desired }) =>
          patch.content !== undefined &&
          patch.content === desired['content'] &&
          patch.expected_content_hash === base &&
          (patch.save_session_id ?? null) === session,
        restore: (id, { recoveryVersionId }) => new DocumentSaveConflictError(id, String(recoveryVersionId)),
      },
      async onConflict(id, { base, conflicts = {}, desired, meta }) {
        if (!conflicts['content']) return;
        const { expected_content_hash: expected, save_session_id: session } = fieldsOf(meta[0]) as Request;
        // The backend has another text by now, so it keeps this one as a version.
        await documentsBackend.update(id, {
          content: textOrNull(desired['content']) ?? '',
          expected_content_hash: expected ?? (await sha256Hex(textOrNull(base['content']) ?? '')),
          ...(session && { save_session_id: session }),
        });
      },
    },
  );
  // What the drafts give in place of a saved row are the fields of one that was read.
  return async (id, patch, options) => (await save(id, patch, options)) as DocumentRow | undefined;
}

function splitPatch(patch: DocumentPatch): { readonly fields: DocumentPatch; readonly request: Request } {
  const { expected_content_hash, save_session_id, content_origin, ai_turn_id, ...fields } = patch;
  const request = { expected_content_hash, save_session_id, content_origin, ai_turn_id };
  return { fields, request: withoutUndefined(request) };
}

function snapshotOf(row: DocumentRow | undefined): EntitySnapshot {
  if (!row) return { fields: {}, revision: null };
  const unknownFields = row.content_state === 'full' ? [] : ['content'];
  return { fields: { ...row }, revision: Date.parse(row.updated_at) || null, unknownFields };
}
