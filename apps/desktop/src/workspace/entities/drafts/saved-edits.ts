/**
 * Shows what the cloud has taken, where no answer to the store's own call did. Windows of one device tell each other: an edit that one of
 * them sends is in sight in all, and must not leave the others' rows as they were before it.
 */
import { isRecord, type UnknownRecord } from '@/domain/unknown-value';
import { draftAdapterOf } from './draft-adapters';
import { draftKeyOf } from './draft-key';
import type { EntityRef, EntitySnapshot } from './draft-record';

export interface SavedEdit {
  readonly entity: EntityRef;
  /** Of the account that it belongs to. */
  readonly key: string;
  readonly saved: EntitySnapshot;
  /** For a custom field: the write as the fields' backend takes it. */
  readonly operation?: UnknownRecord | undefined;
}

const otherWindows = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('quenvarlis:saved-edits');

otherWindows?.addEventListener('message', ({ data }: MessageEvent<SavedEdit>) => showSaved(data));

/** To be called before the edit leaves the draft. */
export function tellSaved(edit: SavedEdit): void {
  // The window that sent an edit of a row has the row from the answer.
  if (edit.operation) showSaved(edit);
  const { take, takeField } = draftAdapterOf(edit.entity.type) ?? {};
  if (edit.operation ? takeField : take) otherWindows?.postMessage(edit);
}

function showSaved({ entity, key, saved, operation }: SavedEdit): void {
  const adapter = draftAdapterOf(entity.type);
  if (!adapter || draftKeyOf(entity) !== key) return;
  if (isRecord(operation)) adapter.takeField?.(entity.id, operation, saved.fields);
  else adapter.take?.(entity.id, saved);
}
