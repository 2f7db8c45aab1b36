/**
 * Merges what a person wants with what the server holds, seen from where the person's edit began. All of it is plain data,
 * and a field that both sides changed in ways that don't go together is named as a conflict, never chosen silently.
 */
import { mergeTexts } from '@/domain/merging/merge-texts';
import { fieldsOf, isRecord, type UnknownRecord } from '@/domain/unknown-value';
import type { EntityFields, FieldConflict } from './draft-record';

export interface Merged {
  /** Of a conflict, what the person sees for now. */
  readonly value: unknown;
  readonly conflict: boolean;
}

export interface MergedDraft {
  readonly desired: EntityFields;
  readonly conflicts: Readonly<Record<string, FieldConflict>>;
}

/** Merges the fields that the person changed; those of the others are left out. */
export function mergeEntityDraft(base: EntityFields, server: EntityFields, desired: EntityFields): MergedDraft {
  const merged = Object.keys(desired).map((field) => {
    const sides = [ownValue(base, field), ownValue(server, field), desired[field]] as const;
    return { field, sides, ...mergeField(field, ...sides) };
  });
  return {
    desired: Object.fromEntries(merged.map(({ field, value }) => [field, value])),
    conflicts: Object.fromEntries(
      merged.filter(({ conflict }) => conflict).map(({ field, sides }) => [field, fieldConflict(...sides)]),
    ),
  };
}

/** Merges one field. In long texts the changes of both sides hold; of any other value only one can. */
function mergeField(field: string, base: unknown, server: unknown, desired: unknown): Merged {
  const merged = mergeDraftValue(base, server, desired);
  const texts = [base ?? '', server ?? '', desired ?? ''];
  if (!merged.conflict || !areTexts(texts) || !isJoined(field, texts)) return merged;
  const joined = mergeTexts(...texts);
  return joined === null ? merged : settled(joined);
}

/** The text of a note; that of a task or a card from the second line on. */
function isJoined(field: string, texts: readonly string[]): boolean {
  return field === 'content' || (['body', 'note'].includes(field) && texts.some((text) => text.trim().includes('\n')));
}

function areTexts(values: readonly unknown[]): values is [base: string, server: string, desired: string] {
  return values.every((value) => typeof value === 'string');
}

export function fieldConflict(base: unknown, server: unknown, desired: unknown): FieldConflict {
  return { base: base ?? null, server: server ?? null, desired: desired ?? null };
}

export function mergeDraftValue(base: unknown, server: unknown, desired: unknown): Merged {
  const start = base ?? emptyFor(server, desired);
  if (entityValuesEqual(server ?? null, desired ?? null)) return settled(desired);
  if (entityValuesEqual(start, server ?? null)) return settled(desired);
  if (entityValuesEqual(start, desired ?? null)) return settled(server);
  if (Array.isArray(start) && Array.isArray(server) && Array.isArray(desired))
    return mergeLists(start, server, desired);
  if (isRecord(start) && isRecord(server) && isRecord(desired)) return mergeRecords(start, server, desired);
  return { value: desired, conflict: true };
}

const settled = (value: unknown): Merged => ({ value, conflict: false });

function emptyFor(server: unknown, desired: unknown): unknown {
  if (Array.isArray(server) && Array.isArray(desired)) return [];
  return isRecord(server) && isRecord(desired) ? {} : null;
}

function mergeLists(base: readonly unknown[], server: readonly unknown[], desired: readonly unknown[]): Merged {
  const [theirs, ours] = [byIdentity(server), byIdentity(desired)];
  // Lists of records have an order that people choose; texts keep the one that the server gives them.
  const isOrdered = desired.some((element) => typeof element === 'object' && element !== null);
  const order = isOrdered ? [...ours.keys(), ...theirs.keys()] : [...theirs.keys(), ...ours.keys()];
  const { members, conflict } = mergeMembers(byIdentity(base), theirs, ours, order);
  return { value: members.map(([, element]) => element), conflict };
}

function mergeRecords(base: UnknownRecord, server: UnknownRecord, desired: UnknownRecord): Merged {
  const order = [...Object.keys(desired), ...Object.keys(server)];
  const { members, conflict } = mergeMembers(byName(base), byName(server), byName(desired), order);
  return { value: Object.fromEntries(members), conflict };
}

type Members = ReadonlyMap<string, unknown>;

/**
 * Merges members by key. What one side added stays; what one side removed goes, unless the other changed it: then the
 * person decides.
 */
function mergeMembers(before: Members, theirs: Members, ours: Members, order: readonly string[]) {
  const merged = [...new Set(order)].flatMap((key): readonly (readonly [string, Merged])[] => {
    if (theirs.has(key) && ours.has(key)) {
      return [[key, mergeDraftValue(before.get(key), theirs.get(key), ours.get(key))]];
    }
    const left = theirs.has(key) ? theirs.get(key) : ours.get(key);
    if (!before.has(key)) return [[key, settled(left)]];
    return entityValuesEqual(before.get(key), left) ? [] : [[key, { value: left, conflict: true }]];
  });
  return {
    members: merged.map(([key, { value }]) => [key, value] as const),
    conflict: merged.some(([, { conflict }]) => conflict),
  };
}

function byName(record: UnknownRecord): Members {
  return new Map(Object.entries(record));
}

function byIdentity(list: readonly unknown[]): Members {
  return new Map(list.map((element) => [elementIdentityKey(element), element]));
}

/** The key by which an element of a list is known again after its other members changed. */
export function elementIdentityKey(element: unknown): string {
  if (!isRecord(element)) return JSON.stringify(element ?? null);
  if (Object.hasOwn(element, 'id')) return JSON.stringify([element['id'], element['type'] ?? null]);
  return JSON.stringify(Object.hasOwn(element, 'storageId') ? element['storageId'] : element);
}

export function entityValuesEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b)) return false;
    return a.length === b.length && a.every((element, index) => entityValuesEqual(element, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  const names = Object.keys(a);
  return (
    names.length === Object.keys(b).length &&
    names.every((name) => Object.hasOwn(b, name) && entityValuesEqual(a[name], b[name]))
  );
}

// Lists that several windows of one device change before anything is sent

/** A list, or a record of lists: a checklist's open and done items. */
export function isListLike(value: unknown): boolean {
  if (Array.isArray(value)) return true;
  return isRecord(value) && Object.keys(value).length > 0 && Object.values(value).every(Array.isArray);
}

export function emptyListLike(value: unknown): unknown {
  return isRecord(value) ? Object.fromEntries(Object.keys(value).map((name) => [name, []])) : [];
}

export function isEmptyListLike(value: unknown): boolean {
  const lists = isRecord(value) ? Object.values(value) : [value];
  return isListLike(value) && lists.every((list) => Array.isArray(list) && list.length === 0);
}

/** Undefined for a field that holds no list. */
export function mergeListField(base: unknown, server: unknown, desired: unknown): unknown {
  const given = [base, server, desired].filter((value) => value != null);
  const shape = given.find(isListLike);
  if (shape === undefined || !given.every(isListLike)) return undefined;
  const empty = emptyListLike(shape);
  const { value } = mergeDraftValue(base ?? empty, server ?? empty, desired ?? empty);
  return desired == null && isEmptyListLike(value) ? null : value;
}

// Metadata, which rows nest and drafts keep flat, so that each member merges by itself

const METADATA = 'metadata.';

export function flattenEntityMetadata(row: UnknownRecord): EntityFields {
  const { metadata, ...fields } = row;
  const members = Object.entries(fieldsOf(metadata));
  return { ...fields, ...Object.fromEntries(members.map(([name, value]) => [METADATA + name, value])) };
}

/** The row fields again, with those members of the current row's metadata that the fields don't name. */
export function unflattenEntityMetadata(fields: EntityFields, current: UnknownRecord): UnknownRecord {
  const entries = Object.entries(fields);
  const changed = entries.filter(([name]) => name.startsWith(METADATA));
  const others = Object.fromEntries(entries.filter(([name]) => !name.startsWith(METADATA)));
  if (changed.length === 0) return others;
  const metadata = new Map(Object.entries(fieldsOf(current['metadata'])));
  for (const [name, value] of changed) {
    if (value === null) metadata.delete(name.slice(METADATA.length));
    else metadata.set(name.slice(METADATA.length), value);
  }
  return { ...others, metadata: Object.fromEntries(metadata) };
}

/** Undefined for what isn't a member of its own, such as "constructor". */
function ownValue(fields: EntityFields, field: string): unknown {
  return Object.hasOwn(fields, field) ? fields[field] : undefined;
}
