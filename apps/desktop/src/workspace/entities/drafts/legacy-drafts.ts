/**
 * Brings over what earlier versions of the app left unsent. Nobody knows any more from which server values those edits came,
 * so each waits as a conflict for the person and none is sent unasked. The old places are only read.
 */
import { fieldsOf, isRecord, listOf, numberFrom, type UnknownRecord } from '@/domain/unknown-value';
import type { EntityFields, EntityRef } from './draft-record';
import { emptyChannel, setConflict, withField } from './draft-staging';
import { openDrafts, readDraftRecord, resultOf, updateDraftRecord } from './draft-storage';
import { fieldConflict, flattenEntityMetadata } from './draft-merge';

/** Takes over the unsent edits of older versions, once for each entity. */
export async function importLegacyEntityEdits({ type }: EntityRef, key: string): Promise<void> {
  if ((await readDraftRecord(key)).legacyImported) return;
  const operations = (await readLegacyDraftOperations(key))
    .filter(({ confirmed, cancelled }) => !confirmed && !cancelled)
    .toSorted((a, b) => (numberFrom(a['order']) ?? 0) - (numberFrom(b['order']) ?? 0));
  await updateDraftRecord(key, (record) => {
    if (record.legacyImported) return;
    record.legacyImported = true;
    const before = { ...record.channels };
    for (const { name, fields, meta } of operations.map((operation) => readOperation(type, operation))) {
      const isNewer = (field: string) => Object.hasOwn(before[name]?.desired ?? {}, field);
      const channel = { ...(record.channels[name] ?? emptyChannel(meta, ++record.counter)) };
      for (const [field, value] of Object.entries(fields)) {
        if (isNewer(field)) continue;
        channel.desired = withField(channel.desired, field, value ?? null);
        setConflict(channel, field, fieldConflict(null, null, value));
      }
      record.channels[name] = channel;
    }
  });
}

interface LegacyEdit {
  /** The channel that takes it. */
  readonly name: string;
  readonly fields: EntityFields;
  readonly meta: readonly unknown[];
}

function readOperation(type: string, { kind, args }: UnknownRecord): LegacyEdit {
  const [first, second] = Array.isArray(args) ? args : [];
  if (kind === 'property') {
    const { fieldId, definition, value, removed = false } = fieldsOf(first);
    const name = `property:${String(fieldId ?? fieldsOf(definition)['key'])}`;
    return { name, fields: { value, removed, attached: true }, meta: [first] };
  }
  const edit = (fields: EntityFields) => ({ name: `domain:${type}`, fields, meta: [{}, second] });
  if (String(kind).endsWith(':due')) return edit({ due_at: first });
  if (String(kind).endsWith(':reminder')) return edit({ 'metadata.reminder': first });
  const { metadataPatch, metadataRemove } = fieldsOf(second);
  const removed = Array.isArray(metadataRemove) ? metadataRemove.map((name) => [name, null]) : [];
  const metadata = { ...fieldsOf(metadataPatch), ...Object.fromEntries(removed) };
  return edit({ ...flattenEntityMetadata(fieldsOf(first)), ...flattenEntityMetadata({ metadata }) });
}

/** Reads the unsent edits of older versions from every place, in the order in which these came into use. */
async function readLegacyDraftOperations(key: string): Promise<readonly UnknownRecord[]> {
  const single = Object.keys(localStorage).filter((name) => name.startsWith(`${key}:operation:`));
  const stored = [
    ...listOf(storedJson(key)),
    ...propertyOperations(storedJson(key.replace(':entity-edits:', ':property-drafts:'))),
    ...single.map(storedJson),
  ];
  const database = await openDrafts();
  const hasStore = (name: string) => database.objectStoreNames.contains(name);
  const read = async (store: string, ask: (from: IDBObjectStore) => IDBRequest): Promise<unknown> =>
    hasStore(store) ? resultOf(database, store, 'draftState.legacyFailed', ask) : [];
  const queued = await read('queues', (queues) => queues.get(key));
  const edits = await read('edits', (all) => all.getAll(IDBKeyRange.bound([key, ''], [key, '\uffff'])));
  return [...stored, ...listOf(queued), ...listOf(edits).map((row) => fieldsOf(row)['edit'])].filter(isRecord);
}

function propertyOperations(stored: unknown): UnknownRecord[] {
  const { value, ...others } = fieldsOf(stored);
  return Object.values(isRecord(value) ? value : { value, ...others })
    .map((draft) => fieldsOf(draft)['operation'])
    .filter(isRecord)
    .map((operation) => ({ id: 'legacy-property', kind: 'property', args: [operation] }));
}

/** Undefined for what isn't JSON, such as the mark "pending". */
function storedJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '');
  } catch {
    return undefined;
  }
}
