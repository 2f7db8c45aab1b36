/** Chats and their messages as the cloud keeps them, and as the app knows them. */
import {
  finiteNumber,
  fieldsOf,
  listOf,
  nonEmptyTextOr,
  oneOf,
  textOrNull,
  textsOf,
  type UnknownRecord,
} from '@/domain/unknown-value';
import type { AssistantEngine } from '@/foundation/settings/values/assistant-model';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';
import type { AssistantMessage, AssistantTurnFailure } from '../note-chat/assistant-state';
import { contextFrom, incompleteFrom, sanitizeEngine } from '../note-chat/stored-state';
import { normalizeAssistantQuotes, trimLocalFolderMention } from '../quotes';
import { normalizeTurnRecord } from '../turn-record/compact-turn-record';
import { readStoredTurnRecord } from '../turn-record/expand-turn-record';

// Messages

/** Older backends refuse the extended fields, and some the failure alone. */
export function toAssistantChatMessageRecord(
  message: AssistantMessage,
  extended = true,
  failure = extended,
): UnknownRecord {
  // `turn` and `toolCallsRaw` share the stored field `toolCalls`. A turn that could be read is
  // written in its normalized form, otherwise the raw value goes back as it came, so that saving a
  // chat doesn't lose it.
  const { id, role, speaker, provider, text, model, visible, createdAt, context, quotes, turn, toolCallsRaw } = message;
  // Fields without a value are left out and not sent as undefined. The failure needs both flags:
  // with `extended` false it stays out, even when `failure` is true.
  return withoutUndefined({
    id,
    role,
    speaker,
    provider,
    text,
    model: model || undefined,
    visible,
    createdAt,
    ...(context && {
      contextSource: context.source,
      contextPreview: context.preview,
      contextChars: context.chars,
      contextFrom: context.from,
      contextTo: context.to,
    }),
    focusRefs: quotes && normalizeAssistantQuotes(quotes).map(trimLocalFolderMention).map(withoutUndefined),
    toolCalls: turn ? normalizeTurnRecord(turn) : toolCallsRaw,
    ...(extended && extendedFields(message)),
    ...(extended && failure && message.failure && { failure: failureRecord(message.failure) }),
  });
}

/**
 * Must name every field that `extendedFields` and `failureRecord` write. One that is missing here
 * would go to an older backend without a probe, and the refusal would reach the caller instead of
 * leading to a second try. An empty list of files doesn't count, as it isn't written either.
 */
export function needsExtendedFields({ incomplete, continuedFrom, files, failure }: AssistantMessage): boolean {
  return Boolean(incomplete ?? continuedFrom ?? failure) || Boolean(files?.length);
}

/**
 * Copies the known properties one by one, so that others which the app's objects may carry don't
 * get into the record, where a strict backend would refuse them.
 */
function extendedFields({ incomplete, continuedFrom, files }: AssistantMessage): UnknownRecord {
  return {
    incomplete: incomplete && { reason: incomplete.reason },
    continuedFrom: continuedFrom && { sessionId: continuedFrom.sessionId, messageId: continuedFrom.messageId },
    files: files?.length ? files.map(({ id, name, mime, size }) => ({ id, name, mime, size })) : undefined,
  };
}

/**
 * The `detail` of the failure isn't sent, which is why `failureFrom` fills in an empty one.
 */
function failureRecord({ notice, writesVerified, writesPending, draftId }: AssistantTurnFailure): UnknownRecord {
  return { notice, writesVerified, writesPending, ...(draftId && { draftId }) };
}

/**
 * Replaces what is missing or malformed instead of throwing, so that one bad message doesn't keep
 * a whole chat from opening. A message without a usable time gets the current one, which therefore
 * differs from one read to the next.
 */
function fromAssistantChatMessageRecord(value: unknown): AssistantMessage {
  const record = fieldsOf(value);
  const { model, toolCalls, continuedFrom, createdAt } = record;
  const { sessionId, messageId } = fieldsOf(continuedFrom);
  const context = chatContextFrom(record);
  const files = filesFrom(record['files']);
  const quotes = normalizeAssistantQuotes(record['focusRefs']);
  const failure = failureFrom(record['failure']);
  // When this finds no turn, the stored value is kept as `toolCallsRaw`, and
  // `toAssistantChatMessageRecord` writes it back.
  const turn = readStoredTurnRecord(toolCalls);
  return {
    id: textOrNull(record['id']) ?? '',
    role: oneOf(['user', 'assistant', 'system'], record['role'], 'user'),
    speaker: nonEmptyTextOr(record['speaker'], 'Assistant'),
    provider: nonEmptyTextOr(record['provider'], 'internal'),
    text: textOrNull(record['text']) ?? '',
    ...(typeof model === 'string' && { model }),
    createdAt: finiteNumber(createdAt) ?? Date.now(),
    visible: record['visible'] !== false,
    ...(context && { context }),
    ...incompleteFrom(record['incomplete']),
    ...(isText(sessionId) && isText(messageId) && { continuedFrom: { sessionId, messageId } }),
    ...(files.length > 0 && { files }),
    ...(failure && { failure }),
    ...(quotes.length > 0 && { quotes }),
    ...(turn ? { turn } : toolCalls != null && { toolCallsRaw: toolCalls }),
  };
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/**
 * The context is written as flat fields such as `contextPreview`, so the whole record goes to
 * `contextFrom`. A nested `context` that has neither a preview nor a source as text counts as
 * none.
 */
function chatContextFrom(record: UnknownRecord): AssistantMessage['context'] {
  const { preview, source } = fieldsOf(record['context']);
  const isEmpty = record['context'] != null && typeof preview !== 'string' && typeof source !== 'string';
  return isEmpty ? undefined : contextFrom(record);
}

/**
 * Drops an entry that lacks any of the four properties and keeps the others. A size of 0 and an
 * empty `mime` are accepted, an empty id or name isn't.
 */
function filesFrom(value: unknown): NonNullable<AssistantMessage['files']> {
  return listOf(value).flatMap((entry) => {
    const { id, name, mime, size } = fieldsOf(entry);
    const known = finiteNumber(size);
    return isText(id) && isText(name) && typeof mime === 'string' && known !== undefined
      ? [{ id, name, mime, size: known }]
      : [];
  });
}

function failureFrom(value: unknown): AssistantTurnFailure | undefined {
  // No failure at all gives undefined, but an empty object still counts as a failure, with both
  // counts at 0.
  if (typeof value !== 'object' || value === null) return undefined;
  const { notice, writesVerified, writesPending, draftId } = fieldsOf(value);
  // Whole and not negative: 2.7 becomes 2, while -1 and anything that isn't a finite number become
  // 0.
  const count = (writes: unknown) => Math.max(0, Math.floor(finiteNumber(writes) ?? 0));
  return {
    detail: '',
    notice: notice === true,
    writesVerified: count(writesVerified),
    writesPending: count(writesPending),
    ...(isText(draftId) && { draftId }),
  };
}

// Chats

export interface AssistantChatSummary {
  readonly id: string;
  /** Empty as long as nobody gave it one. */
  readonly title: string;
  readonly engine: AssistantEngine;
  readonly scope: ChatScope;
  /**
   * The entries are passed on unchecked, so whoever reads them must check their shape.
   */
  readonly mergedFrom: readonly unknown[];
  readonly mergedFromIds: readonly string[];
  /**
   * Comes from the record and isn't counted from the messages, so it can differ from the length of
   * a list that was loaded in part.
   */
  readonly messageCount: number;
  readonly preview: string;
  readonly archivedAt: number | null;
  readonly trashedAt: number | null;
  readonly purgeAt: number | null;
  readonly createdAt: number;
  readonly updatedAt: number;
  /** Where it was begun. */
  readonly origin: ChatOrigin;
  readonly contexts: readonly ChatContext[];
  /**
   * What the record says comes first. The dates decide just when it holds none of these three.
   */
  readonly lifecycleStatus: 'active' | 'archived' | 'trashed';
  readonly titleManuallySet: boolean;
  readonly titleSource: string;
  readonly revision: number;
  readonly legacyKey: string | null;
  readonly parentThreadId: string | null;
  readonly breadcrumb: string;
  /** A turn runs in it, on any device. */
  readonly generating: boolean;
  readonly turnStatus: 'idle' | 'generating' | 'awaiting_approval' | 'done' | 'error' | 'interrupted';
  readonly migrationStatus: string;
  readonly originStatus: string;
  readonly pinnedAt: number | null;
}

export interface AssistantChat extends AssistantChatSummary {
  readonly messages: readonly AssistantMessage[];
  readonly memory: string;
  readonly runtimeSessionId: string | null;
}

export interface ChatScope {
  readonly module?: string | null;
  /** The folder, project or flow. */
  readonly aggregatorId?: string | null;
  readonly aggregatorIcon?: string | null;
  readonly entityIds?: readonly string[];
}

/**
 * Here every field is present and null stands for unknown. `ChatSurface` makes them optional, so a
 * screen gives just what it knows.
 */
interface ChatPlace {
  readonly entityType: string | null;
  readonly entityId: string | null;
  readonly containerType: string | null;
  readonly containerId: string | null;
  readonly label: string | null;
}

interface ChatOrigin extends ChatPlace {
  readonly module: string | null;
  readonly createdAt: number;
}

export interface ChatContext extends ChatPlace {
  readonly role: 'primary' | 'attached';
  readonly module: string | null;
  readonly addedAt: number;
}

/** The screen from which a chat is begun. */
export interface ChatSurface extends Partial<ChatPlace> {
  readonly module?: string | null;
}

/**
 * Used for rows of a list as well as for whole chats. Nothing throws on a missing field: each gets
 * a neutral value, so a broken row shows up as a chat with an empty id or title and not as an
 * error.
 */
export function toAssistantChatSummary(value: unknown): AssistantChatSummary {
  const record = fieldsOf(value);
  const text = (name: string) => textOrNull(record[name]);
  const number = (name: string) => finiteNumber(record[name]);
  // Also stands in for `updatedAt` and the origin's time when those are missing. Unlike a message,
  // a chat without a time gets 0 and not the current one, so it doesn't pass for a new chat.
  const createdAt = number('createdAt') ?? 0;
  const [archivedAt, trashedAt] = [number('archivedAt') ?? null, number('trashedAt') ?? null];
  // The trash wins over the archive: a chat with both dates, say `archivedAt` 5 and `trashedAt` 9,
  // is `trashed`.
  const closed = trashedAt !== null ? 'trashed' : archivedAt !== null ? 'archived' : 'active';
  // Chats without an origin of their own take its module and container from the scope.
  // `originStatus` uses `||`, so an empty text becomes `ok` too, whereas the fields with `??` keep
  // an empty text if they are given one.
  return {
    id: text('id') ?? text('_id') ?? '',
    title: normalizeChatTitle(record['title']),
    engine: sanitizeEngine(record['engine']),
    scope: {
      module: text('scopeModule'),
      aggregatorId: text('scopeAggregatorId'),
      aggregatorIcon: text('scopeAggregatorIcon'),
      entityIds: textsOf(record['scopeEntityIds']),
    },
    mergedFrom: listOf(record['mergedFrom']),
    mergedFromIds: textsOf(record['mergedFromIds']),
    messageCount: number('messageCount') ?? 0,
    preview: text('preview') ?? '',
    archivedAt,
    trashedAt,
    purgeAt: number('purgeAt') ?? null,
    createdAt,
    updatedAt: number('updatedAt') ?? createdAt,
    origin: {
      module: text('originModule') ?? text('scopeModule'),
      entityType: text('originEntityType'),
      entityId: text('originEntityId'),
      containerType: text('originContainerType'),
      containerId: text('originContainerId') ?? text('scopeAggregatorId'),
      label: text('originLabel'),
      createdAt: number('originCreatedAt') ?? createdAt,
    },
    contexts: listOf(record['contexts']).map(contextOfChat),
    lifecycleStatus: oneOf(['archived', 'trashed', 'active'], record['lifecycleStatus'], closed),
    titleManuallySet: record['titleManuallySet'] === true,
    titleSource: text('titleSource') ?? 'legacy',
    revision: number('revision') ?? 0,
    legacyKey: text('legacyKey'),
    parentThreadId: text('parentThreadId'),
    breadcrumb: text('breadcrumb') ?? '',
    generating: record['generating'] === true,
    turnStatus: oneOf(
      ['idle', 'generating', 'awaiting_approval', 'done', 'error', 'interrupted'],
      record['turnStatus'],
      'idle',
    ),
    migrationStatus: text('migrationStatus') ?? 'none',
    originStatus: text('originStatus') || 'ok',
    pinnedAt: number('pinnedAt') ?? null,
  };
}

/**
 * Any role but `primary` is read as `attached`, so an unknown one can't make a context the main
 * one.
 */
function contextOfChat(value: unknown): ChatContext {
  const record = fieldsOf(value);
  const text = (name: string) => textOrNull(record[name]);
  return {
    role: record['role'] === 'primary' ? 'primary' : 'attached',
    module: text('module'),
    entityType: text('entityType'),
    entityId: text('entityId'),
    containerType: text('containerType'),
    containerId: text('containerId'),
    label: text('label'),
    addedAt: finiteNumber(record['addedAt']) ?? 0,
  };
}

/**
 * Summary and content come from the same record. Without messages in it the list is empty, which
 * looks the same as a chat in which nothing was said.
 */
export function toAssistantChat(value: unknown): AssistantChat {
  const { messages, memory, runtimeSessionId } = fieldsOf(value);
  return {
    ...toAssistantChatSummary(value),
    messages: listOf(messages).map(fromAssistantChatMessageRecord),
    memory: textOrNull(memory) ?? '',
    runtimeSessionId: textOrNull(runtimeSessionId),
  };
}

/**
 * Written in lower case and with single spaces, because the title is brought into that form before
 * it is compared.
 */
const PLACEHOLDERS = ['chat nuevo', 'new chat', 'nuevo chat'];

/** Without a title that only stood in for one. */
function normalizeChatTitle(title: unknown): string {
  const given = textOrNull(title)?.trim() ?? '';
  // Just for the comparison. `New   Chat` becomes `new chat` and so counts as no title, while a
  // real title keeps its own case and inner spaces.
  const plain = given.replace(/\s+/g, ' ').toLowerCase();
  // A bare date and time such as `2024-01-05 09:30` counts as a placeholder too. The pattern spans
  // the whole title, so one with words after the date stays.
  const isPlaceholder = PLACEHOLDERS.includes(plain) || /^\d{4}-\d{2}-\d{2} \d{2}:\d{2}$/.test(plain);
  return isPlaceholder ? '' : given;
}

/** Where a new chat belongs. */
export function chatScopeArgs(surface: ChatSurface = {}, scope: ChatScope = {}): UnknownRecord {
  // The surface wins over the scope. With the surface `{ module: 'notes', entityId: 'n1' }` and
  // the scope `{ aggregatorId: 'f', entityIds: ['x'] }`, the chat covers `['n1']`, and `f` becomes
  // both its folder and the container of its origin.
  const module = surface.module ?? scope.module ?? null;
  const containerId = surface.containerId ?? scope.aggregatorId ?? null;
  // Unknown places are sent as null and stay in the call. Just `scopeEntityIds` can be undefined
  // and is then left out, when neither the surface nor the scope names a note.
  return withoutUndefined({
    scopeModule: module,
    scopeAggregatorId: containerId,
    scopeAggregatorIcon: scope.aggregatorIcon ?? null,
    scopeEntityIds: surface.entityId ? [surface.entityId] : scope.entityIds,
    originModule: module,
    originEntityType: surface.entityType ?? null,
    originEntityId: surface.entityId ?? null,
    originContainerType: surface.containerType ?? null,
    originContainerId: containerId,
    originLabel: surface.label ?? null,
  });
}
