/**
 * Puts an edit into the entity's draft, before anything is sent. Windows of one device share the draft: their lists are
 * merged element by element, a short value is the one written last, and a text is never typed over by somebody who hasn't
 * seen it: an edit says out of which text it grew.
 */
import { isRecord, trimmedText } from '@/domain/unknown-value';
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
  /**
   * Out of which text each written one grew, the first one first. Without it, whoever wrote last in the same sitting counts as
   * somebody who has seen what stands there.
   */
  readonly basis?: TextBasis | undefined;
  /** True for a channel that holds the answer to this very edit. Then nothing is staged. */
  readonly isRepeated?: ((channel: DraftChannel | undefined) => boolean) | undefined;
}

export type TextBasis = Readonly<Record<string, readonly unknown[]>>;

/** Edits that are not on disk yet, by draft key, then by channel and sitting. One whose write failed waits for a retry. */
const pending = new Map<string, Map<string, DraftEdit & { readonly name: string }>>();
const inFlight = new Map<string, Set<Promise<unknown>>>();
/** In which somebody wrote here. */
const ownSittings = new Set<string>();
let begun = 0;

/** Hears when the edits that aren't on disk yet change. */
let hearPending: (key: string) => void = () => undefined;

export function registerPendingReader(reader: typeof hearPending): void {
  hearPending = reader;
}

/** The edits that aren't on disk yet, in the order in which they came. */
export function pendingEdits(key: string): readonly (DraftEdit & { readonly name: string })[] {
  return [...(pending.get(key)?.values() ?? [])];
}

/** Grows with every edit that begins to be staged. */
export function countStagings(): number {
  return begun;
}

/** True when the field was written last in this window. */
export function isWrittenHere({ writers }: DraftChannel, field: string): boolean {
  return ownSittings.has(writers?.[field] ?? '');
}

/**
 * For an entity that lies in the archive or the trash: true for a text of somebody who doesn't know that. They never look there before
 * it is emptied. Without a channel nothing waits any more, because the text is in a note by now.
 */
export function isWrittenUnawares(channel: DraftChannel | undefined, field: string, hasLeftHere: boolean): boolean {
  if (!channel) return !hasLeftHere;
  return channel.desired[field] !== undefined && !(hasLeftHere && isWrittenHere(channel, field));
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
  for (const { name, ...edit } of pendingEdits(key)) await stageEntityDraft(entity, name, edit);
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
  hearPending(key);

  const write = updateDraftRecord(key, (record) => stageInto(record, name, staging)).then(
    (line) => {
      if (waiting.get(slot) === staging) waiting.delete(slot);
      hearPending(key);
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
    basis: later.basis && { ...earlier.basis, ...joinedBasis(earlier, later.basis) },
  };
}

/**
 * The texts from which an edit started. One that went on with the text of an earlier edit started where that one did,
 * too.
 */
function joinedBasis({ basis, patch }: DraftEdit, later: TextBasis): TextBasis {
  const from = (field: string, texts: readonly unknown[]) =>
    texts.includes(patch[field]) ? [...(basis?.[field] ?? []), ...texts] : texts;
  return Object.fromEntries(Object.entries(later).map(([field, texts]) => [field, from(field, texts)]));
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
  const repeated = Object.keys(record.channels).find(
    (line) => isLineOf(line, name) && edit.isRepeated?.(record.channels[line]),
  );
  if (repeated) return repeated;
  const line = channelFor(record, name, edit);
  record.counter += 1;
  record.windowId = DRAFTS_WINDOW_ID;
  const title = trimmedText(edit.snapshot.fields['title']) || trimmedText(edit.snapshot.fields['name']);
  if (title) record.title = title;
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

/** Ends the open questions about fields that were written again, also those from another sitting. */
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
function channelFor({ channels, counter }: EntityDraftRecord, name: string, edit: DraftEdit): string {
  const own = lineOf(name, edit);
  const grownFrom = Object.keys(channels).find((line) => isLineOf(line, name) && goesOnWith(channels[line], edit));
  const isFree = (line: string) => !WRITTEN_FIELDS.some((field) => typesOver(channels[line], field, edit));
  return (
    grownFrom ?? [...(channels[own] ? [own] : []), name].find(isFree) ?? (channels[own] ? `${own}.${counter}` : own)
  );
}

const lineOf = (name: string, { sitting = DRAFTS_WINDOW_ID }: DraftEdit) => `${name}@${sitting}`;

/** True for the channel of that name, and for those that single sittings have beside it. */
export function isLineOf(line: string, name: string): boolean {
  return line === name || line.startsWith(`${name}@`);
}

/** The channel's name without the sitting. A field's key may hold an "@", too, but then inside of JSON. */
export function nameOfLine(line: string): string {
  return line.replace(/@[^@\]]*$/, '');
}

/** True where the edit says that it grew out of the unsent text of this channel. */
function goesOnWith(channel: DraftChannel | undefined, { basis = {} }: DraftEdit): boolean {
  return Object.entries(basis).some(([field, texts]) => {
    const unsent = channel?.desired[field];
    return typeof unsent === 'string' && texts.includes(unsent);
  });
}

function typesOver(channel: DraftChannel | undefined, field: string, edit: DraftEdit): boolean {
  const { patch, snapshot, basis, sitting = DRAFTS_WINDOW_ID } = edit;
  const unsent = channel?.desired[field];
  if (typeof unsent !== 'string' || !Object.hasOwn(patch, field) || patch[field] === unsent) return false;
  // The text is kept beside already, and what is written now is the person's answer.
  if (channel?.conflicts?.[field]) return false;
  if (basis) return !basis[field]?.includes(unsent);
  const isSeen = snapshot.fields[field] === unsent && !snapshot.unknownFields?.includes(field);
  return !isSeen && channel?.writers?.[field] !== sitting;
}

/** The wanted fields, without those in conflict, on which only the person can decide. */
export function openFields({ desired, conflicts = {} }: DraftChannel): EntityFields {
  return Object.fromEntries(Object.entries(desired).filter(([field]) => !Object.hasOwn(conflicts, field)));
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
    const start = startOf(field, view, edit);
    const isNewer = (snapshot.revision ?? 0) > (channel.revision ?? 0);
    const isRestored = conflict !== undefined && isNewer && view === conflict.desired;
    const base = conflict && !isRestored ? startOfAnswer(conflict, start, isNewer, edit.basis?.[field]) : start;
    channel.base = withField(channel.base, field, base);
  }
  channel.desired = withField(channel.desired, field, merged === undefined ? value : merged);
  channel.writers = withField(channel.writers, field, sitting);
  setConflict(channel, field, undefined);

  const isList = [expected, before, value].some(isListLike);
  const lists = withField(channel.staged?.[DRAFTS_WINDOW_ID], field, isList ? { value, view } : undefined);
  channel.staged = withField(channel.staged, DRAFTS_WINDOW_ID, Object.keys(lists).length > 0 ? lists : undefined);
}

/**
 * The value from which the edit of a field began: the cloud's, or the text that the writer had before them if the
 * cloud's has changed since. Blanks around a text don't count, because the cloud may have cut them off.
 */
function startOf(field: string, view: unknown, { basis, snapshot }: DraftEdit): unknown {
  // Without a revision nothing is known of the server's row, and the sync starts from what it finds there.
  const known = snapshot.revision === null ? undefined : view;
  const texts = (basis?.[field] ?? []).filter((text) => typeof text === 'string');
  // An older one would count what the cloud has of the edit already as somebody else's.
  const isSeen = known !== undefined && texts.some((text) => text.trim() === trimmedText(known));
  return isSeen ? known : (texts[0] ?? known);
}

/** The same for a field in which the person had been refused. */
function startOfAnswer(
  { base, server, desired }: FieldConflict,
  start: unknown,
  isNewer: boolean,
  texts: readonly unknown[] | undefined,
): unknown {
  // The server never had the refused text, so what stands there instead would count as changed since.
  if (texts?.includes(desired)) return base;
  const isAnswer = !isNewer && texts?.includes(server) !== false;
  return isAnswer ? (server ?? start) : start;
}

/**
 * The value that this window expects in a field: the list that it wrote last, brought up to the server's present one.
 */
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
