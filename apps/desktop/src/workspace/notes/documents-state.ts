/** What the notes store holds, and how its actions run: none of them may leave anything behind in another account. */
import { runAccountAction } from '@/foundation/account/account-action';
import type { DocumentRow } from './rows/document-row';

type Rows = readonly DocumentRow[];

export interface DocumentsFields {
  /** The notes of the scope that is shown, without their texts. */
  readonly documents: Rows;
  /** Every note, for the tree of folders. */
  readonly treeDocuments: Rows;
  readonly archivedDocuments: Rows;
  /** The open note, with its text. */
  readonly currentDocument: DocumentRow | null;
  /** True while nothing of the wanted scope can be shown yet, and while a note is being opened. */
  readonly loading: boolean;
  /** For people. */
  readonly error: string | null;
  /** A view opens this note once it is listed. */
  readonly pendingOpenId: string | null;
  /** The scope whose rows `documents` holds; null while they are only a part of one. */
  readonly loadedScopeKey: string | null;
  readonly loadingScopeKey: string | null;
}

export const NO_DOCUMENTS: DocumentsFields = {
  documents: [],
  treeDocuments: [],
  archivedDocuments: [],
  currentDocument: null,
  loading: false,
  error: null,
  pendingOpenId: null,
  loadedScopeKey: null,
  loadingScopeKey: null,
};

export interface DocumentsPorts {
  readonly get: () => DocumentsFields;
  readonly set: (change: Partial<DocumentsFields>) => void;
}

type Run<Result> = (isOurs: () => boolean) => Promise<Result>;

/** Reports what fails, and lets the caller know. `isOurs` is false once the account has changed. */
export function noteAction<Result>(
  { set }: DocumentsPorts,
  context: string,
  run: Run<Result>,
  handled?: (failure: unknown) => boolean,
): Promise<Result> {
  return runAccountAction(context, run, set, { handled });
}

/** Reports what fails, and never fails for the caller. */
export function quietNoteAction(ports: DocumentsPorts, context: string, run: Run<void>): Promise<void> {
  return noteAction(ports, context, run).catch(() => undefined);
}
