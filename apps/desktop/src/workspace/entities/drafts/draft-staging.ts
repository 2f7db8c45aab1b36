/**
 * Puts an edit into the entity's draft, before anything is sent. Windows of one device share the draft: their lists are
 * merged element by element, a short value is the one written last, and a text is never typed over by somebody who hasn't
 * seen it.
 */
import { isRecord } from '@/domain/unknown-value';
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
import { DRAFTS_WINDOW_ID, updateDraftRecord } from './draft-storage';
import { isListLike, mergeDraftValue, mergeListField } from './draft-merge';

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

export interface DraftEdit {
  readonly patch: EntityFields;
  /** What this window held when the edit came. */
  readonly snapshot: EntitySnapshot;
  readonly meta: readonly unknown[];
  /** False keeps it on this device until a later edit of the same channel is submitted. */
  readonly submitted?: boolean;
  /** In which it was written: the time from opening a text to leaving it. By default the life of this window. */
  readonly sitting?: string | undefined;
}

/** Edits that are not on disk yet, by draft key, then by channel and sitting. One whose write failed waits for a retry. */
const pending = new Map<string, Map<string, DraftEdit & { readonly name: string }>>();
const inFlight = new Map<string, Set<Promise<unknown>>>();
/** In which somebody wrote here. */
const ownSittings = new Set<string>();
let begun = 0;

/** Grows with every edit that begins to be staged. */
export function countStagings(): number {
  return begun;
}

/** True when the field was written last in this window. */
export function isWrittenHere({ writers }: DraftChannel, field: string): boolean {
  return ownSittings.has(writers?.[field] ?? '');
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
  for (const { name, ...edit } of pending.get(key)?.values() ?? []) await stageEntityDraft(entity, name, edit);
}

/** Gives the name of the channel that took the edit, once it is on disk. */
export function stageEntityDraft(
  entity: EntityRef,
  name: string,
  edit: DraftEdit,
  key: string = draftKeyOf(entity),
): Promise<string> {
  begun += 1;
  ownSittings.add(edit.sitting ?? DRAFTS_WINDOW_ID);
  const waiting = pending.get(key) ?? new Map<string, DraftEdit & { readonly name: string }>();
  const slot = lineOf(name, edit);
  const staging = { ...joined(waiting.get(slot), edit), name };
  pending.set(key, waiting.set(slot, staging));

  const write = updateDraftRecord(key, (record) => stageInto(record, name, staging)).then(
    (line) => {
      if (waiting.get(slot) === staging) waiting.delete(slot);
      return line;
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
function joined(earlier: DraftEdit | undefined, later: DraftEdit): DraftEdit {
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
    meta: joinedMeta(earlier.meta, later.meta),
    patch: { ...earlier.patch, ...later.patch },
    snapshot: { ...later.snapshot, fields, unknownFields },
  };
}

/** The arguments of one call that asks for all: a rename keeps what came with the text before it. */
function joinedMeta(earlier: readonly unknown[], later: readonly unknown[]): readonly unknown[] {
  const longer = earlier.length > later.length ? earlier : later;
  return longer.map((_, index) => {
    const [before, now] = [earlier[index], later[index]];
    return isRecord(before) && isRecord(now) ? { ...before, ...now } : (now ?? before);
  });
}

function stageInto(record: EntityDraftRecord, name: string, edit: DraftEdit): string {
  const line = channelFor(record, name, edit);
  record.counter += 1;
  record.windowId = DRAFTS_WINDOW_ID;
  const channel = record.channels[line] ?? emptyChannel(edit.meta, record.counter);
  record.channels[line] = channel;
  channel.counter = record.counter;
  channel.windowId = DRAFTS_WINDOW_ID;
  channel.revision ??= edit.snapshot.revision;
  channel.meta = joinedMeta(channel.meta, edit.meta);
  channel.submitted = edit.submitted ?? true;
  for (const [field, value] of Object.entries(edit.patch)) stageField(channel, field, value ?? null, edit);
  if (!channel.conflicts) delete channel.rejection;
  forgetAnswered(record, name, line, edit.patch);
  return line;
}

/** Whoever writes a field again has decided, also where the question came up in another sitting. */
function forgetAnswered({ channels }: EntityDraftRecord, name: string, taken: string, patch: EntityFields): void {
  for (const [line, channel] of Object.entries(channels)) {
    if (line === taken || !isLineOf(line, name)) continue;
    for (const field of Object.keys(patch)) {
      if (!channel.conflicts?.[field]) continue;
      setConflict(channel, field, undefined);
      channel.desired = withField(channel.desired, field, undefined);
    }
    if (Object.keys(channel.desired).length === 0) delete channels[line];
  }
}

export function emptyChannel(meta: readonly unknown[], counter: number): DraftChannel {
  return { base: {}, desired: {}, revision: null, counter, windowId: DRAFTS_WINDOW_ID, submitted: true, meta };
}

/**
 * The channel that takes the edit. It is one of the sitting's own where it would type over a text that was left unsent and
 * that the person doesn't see: one from another window, or from before the last start. The sync then treats both as it does
 * the texts of two devices.
 */
function channelFor({ channels }: EntityDraftRecord, name: string, edit: DraftEdit): string {
  const own = lineOf(name, edit);
  return channels[own] || WRITTEN_FIELDS.some((field) => typesOver(channels[name], field, edit)) ? own : name;
}

const lineOf = (name: string, { sitting = DRAFTS_WINDOW_ID }: DraftEdit) => `${name}@${sitting}`;

/** True for the channel of that name, and for those that single sittings have beside it. */
export function isLineOf(line: string, name: string): boolean {
  return line === name || line.startsWith(`${name}@`);
}

function typesOver(channel: DraftChannel | undefined, field: string, edit: DraftEdit): boolean {
  const { patch, snapshot, sitting = DRAFTS_WINDOW_ID } = edit;
  const unsent = channel?.desired[field];
  if (typeof unsent !== 'string' || !Object.hasOwn(patch, field) || patch[field] === unsent) return false;
  // The text is kept beside already, and what is written now is the person's answer.
  if (channel?.conflicts?.[field]) return false;
  const isSeen = snapshot.fields[field] === unsent && !snapshot.unknownFields?.includes(field);
  return !isSeen && channel?.writers?.[field] !== sitting;
}

function stageField(channel: DraftChannel, field: string, value: unknown, edit: DraftEdit): void {
  const { snapshot, sitting = DRAFTS_WINDOW_ID } = edit;
  const conflict = channel.conflicts?.[field];
  const isNew = conflict !== undefined || !Object.hasOwn(channel.desired, field);
  const view = snapshot.unknownFields?.includes(field) ? undefined : (snapshot.fields[field] ?? null);
  const before = channel.desired[field];
  const expected = expectedValue(channel, field, view);
  const merged = isNew || expected === undefined ? undefined : mergeListField(expected, before, value);
  if (isNew) {
    // Without a revision nothing is known of the server's row, and the sync starts from what it finds there.
    const start = snapshot.revision === null ? undefined : view;
    const isNewer = (snapshot.revision ?? 0) > (channel.revision ?? 0);
    channel.base = withField(channel.base, field, isNewer ? start : (conflict?.server ?? start));
  }
  channel.desired = withField(channel.desired, field, merged === undefined ? value : merged);
  channel.writers = withField(channel.writers, field, sitting);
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
