/**
 * What all transfers between the cloud and vaults run in. A transfer takes many steps, and stays in the account that began it: once
 * somebody else is signed in, it stops before the next one.
 */
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import {
  backendMutation,
  backendQuery,
  captureBackendMutationSession,
} from '@/foundation/cloud/backend/backend-client';
import type { BackendFunctions } from '@/foundation/cloud/backend/backend-functions';
import { uploadToBackendStorage } from '@/foundation/cloud/backend/backend-storage';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '@/workspace/translate';
import { type CloudDocuments, createCloudDocumentsBackend } from '../../notes/cloud-documents';
import { useDocumentsStore } from '../../notes/documents-store';
import type { DocumentRow } from '../../notes/rows/document-row';

export interface TransferContext {
  /** Of the account whose notes are meant; by default that of now. */
  readonly ownerMutations?: BackendFunctions | null;
  /** Throws when the transfer must stop. */
  readonly assertActive?: () => void;
  /** A note that the caller knows is whole, also when its text is empty. */
  readonly lookupContentComplete?: boolean;
}

/** The row of a note that the caller has at hand. */
export type NoteLookup = (id: string) => DocumentRow | null | undefined;

export interface TransferExecution extends Required<TransferContext> {
  readonly ownerMutations: BackendFunctions;
  /** The notes of that account. */
  readonly notes: CloudDocuments;
}

export function accountBoundTransferExecution(context: TransferContext = {}): TransferExecution {
  const owner = getAccountLocalOwner();
  const session = context.ownerMutations ??
    captureBackendMutationSession() ?? { query: backendQuery, mutation: backendMutation };
  return {
    ownerMutations: session,
    notes: createCloudDocumentsBackend(session),
    lookupContentComplete: context.lookupContentComplete ?? false,
    assertActive() {
      if (getAccountLocalOwner() !== owner) throw new PersonFacingError(translateNow('vaultText.accountChanged'));
      context.assertActive?.();
    },
  };
}

export function transferUploader({ ownerMutations, assertActive }: TransferExecution) {
  return async (blob: Blob, contentType: string): Promise<string> => {
    assertActive();
    const { url } = await uploadToBackendStorage(ownerMutations.mutation, blob, contentType);
    assertActive();
    return url;
  };
}

/** The note with its text, as the caller has it or as the cloud does. */
export async function wholeNote(
  id: string,
  lookup: NoteLookup,
  { notes, lookupContentComplete, assertActive }: TransferExecution,
): Promise<DocumentRow> {
  const known = lookup(id);
  if (known && (lookupContentComplete || (known.content_state === 'full' && known.content !== ''))) return known;
  const note = await notes.get(id);
  assertActive();
  return note;
}

/** Shows what a transfer did to the notes of the cloud. */
export async function showTransferred(): Promise<void> {
  await useDocumentsStore.getState().refreshLists();
}
