/**
 * Sends what an entity's draft holds. Each pass reads the server and takes a line of edits one step further, on disk first, so
 * that a page that ends at any moment leaves a draft from which the next one goes on. Edits may be staged all the while: nothing
 * is settled that changed since it was read.
 *
 *     staged      what the person wants, and the server's values from which they started
 *       ↓ merged with what the server holds now; where nothing differs, the line is settled
 *       ↓ both sides changed one field: "conflict"
 *     prepared    the write lies on disk with its id, so that a retry is the same write
 *       ↓ sent, and the server has it: settled, save for what was staged meanwhile
 *       ↓ the server has changed meanwhile: "staged"
 *       ↓ the line is cut: still "prepared", until the next retry
 *       ↓ the server won't have it: what was chosen ends, and texts are "staged" again
 *       ↓ the server turns it down for good: "conflict"; it is too large: "refused"
 *     conflict    the person decides
 *     refused     waits until the person changes it
 */
import { fieldsOf, type UnknownRecord } from '@/domain/unknown-value';
import { isUnansweredCall } from '@/foundation/cloud/backend/backend-retry';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { EntityRevisionError } from '../entity-revision-error';
import { customFieldDraftAdapter } from './custom-field-drafts';
import { draftAdapterOf, type EntityDraftAdapter } from './draft-adapters';
import {
  EntityConflictError,
  refusalError,
  refusalNotice,
  reportOnce,
  reportRefusal,
  tooLargeError,
} from './draft-failures';
import { draftKeyOf, requireDraftOwner } from './draft-key';
import type {
  DraftChannel,
  EntityDraftRecord,
  EntityFields,
  EntityRef,
  EntitySnapshot,
  SendingWrite,
} from './draft-record';
import { countStagings, openFields, setConflict, stagingsSettled, withField, WRITTEN_FIELDS } from './draft-staging';
import { readDraftRecord, updateDraftRecord, withDraftLock } from './draft-storage';
import { isEntityGone, keepGoneEdits } from './draft-gone-copy';
import { entityValuesEqual, fieldConflict, type MergedDraft, mergeEntityDraft } from './draft-merge';
import { importLegacyEntityEdits } from './legacy-drafts';
import { keepLongTexts } from './long-texts';
import { tellSaved } from './saved-edits';

/** The notification's offer to send what is left: `retryEntityDrafts` answers it. */
export const RETRY_ACTION = 'retry-entity-edits';

/** What was saved, by channel. */
export type DraftResults = ReadonlyMap<string, unknown>;

interface Sync {
  readonly entity: EntityRef;
  readonly key: string;
  readonly results: Map<string, unknown>;
  /** What only the person can resolve. Everything else is sent before it is told. */
  readonly failures: unknown[];
}

/** One line of edits on its way. */
interface Line {
  readonly name: string;
  readonly channel: DraftChannel;
  readonly adapter: EntityDraftAdapter;
}

const running = new Map<string, Promise<DraftResults>>();

/** Sends the entity's draft, or joins the sync that does so already. Among all windows one runs at a time. */
export function syncEntityDraft(entity: EntityRef): Promise<DraftResults> {
  const key = draftKeyOf(entity);
  const joined = running.get(key);
  if (joined) return joined;
  const sync: Sync = { entity, key, results: new Map(), failures: [] };
  const end = () => running.delete(key);
  // Forgotten before the lock is free: who comes after the last look at the draft needs a sync of its own.
  const run = withDraftLock(`sync:${key}`, () => syncAll(sync).finally(end)).catch((failure: unknown) => {
    end();
    reportOnce('entity.desired.sync', failure, isUnansweredCall(failure) ? { actionId: RETRY_ACTION } : undefined);
    throw failure;
  });
  running.set(key, run);
  return run;
}

async function syncAll(sync: Sync): Promise<DraftResults> {
  const { entity, key, results, failures } = sync;
  await importLegacyEntityEdits(entity, key);
  for (;;) {
    await stagingsSettled(key);
    const stagings = countStagings();
    const record = await readDraftRecord(key);
    // What is sent now goes out in the name of whoever is here.
    requireDraftOwner(sync.entity, sync.key);
    const next = Object.entries(record.channels).find(([, channel]) => isSendable(channel));
    if (next) {
      await syncChannel(sync, ...next);
    } else if (stagings === countStagings()) {
      if (results.size === 0 && failures.length === 0) failures.push(...waitingFailures(key, record));
      if (failures.length > 0) throw failures[0];
      return results;
    }
  }
}

/** True while something can be sent without the person. */
export function isSendable(channel: DraftChannel): boolean {
  return channel.submitted && !isHeld(channel) && Object.keys(openFields(channel)).length > 0;
}

/** Refused as too large, and not changed since. */
function isHeld({ refused, desired }: DraftChannel): boolean {
  return refused !== undefined && entityValuesEqual(refused.desired, desired);
}

/** Why nothing could be sent. */
function waitingFailures(key: string, { channels }: EntityDraftRecord): unknown[] {
  const submitted = Object.entries(channels).filter(([, channel]) => channel.submitted);
  return [
    ...submitted.flatMap(([, { conflicts, rejection, meta }]) =>
      conflicts && !rejection ? [new EntityConflictError(conflicts, meta)] : [],
    ),
    ...submitted.flatMap(([name, channel]) =>
      channel.refused && isHeld(channel) ? [refusalError(key, name, channel.refused)] : [],
    ),
  ];
}

async function syncChannel(sync: Sync, name: string, channel: DraftChannel): Promise<void> {
  const { entity, key } = sync;
  const adapter = isOfField(name) ? customFieldDraftAdapter : draftAdapterOf(entity.type);
  if (!adapter) throw new Error(translateNow('draftState.openEntity'));
  const line = { name, channel, adapter };
  const { sending } = channel;
  try {
    // It says on which state it is based, and the server compares.
    if (sending && isComplete(sending)) return await send(sync, line, sending);
    const remote = await adapter.read(entity.id, channel);
    requireDraftOwner(sync.entity, sync.key);
    const counted = countedElsewhere(line, remote);
    if (counted.length > 0) await drop(sync, line, counted);
    else if (sending) await askAboutAll(sync, name, remote);
    else await prepare(sync, line, remote);
  } catch (failure) {
    requireDraftOwner(sync.entity, sync.key);
    if (!isEntityGone(failure, entity.type)) throw failure;
    await keepGoneEdits(entity, key, draftAdapterOf(entity.type)?.current(entity.id).fields);
  }
}

const isOfField = (name: string) => name.startsWith('property:');

/** Fields that the app counts, and that changed on the server, too: nobody could say which count is right. */
function countedElsewhere({ channel, adapter }: Line, { fields }: EntitySnapshot): readonly string[] {
  if (!adapter.isCounted) return [];
  const isMoved = (field: string) =>
    Object.hasOwn(channel.base, field) && !entityValuesEqual(channel.base[field] ?? null, fields[field] ?? null);
  return Object.keys(openFields(channel)).filter((field) => adapter.isCounted?.(field) && isMoved(field));
}

/** The server's values hold. */
function drop(sync: Sync, { name, channel }: Line, fields: readonly string[]): Promise<void> {
  return changeChannel(sync, name, (current) => {
    if (current.counter !== channel.counter) return;
    for (const field of fields) {
      current.desired = withField(current.desired, field, undefined);
      current.base = withField(current.base, field, undefined);
    }
  });
}

/** False for a write that an earlier version of the app left in its own form. */
function isComplete(write: Partial<SendingWrite>): boolean {
  return [write.id, write.patch, write.remote, write.source, write.meta].every((member) => member !== undefined);
}

/** Lets the person decide on each field of a write of which nobody knows whether it arrived. */
function askAboutAll(sync: Sync, name: string, remote: EntitySnapshot): Promise<void> {
  return changeChannel(sync, name, (channel) => {
    for (const [field, value] of Object.entries(channel.desired)) {
      setConflict(channel, field, fieldConflict(channel.base[field], remote.fields[field], value));
    }
    delete channel.sending;
    if (channel.conflicts) sync.failures.push(new EntityConflictError(channel.conflicts, channel.meta));
  });
}

/** Merges, and puts the write that follows from it on disk. The next pass sends it. */
async function prepare(sync: Sync, line: Line, remote: EntitySnapshot): Promise<void> {
  const { name, channel, adapter } = line;
  const merged = adapter.isLatestRight ? latestOf(channel, remote) : mergeWith(channel, remote);
  const { server, desired, conflicts } = merged;
  if (Object.keys(conflicts).length > 0) return keepBeside(sync, line, remote, merged);

  const patch = Object.fromEntries(
    Object.entries(desired).filter(([field, value]) => !entityValuesEqual(value, server[field])),
  );
  const write = { patch, remote, desired, meta: channel.meta, source: channel.desired, revision: remote.revision };
  if (Object.keys(patch).length === 0) {
    adapter.take?.(sync.entity.id, remote);
    sync.results.set(name, adapter.unchanged ? adapter.unchanged(remote) : remote.fields);
    return changeChannel(sync, name, (current) => settle(current, write, remote));
  }
  await changeChannel(sync, name, (current) => {
    if (current.counter === channel.counter) current.sending = { ...write, id: crypto.randomUUID() };
  });
}

interface MergedChannel extends MergedDraft {
  /** What the server holds of the fields that were merged. */
  readonly server: EntityFields;
}

function mergeWith(channel: DraftChannel, remote: EntitySnapshot): MergedChannel {
  const { server, desired } = latestOf(channel, remote);
  return { server, ...mergeEntityDraft({ ...server, ...channel.base }, server, desired) };
}

/** The open fields as the person wants them, whatever the server holds. */
function latestOf(channel: DraftChannel, remote: EntitySnapshot): MergedChannel {
  const desired = openFields(channel);
  const server = Object.fromEntries(Object.keys(desired).map((field) => [field, remote.fields[field] ?? null]));
  return { server, desired, conflicts: {} };
}

async function send(sync: Sync, line: Line, write: SendingWrite): Promise<void> {
  const { type, id } = sync.entity;
  const { name, adapter } = line;
  let isTaken = false;
  try {
    const result = await adapter.write(id, write);
    isTaken = true;
    const confirmed = await adapter.confirm(id, write, result);
    if (!confirmed) throw new Error(translateNow('draftState.receiptUnchecked'));
    const operation = isOfField(name) ? fieldsOf(write.meta[0]) : undefined;
    tellSaved({ entity: sync.entity, key: sync.key, saved: confirmed, operation });
    sync.results.set(name, adapter.written ? adapter.written(result, confirmed) : result);
    await changeChannel(sync, name, (channel) => {
      if (channel.sending?.id !== write.id) return;
      settle(channel, write, confirmed);
      channel.meta = adapter.metaAfter?.(channel.meta, result) ?? channel.meta;
      delete channel.sending;
      delete channel.refused;
    });
  } catch (failure) {
    requireDraftOwner(sync.entity, sync.key);
    if (isEntityGone(failure, type)) throw failure;
    await takeBack(sync, line, write, failure, isTaken);
  }
}

const isWrittenText = (field: string, value: unknown) => WRITTEN_FIELDS.includes(field) && typeof value === 'string';

/** Ends the fields that are saved. Those that changed meanwhile go on from what was saved of them. */
function settle(channel: DraftChannel, write: Omit<SendingWrite, 'id'>, saved: EntitySnapshot): void {
  for (const [field, expected] of Object.entries(write.desired)) {
    const isAsExpected = isSameValue(saved.fields[field] ?? null, expected ?? null);
    if (isAsExpected && entityValuesEqual(channel.desired[field], write.source[field])) {
      channel.desired = withField(channel.desired, field, undefined);
      channel.base = withField(channel.base, field, undefined);
      continue;
    }
    // The person's text may lack what others wrote into the server's, and grew out of none of these.
    if (!isAsExpected && isWrittenText(field, expected)) continue;
    const start = isAsExpected ? write.source[field] : write.remote.fields[field];
    channel.base = withField(channel.base, field, start ?? null);
  }
  channel.revision = saved.revision;
}

/** The server may cut off blanks around a text. */
function isSameValue(one: unknown, other: unknown): boolean {
  const areTexts = typeof one === 'string' && typeof other === 'string';
  return areTexts ? one.trim() === other.trim() : entityValuesEqual(one, other);
}

/**
 * A write that failed: it is merged anew, left to the person, let go, or sent again as it is. `isTaken` when the server had it, and
 * only the receipt is missing.
 */
async function takeBack(
  sync: Sync,
  { name, adapter }: Line,
  write: SendingWrite,
  failure: unknown,
  isTaken: boolean,
): Promise<void> {
  const withdraw = (change: (channel: DraftChannel) => void = () => undefined) =>
    changeChannel(sync, name, (channel) => {
      if (channel.sending?.id !== write.id) return;
      delete channel.sending;
      change(channel);
    });
  if (failure instanceof EntityRevisionError) {
    // The next pass merges what changed meanwhile, so nobody needs to hear of it.
    logErrorOnly('entity.desired.write', failure);
    return withdraw();
  }
  if (adapter.rejected?.(failure)) {
    const rejection = tellRejection(sync, adapter, write.meta, failure);
    return withdraw((channel) => leaveToPerson(channel, write, rejection));
  }
  const refused = tooLargeError(failure);
  if (refused) {
    sync.failures.push(reportRefusal(sync.key, name, write.source, failure));
    return withdraw((channel) => {
      channel.refused = { desired: write.source, error: refused };
    });
  }
  if (!isTaken && adapter.isRefusal?.(failure)) {
    const chosen = Object.keys(write.patch).filter((field) => !isWrittenText(field, write.patch[field]));
    await withdraw((channel) => letGo(channel, write, chosen));
    if (chosen.length > 0) {
      // Without it, the server may take the texts.
      const { fields = {} } = draftAdapterOf(sync.entity.type)?.current(sync.entity.id) ?? {};
      reportOnce('entity.desired.write', failure, refusalNotice(failure, write.patch, write.remote.fields, fields));
      sync.failures.push(failure);
      return undefined;
    }
  }
  reportOnce('entity.desired.write', failure, { actionId: RETRY_ACTION });
  throw failure;
}

/** Ends what was refused, unless the person has chosen something else meanwhile. */
function letGo(channel: DraftChannel, { source }: SendingWrite, refused: readonly string[]): void {
  for (const field of refused) {
    if (!entityValuesEqual(channel.desired[field], source[field])) continue;
    channel.desired = withField(channel.desired, field, undefined);
    channel.base = withField(channel.base, field, undefined);
  }
}

/** Both sides changed the same field: the person's part is kept beside before the draft waits for a decision. */
async function keepBeside(
  sync: Sync,
  { name, channel, adapter }: Line,
  remote: EntitySnapshot,
  merged: MergedChannel,
): Promise<void> {
  const { id } = sync.entity;
  const { conflicts } = merged;
  try {
    await adapter.onConflict?.(id, { ...channel, conflicts: { ...channel.conflicts, ...conflicts } });
    if (!adapter.onConflict) await keepLongTexts(sync.entity, sync.key, conflicts, remote.fields);
  } catch (failure) {
    requireDraftOwner(sync.entity, sync.key);
    if (!adapter.rejected?.(failure)) throw failure;
    const rejection = tellRejection(sync, adapter, channel.meta, failure);
    const turnedDown = { patch: conflicts, source: channel.desired, remote };
    return changeChannel(sync, name, (current) => leaveToPerson(current, turnedDown, rejection));
  }
  // The server may have taken it after all.
  const now = adapter.onConflict ? await adapter.read(id, channel) : remote;
  const after = now === remote ? merged : mergeWith(channel, now);
  if (Object.keys(after.conflicts).length === 0) return;
  requireDraftOwner(sync.entity, sync.key);
  adapter.take?.(id, now);
  await changeChannel(sync, name, (current) => {
    if (current.counter !== channel.counter) return;
    for (const [field, value] of Object.entries(after.desired)) {
      current.desired = withField(current.desired, field, value ?? null);
      if (after.conflicts[field]) setConflict(current, field, after.conflicts[field]);
      else current.base = withField(current.base, field, after.server[field]);
    }
    current.revision = now.revision;
    sync.failures.push(new EntityConflictError(after.conflicts, channel.meta));
  });
}

/** Tells the person that the server turned a write down for good, and gives what is remembered of it. */
function tellRejection(sync: Sync, adapter: EntityDraftAdapter, meta: readonly unknown[], failure: unknown) {
  const rejection = adapter.rejection?.keep(failure, meta);
  reportOnce('entity.desired.write', failure, rejection && adapter.rejection?.notice(sync.entity.id));
  sync.failures.push(failure);
  return rejection;
}

/**
 * What was turned down waits for the person: the text, where there was one. The rest goes out again without it, and so does
 * what was written anew meanwhile.
 */
function leaveToPerson(
  channel: DraftChannel,
  { patch, source, remote }: Pick<SendingWrite, 'patch' | 'source' | 'remote'>,
  rejection: UnknownRecord | undefined,
): void {
  const texts = Object.keys(patch).filter((field) => WRITTEN_FIELDS.includes(field));
  const refused = texts.length > 0 ? texts : Object.keys(patch);
  const unchanged = refused.filter((field) => entityValuesEqual(channel.desired[field], source[field]));
  for (const field of unchanged) {
    setConflict(channel, field, fieldConflict(channel.base[field], remote.fields[field], channel.desired[field]));
  }
  channel.revision = remote.revision;
  if (rejection && unchanged.length === refused.length) channel.rejection = rejection;
}

/** Changes the channel if it is still there, and removes it once nothing is wanted any more. */
function changeChannel({ key }: Sync, name: string, change: (channel: DraftChannel) => void): Promise<void> {
  return updateDraftRecord(key, ({ channels }) => {
    const channel = channels[name];
    if (!channel) return;
    change(channel);
    if (Object.keys(channel.desired).length === 0) delete channels[name];
  });
}
