/**
 * Saves notes of the cloud by way of drafts, so that an edit outlives a reload, a lost line and a change by somebody else. Where
 * two wrote into the same text, the backend keeps the later one as a version beside it, and the person is led there.
 */
import { sha256Hex } from '@quenvarlis/api-client';
import { isVaultId } from '@host-shared/vault-ids';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import { typingPause } from '@/foundation/screens/typing-pause';
import { translateNow } from '@/workspace/translate';
import type { EntitySnapshot } from '../entities/drafts/draft-record';
import { isWrittenUnawares } from '../entities/drafts/draft-staging';
import { withEntityDesiredState } from '../entities/drafts/draft-state';
import { conflictReviewAction } from '../entities/drafts/draft-gone-copy';
import { DocumentSaveConflictError } from './cloud-documents';
import { documentsBackend } from './documents-backend';
import { hasLeftHere } from './local-changes';
import { type DocumentPatch, type DocumentRow, hasMovedIntoVault } from './rows/document-row';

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
type SaveArguments = [patch: DocumentPatch, options?: NoteSaveOptions];

/** In characters. */
const LONG_TEXT = 100_000;

/**
 * `shownRow` gives what the window holds of a note: a row with or without its text. `showText` gets the cloud's text
 * where that holds, and the one that was written is a version.
 */
export function noteSaves(
  update: Update,
  shownRow: (id: string) => DocumentRow | undefined,
  showText: (id: string, content: string, written: readonly string[]) => void,
): Update {
  const save = withEntityDesiredState(
    'note',
    (id: string, ...[patch, options]: SaveArguments) => update(id, patch, options),
    {
      enabled: (id) => !isVaultId(id),
      current: (id) => snapshotOf(shownRow(id)),
      async read(id, channel) {
        // A save costs as much as the note is long, and the draft is on this device by now.
        if ((shownRow(id)?.content.length ?? 0) > LONG_TEXT) await typingPause();
        const row = await documentsBackend.get(id);
        // Another window, or another device, has moved it. What was written is kept as if the note had been deleted.
        const isLost = row.archived_at !== undefined && isWrittenUnawares(channel, 'content', hasLeftHere(id));
        if (isLost || hasMovedIntoVault(row)) throw new Error('document not found');
        return snapshotOf(row);
      },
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
      basis: (_, [{ based_on: content }]) => (content === undefined ? undefined : { content }),
      sitting: ([patch]) => patch.save_session_id,
      kept: ([patch, options]) => [splitPatch(patch).request, options],
      arguments(fields, [request, options], remote, operationId) {
        // The draft has found that the edit grew out of the server's text. Who named another one keeps to that.
        const hash = fields['content'] === undefined ? null : textOrNull(remote.fields['content_hash']);
        return [
          { ...(hash !== null && { expected_content_hash: hash }), ...fields, ...splitPatch(request).request },
          { ...options, operationId, ...(remote.revision !== null && { expectedUpdatedAt: remote.revision }) },
        ];
      },
      rejected: (failure) => failure instanceof DocumentSaveConflictError,
      rejection: {
        keep(failure, [{ expected_content_hash: base, save_session_id: session }]) {
          if (!(failure instanceof DocumentSaveConflictError) || !session) return undefined;
          return { recoveryVersionId: failure.recoveryVersionId, base, session };
        },
        notice: (id) => ({ message: translateNow('notes.saveConflictStuck'), actionId: conflictReviewAction(id) }),
        same: ({ base, session }, [patch], { conflicts, desired }) =>
          patch.content !== undefined &&
          patch.content === desired['content'] &&
          splitPatch(patch).request.expected_content_hash === base &&
          (patch.save_session_id ?? null) === session &&
          // Who has seen the server's text meanwhile may well write the same once more.
          (patch.based_on === undefined || patch.based_on !== conflicts?.['content']?.server),
        restore: (id, { recoveryVersionId }) => new DocumentSaveConflictError(id, String(recoveryVersionId)),
      },
      async onConflict(id, { base, conflicts = {}, desired, meta }) {
        if (!conflicts['content']) return;
        const { expected_content_hash: expected, save_session_id: session } = fieldsOf(meta[0]) as Request;
        const isOurs = followAccount();
        const hash = expected ?? (await sha256Hex(textOrNull(base['content']) ?? ''));
        if (!isOurs()) throw new Error(translateNow('draftState.otherSession'));
        const content = textOrNull(desired['content']) ?? '';
        try {
          // The backend has another text by now, so it keeps this one as a version.
          await documentsBackend.update(id, {
            content,
            expected_content_hash: hash,
            ...(session && { save_session_id: session }),
          });
        } catch (failure) {
          const { server } = conflicts['content'];
          if (failure instanceof DocumentSaveConflictError && typeof server === 'string')
            showText(id, server, [content]);
          throw failure;
        }
      },
    },
  );
  // What the drafts give in place of a saved row are the fields of one that was read.
  return async (id, patch, options) => (await save(id, patch, options)) as DocumentRow | undefined;
}

function splitPatch(patch: DocumentPatch): { readonly fields: DocumentPatch; readonly request: Request } {
  const { expected_content_hash: hash, save_session_id, content_origin, ai_turn_id, based_on, ...fields } = patch;
  // The text itself says more: the draft knows what became of it since.
  const expected_content_hash = based_on === undefined ? hash : undefined;
  const request = { expected_content_hash, save_session_id, content_origin, ai_turn_id };
  return { fields, request: withoutUndefined(request) };
}

function snapshotOf(row: DocumentRow | undefined): EntitySnapshot {
  if (!row) return { fields: {}, revision: null };
  const unknownFields = row.content_state === 'full' ? [] : ['content'];
  return { fields: { ...row }, revision: Date.parse(row.updated_at) || null, unknownFields };
}
