/**
 * What people want of entities and the cloud doesn't have yet, as this window knows it without waiting for the disk. Who shows a
 * row lays it over what the cloud said: an edit is in sight from the key stroke on, also after a restart, until the cloud has it
 * or refuses it. Where the person has to decide between two values, the cloud's shows.
 */
import { registerAccountSteps } from '@/foundation/account/account-session';
import { draftKeyOf, draftKeyPrefix, entityOfDraftKey, requireDraftOwner } from './draft-key';
import { entityValuesEqual } from './draft-merge';
import type { EntityDraftRecord, EntityFields, EntityRef } from './draft-record';
import {
  nameOfLine,
  openFields,
  pendingEdits,
  registerPendingReader,
  stagingsSettled,
  type TextBasis,
} from './draft-staging';
import { readDraftRecord, readDraftRecords, registerDraftReader } from './draft-storage';

export interface UnsentEdit {
  /** What it changes: "domain:task" for the row of a task, "property:" and a key for one custom field. */
  readonly name: string;
  readonly desired: EntityFields;
  /** Out of which values each field grew. */
  readonly basis: TextBasis;
  /** The arguments of the calls, as if one had asked for everything. */
  readonly meta: readonly unknown[];
}

/** By the ids of entities, the latest edit last. */
export type UnsentEdits = ReadonlyMap<string, readonly UnsentEdit[]>;

const NONE: UnsentEdits = new Map();
const known = new Map<string, EntityDraftRecord>();
const byType = new Map<string, UnsentEdits>();
const listeners = new Map<string, Set<() => void>>();

/** The unsent edits of all things of this type; another map after each change. */
export function unsentEdits(type: string): UnsentEdits {
  return byType.get(type) ?? NONE;
}

/** Calls the listener whenever unsent edits of this type come or go. Gives the function that ends it. */
export function onUnsentEdits(type: string, listener: () => void): () => void {
  const all = listeners.get(type) ?? new Set();
  listeners.set(type, all.add(listener));
  return () => all.delete(listener);
}

/** The fields of a row as the person wants them. */
export function withUnsent(fields: EntityFields, edits: readonly UnsentEdit[]): EntityFields {
  const ofRow = edits.filter(({ name }) => name.startsWith('domain:'));
  return Object.assign({}, fields, ...ofRow.map(({ desired }) => desired));
}

/** The unsent edits in a draft, in the order in which they were made. */
export function editsOfRecord({ channels }: EntityDraftRecord): readonly UnsentEdit[] {
  return Object.entries(channels)
    .toSorted(([, a], [, b]) => a.counter - b.counter)
    .map(([line, channel]) => ({
      name: nameOfLine(line),
      desired: openFields(channel),
      basis: valuesAsBasis(channel.base),
      meta: channel.meta,
    }))
    .filter(({ desired }) => Object.keys(desired).length > 0);
}

function valuesAsBasis(fields: EntityFields): TextBasis {
  return Object.fromEntries(Object.entries(fields).map(([field, value]) => [field, [value]]));
}

function refresh(key: string): void {
  if (!key.startsWith(draftKeyPrefix())) return;
  const { type, id } = entityOfDraftKey(key);
  const record = known.get(key);
  const waiting = pendingEdits(key).map(({ name, patch, basis = {}, meta }) => ({ name, desired: patch, basis, meta }));
  const edits = [...(record ? editsOfRecord(record) : []), ...waiting];
  const before = unsentEdits(type);
  if (entityValuesEqual(before.get(id) ?? [], edits)) return;
  const now = new Map(before);
  if (edits.length > 0) now.set(id, edits);
  else now.delete(id);
  byType.set(type, now);
  for (const listener of listeners.get(type) ?? []) listener();
}

/** Takes over a draft that was read, unless another window has stored a newer one. */
function take(key: string, record: EntityDraftRecord): void {
  if ((known.get(key)?.version ?? 0) > (record.version ?? 0)) return;
  known.set(key, record);
  refresh(key);
}

registerPendingReader(refresh);
registerDraftReader(take);

registerAccountSteps({
  reset() {
    known.clear();
    const types = [...byType.keys()];
    byType.clear();
    for (const type of types) for (const listener of listeners.get(type) ?? []) listener();
  },
  async recall() {
    if (typeof indexedDB === 'undefined') return;
    for (const [key, record] of await readDraftRecords(draftKeyPrefix())) take(key, record);
  },
});

/** For one entity, as its draft has them now. Ends when no edit of it is on its way to the disk. */
export async function readUnsentEdits(entity: EntityRef): Promise<readonly UnsentEdit[]> {
  const key = draftKeyOf(entity);
  await stagingsSettled(key);
  const record = await readDraftRecord(key);
  requireDraftOwner(entity, key);
  take(key, record);
  return unsentEdits(entity.type).get(entity.id) ?? [];
}
