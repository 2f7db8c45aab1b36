/**
 * How the backend takes an edit of a note, a task or a card. An operation that it knows is answered as it was the first time,
 * before anything is compared: a client that lost the answer sends the same edit again. A text that isn't the one on which the
 * edit was based is not replaced, and the sent one becomes a version beside it.
 */
import type { BackendCall } from './backend-module';
import type { Row, Table } from './database';
import { sha256Of } from './functions/document-bodies';

export interface EntityEdit {
  readonly id: string;
  readonly operationId?: string;
  readonly expectedUpdatedAt?: number;
  /** SHA-256 of the text on which the edit was based. */
  readonly expectedContentHash?: string;
  readonly saveSessionId?: string;
}

export interface EntityVersion {
  readonly entityId: string;
  readonly content: string;
  readonly saveSessionId?: string;
}

interface Receipt {
  readonly entityType: string;
  readonly entityId: string;
  readonly operationId: string;
  readonly answer: object;
}

/** Gives the changed row, or says which conflict kept it from being changed. */
export function editEntity<Fields extends { readonly content?: string }>(
  { db }: BackendCall,
  entityType: string,
  table: Table<Fields>,
  { id, operationId, ...expected }: EntityEdit,
  changes: Partial<Fields>,
): object {
  const known = operationId && findReceipt(db, { type: entityType, id }, operationId);
  if (known) return known.answer;
  const row = table.get(id);
  if (!row) throw new Error('La entidad ya no está disponible');
  if (expected.expectedUpdatedAt !== undefined && expected.expectedUpdatedAt !== row.updatedAt) {
    return { ...row, editConflict: true };
  }
  const answer = isOtherText(row, expected, changes)
    ? keepVersion(db, row, expected, changes)
    : table.patch(id, changes);
  if (operationId) receiptsOf(db).insert({ entityType, entityId: id, operationId, answer });
  return answer;
}

/** The row as the operation left it; null for one that isn't known, or that changed nothing. */
export function editReceipt(db: BackendCall['db'], entity: { type: string; id: string }, operationId: string) {
  const answer = findReceipt(db, entity, operationId)?.answer;
  return answer && !('saveConflict' in answer) ? answer : null;
}

export function versionsOf(db: BackendCall['db']): Table<EntityVersion> {
  return db.table<EntityVersion>('versions');
}

function receiptsOf(db: BackendCall['db']): Table<Receipt> {
  return db.table<Receipt>('editReceipts');
}

function findReceipt(db: BackendCall['db'], { type, id }: { type: string; id: string }, operationId: string) {
  return receiptsOf(db)
    .all()
    .find((one) => one.operationId === operationId && one.entityType === type && one.entityId === id);
}

type Content = { readonly content?: string };

function isOtherText(row: Content, { expectedContentHash }: Partial<EntityEdit>, changes: Content): boolean {
  if (expectedContentHash === undefined || changes.content === undefined || changes.content === row.content)
    return false;
  return sha256Of(row.content ?? '') !== expectedContentHash;
}

function keepVersion(db: BackendCall['db'], row: Row<Content>, { saveSessionId }: Partial<EntityEdit>, sent: Content) {
  const version = { entityId: row._id, content: sent.content ?? '', ...(saveSessionId && { saveSessionId }) };
  return { ...row, saveConflict: { recoveryVersionId: versionsOf(db).insert(version)._id } };
}
