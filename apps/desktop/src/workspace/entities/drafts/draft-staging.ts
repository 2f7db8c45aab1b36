/**
 * Puts an edit into the entity's draft, before anything is sent. Windows of one device share the draft: their lists are
 * merged element by element, a short value is the one written last, and a text that another window wrote is never typed
 * over by a window that hasn't seen it.
 */
import { reportError } from '@/foundation/failures/report-error';
import { draftKeyOf } from './draft-key';
import type {
  DraftChannel,
  EntityDraftRecord,
  EntityFields,
  EntityRef,
  EntitySnapshot,
  FieldConflict,
} from './draft-record';
import { DRAFTS_WINDOW_ID, updateDraftRecord } from './entity-desired-storage';
import { isListLike, mergeDraftValue, mergeListField } from './entity-three-way';

/** Fields in which people write at length. Nobody could tell from a newer value what an older one said. */
export const WRITTEN_FIELDS = [
  'content',
  'body',
  'note',
  'value',
  'company',
  'email',
  'phone',
  'address',
  'lostReason',
];

interface Staging {
  readonly patch: EntityFields;
  /** What this window held when the first of the edits came. */
  readonly snapshot: EntitySnapshot;
  readonly meta: readonly unknown[];
  readonly submitted: boolean;
}

/** Edits that are not on disk yet, by draft key and channel. One whose write failed stays, for the next retry. */
const pending = new Map<string, Map<string, Staging>>();
const inFlight = new Map<string, Set<Promise<unknown>>>();
let begun = 0;

/** Grows with every edit that begins to be staged. */
export function countStagings(): number {
  return begun;
}

/** Resolves when no edit of this key is on its way to the disk. Failed ones have told their callers. */
export async function stagingsSettled(key: string): Promise<void> {
  for (;;) {
    const writes = [...(inFlight.get(key) ?? [])];
    if (writes.length === 0) return;
    await Promise.allSettled(writes);
  }
}

/** The keys with this prefix of which an edit couldn't be stored yet. */
export function pendingDraftKeys(prefix: string): string[] {
  return [...pending].filter(([key, waiting]) => key.startsWith(prefix) && waiting.size > 0).map(([key]) => key);
}

export async function restagePending(entity: EntityRef): Promise<void> {
  const key = draftKeyOf(entity);
  await stagingsSettled(key);
  for (const [name, { patch, snapshot, meta, submitted }] of pending.get(key) ?? []) {
    await stageEntityDraft(entity, name, patch, snapshot, meta, submitted);
  }
}

/** Gives the name of the channel that took the edit. */
export function stageEntityDraft(
  entity: EntityRef,
  name: string,
  patch: EntityFields,
  snapshot: EntitySnapshot,
  meta: readonly unknown[],
  submitted = true,
): Promise<string> {
  begun += 1;
  const key = draftKeyOf(entity);
  const waiting = pending.get(key) ?? new Map<string, Staging>();
  const staging = joined(waiting.get(name), { patch, snapshot, meta, submitted });
  pending.set(key, waiting.set(name, staging));

  const write = updateDraftRecord(key, (record) => stageInto(record, name, staging)).then(
    (channel) => {
      if (waiting.get(name) === staging) waiting.delete(name);
      return channel;
    },
    (error: unknown) => {
      reportError('entity.desired.draft', error);
      throw error;
    },
  );
  const writes = inFlight.get(key) ?? new Set();
  inFlight.set(key, writes.add(write));
  const end = () => writes.delete(write);
  write.then(end, end);
  return write;
}

/** Both edits as one, seen from where the earlier one began. */
function joined(earlier: Staging | undefined, later: Staging): Staging {
  if (!earlier) return later;
  const isEarlier = (field: string) => Object.hasOwn(earlier.patch, field);
  const known = Object.entries(earlier.snapshot.fields).filter(([field]) => isEarlier(field));
  const unknownFields = [
    ...(earlier.snapshot.unknownFields ?? []).filter(isEarlier),
    ...(later.snapshot.unknownFields ?? []).filter((field) => !isEarlier(field)),
  ];
  const fields = { ...later.snapshot.fields, ...Object.fromEntries(known) };
  return {
    ...later,
    patch: { ...earlier.patch, ...later.patch },
    snapshot: { ...later.snapshot, fields, unknownFields },
  };
}

function stageInto(record: EntityDraftRecord, name: string, staging: Staging): string {
  const line = lineFor(record, name, staging);
  record.counter += 1;
  record.windowId = DRAFTS_WINDOW_ID;
  const channel = record.channels[line] ?? emptyChannel(staging);
  record.channels[line] = channel;
  channel.counter = record.counter;
  channel.windowId = DRAFTS_WINDOW_ID;
  channel.revision ??= staging.snapshot.revision;
  channel.meta = staging.meta;
  channel.submitted = staging.submitted;
  for (const [field, value] of Object.entries(staging.patch))
    stageField(channel, field, value ?? null, staging.snapshot);
  if (!channel.conflicts) delete channel.rejection;
  return line;
}

function emptyChannel({ meta, submitted }: Staging): DraftChannel {
  return { base: {}, desired: {}, revision: null, counter: 0, windowId: DRAFTS_WINDOW_ID, submitted, meta };
}

/**
 * The channel that takes the edit. It is one of this window's own where it would type over a text that another window, or
 * the page before its last start, left unsent: the sync then merges both, as it does with another device.
 */
function lineFor({ channels }: EntityDraftRecord, name: string, { patch, snapshot }: Staging): string {
  const own = `${name}@${DRAFTS_WINDOW_ID}`;
  if (channels[own]) return own;
  const answered = Object.keys(channels).find(
    (line) => isLineOf(line, name) && Object.keys(patch).some((field) => channels[line]?.conflicts?.[field]),
  );
  if (answered) return answered;
  return WRITTEN_FIELDS.some((field) => typesOver(channels[name], field, patch, snapshot)) ? own : name;
}

/** True for the channel of that name, and for those in which single windows write beside it. */
export function isLineOf(line: string, name: string): boolean {
  return line === name || line.startsWith(`${name}@`);
}

function typesOver(
  channel: DraftChannel | undefined,
  field: string,
  patch: EntityFields,
  { fields, unknownFields }: EntitySnapshot,
): boolean {
  const unsent = channel?.desired[field];
  if (typeof unsent !== 'string' || !Object.hasOwn(patch, field)) return false;
  const isOurs = channel?.writers?.[field] === DRAFTS_WINDOW_ID;
  const isSeen = fields[field] === unsent && !unknownFields?.includes(field);
  return !isOurs && !isSeen && patch[field] !== unsent;
}

function stageField(channel: DraftChannel, field: string, value: unknown, snapshot: EntitySnapshot): void {
  const conflict = channel.conflicts?.[field];
  const isNew = conflict !== undefined || !Object.hasOwn(channel.desired, field);
  const view = snapshot.unknownFields?.includes(field) ? undefined : (snapshot.fields[field] ?? null);
  const before = channel.desired[field];
  const expected = expectedValue(channel, field, view);
  const merged = isNew || expected === undefined ? undefined : mergeListField(expected, before, value);
  if (isNew) {
    // Without a revision nothing is known of the server's row, and the sync starts from what it finds there.
    const start = snapshot.revision === null ? undefined : view;
    channel.base = withField(channel.base, field, conflict?.server ?? start);
  }
  channel.desired = withField(channel.desired, field, merged === undefined ? value : merged);
  channel.writers = withField(channel.writers, field, DRAFTS_WINDOW_ID);
  setConflict(channel, field, undefined);

  const isList = [expected, before, value].some(isListLike);
  const lists = withField(channel.staged?.[DRAFTS_WINDOW_ID], field, isList ? { value, view } : undefined);
  channel.staged = withField(channel.staged, DRAFTS_WINDOW_ID, Object.keys(lists).length > 0 ? lists : undefined);
}

/** What this window takes the field to hold: the list that it wrote last, brought to the server's present one. */
function expectedValue(channel: DraftChannel, field: string, view: unknown): unknown {
  const written = channel.staged?.[DRAFTS_WINDOW_ID]?.[field];
  if (!written) return view;
  if (view === undefined || written.view === undefined) return written.value;
  return mergeDraftValue(written.view, view, written.value).value;
}

export function setConflict(channel: DraftChannel, field: string, conflict: FieldConflict | undefined): void {
  const conflicts = withField(channel.conflicts, field, conflict);
  if (Object.keys(conflicts).length > 0) channel.conflicts = conflicts;
  else delete channel.conflicts;
}

/** The fields with this one set, or without it where the value is undefined. */
export function withField<Value>(
  fields: Readonly<Record<string, Value>> = {},
  field: string,
  value: Value | undefined,
): Readonly<Record<string, Value>> {
  const { [field]: _, ...others } = fields;
  return value === undefined ? others : { ...others, [field]: value };
}
