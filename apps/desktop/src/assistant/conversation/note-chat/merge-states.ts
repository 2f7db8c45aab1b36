/**
 * Two copies of one conversation become one again: what was said on either side is there, once and in the order of time; what was
 * taken away or cleared on either side stays away; and what one side has condensed isn't told twice.
 */
import { hashText36 } from '@/domain/text-hash';
import { historyTranscript } from '../history/condense-reply';
import { newerTurnRecord } from '../turn-record/turn-decisions';
import {
  type AssistantMessage,
  type AssistantSession,
  type AssistantState,
  type IncompleteReason,
  joinedIds,
  modelVisibleMessages,
} from './assistant-state';
import { condenseIntoMemory, MOST_CONDENSED, shortId } from './session-memory';
import type { AssistantSyncGuard, PendingReply } from './sync-guard';

/** A reply of which the other copy lacks something. */
export interface SaveBackCandidate {
  readonly sessionId: string;
  readonly messageId: string;
  /** As this device has it. */
  readonly text: string;
  readonly fetchedText: string;
}

interface MergedStates {
  readonly state: AssistantState;
  readonly guard: AssistantSyncGuard;
  readonly needsSaveBack: boolean;
  readonly saveBackCandidates: readonly SaveBackCandidate[];
}

interface MergeOptions {
  /** False keeps the guard's replies pending, although the incoming copy has them. */
  readonly trustIncomingForRelease?: boolean;
}

interface Merge {
  readonly gone: ReadonlySet<string>;
  /** Lines of the memory that tell of them, as hashes. */
  readonly forgotten: ReadonlySet<string>;
  readonly pending: Map<string, PendingReply>;
  readonly candidates: SaveBackCandidate[];
  readonly trust: boolean;
}

/** `local` is the copy of this device, `incoming` the one that came in. */
export function mergeAssistantStates(
  local: AssistantState,
  incoming: AssistantState,
  guard: AssistantSyncGuard,
  { trustIncomingForRelease: trust = true }: MergeOptions = {},
): MergedStates {
  const deleted = joinedIds(joinedIds(incoming.deleted, local.deleted), guard.tombstones);
  const forgotten = joinedIds(incoming.forgotten, local.forgotten);
  const merge: Merge = {
    gone: new Set(deleted),
    forgotten: new Set(forgotten),
    pending: new Map(Object.entries(guard.pending)),
    candidates: [],
    trust,
  };
  const fromLocal = local.sessions.flatMap((session) => {
    const other = incoming.sessions.find(({ id }) => id === session.id);
    if (other) return [mergeSessions(session, other, merge)];
    const left = withoutGone(session, merge);
    return left.messages.length > 0 ? [left] : [];
  });
  const known = new Set(local.sessions.map(({ id }) => id));
  const sessions = [
    ...fromLocal,
    ...incoming.sessions.filter(({ id }) => !known.has(id)).map((session) => withoutGone(session, merge)),
  ];
  const left = new Set(sessions.flatMap(({ messages }) => messages.map(({ id }) => id)));
  const pending = [...merge.pending].filter(([id]) => left.has(id));
  return {
    state: {
      ...incoming,
      sessions: sessions.length > 0 ? sessions : incoming.sessions,
      ...(deleted.length > 0 && { deleted }),
      ...(forgotten.length > 0 && { forgotten }),
    },
    guard: { pending: Object.fromEntries(pending), tombstones: guard.tombstones },
    needsSaveBack: merge.candidates.length > 0,
    saveBackCandidates: merge.candidates,
  };
}

function withoutGone(session: AssistantSession, { gone }: Merge): AssistantSession {
  const messages = session.messages.filter(({ id }) => !gone.has(id));
  return messages.length === session.messages.length ? session : { ...session, messages };
}

// Sessions

function mergeSessions(local: AssistantSession, incoming: AssistantSession, merge: Merge): AssistantSession {
  const memory = withoutForgotten(mergeMemories(local, incoming), merge);
  const { runtimeSessionId: _, ...session } = incoming;
  const condensed = new Set(memory.condensed);
  const isLeft = (message: AssistantMessage) => !merge.gone.has(message.id) && !condensed.has(shortId(message));
  const theirs = incoming.messages.filter(isLeft);
  const ours = local.messages.filter((message) => isLeft(message) && !isTold(message, theirs, incoming.memory));
  return { ...session, ...memory, messages: mergeMessageLists(ours, theirs, incoming.id, merge) };
}

/** Whether the memory has the message already: older versions don't note what they have condensed. */
function isTold(message: AssistantMessage, [first]: readonly AssistantMessage[], memory: string): boolean {
  const isOlder = memory !== '' && first !== undefined && message.createdAt < first.createdAt;
  const line = isOlder ? historyTranscript(modelVisibleMessages([message])) : '';
  return line !== '' && `\n${memory}\n`.includes(`\n${line}\n`);
}

type Memory = Pick<
  AssistantSession,
  'memory' | 'memoryDepth' | 'overflowed' | 'condensed' | 'clears' | 'runtimeSessionId'
>;

/** The memory that knows more, or one of both. One that was cleared doesn't come back. */
function mergeMemories(local: AssistantSession, incoming: AssistantSession): Memory {
  const condensed = joinedIds(incoming.condensed, local.condensed, MOST_CONDENSED);
  const clears = (local.clears ?? 0) - (incoming.clears ?? 0);
  if (clears !== 0) {
    return { ...memoryOf(clears > 0 ? local : incoming), ...(condensed.length > 0 && { condensed }) };
  }
  const runtimeSessionId = incoming.runtimeSessionId ?? local.runtimeSessionId;
  const shared = { ...(condensed.length > 0 && { condensed }), ...(runtimeSessionId && { runtimeSessionId }) };
  const lacks = (one: AssistantSession, other: AssistantSession) =>
    (other.condensed ?? []).some((id) => !one.condensed?.includes(id));
  if (!lacks(incoming, local)) return { ...memoryOf(incoming), ...shared };
  if (!lacks(local, incoming)) return { ...memoryOf(local), ...shared };
  const known = new Set(incoming.memory.split('\n'));
  const added = local.memory.split('\n').filter((line) => !known.has(line));
  const joined = [incoming.memory, ...added].filter((line) => line !== '').join('\n');
  const depth = Math.min(local.memoryDepth, incoming.memoryDepth);
  return { ...memoryOf(incoming), ...condenseIntoMemory({ memory: joined, memoryDepth: depth }, []), ...shared };
}

function withoutForgotten(memory: Memory, { forgotten }: Merge): Memory {
  if (forgotten.size === 0) return memory;
  const lines = memory.memory.split('\n').filter((line) => !forgotten.has(hashText36(line)));
  return { ...memory, memory: lines.join('\n') };
}

/** The memory of a session. The session of the person's own runtime belongs to it. */
function memoryOf({ memory, memoryDepth, overflowed, clears, runtimeSessionId }: AssistantSession): Memory {
  return {
    memory,
    memoryDepth,
    overflowed,
    ...(clears !== undefined && { clears }),
    ...(runtimeSessionId && { runtimeSessionId }),
  };
}

// Messages

function mergeMessageLists(
  local: readonly AssistantMessage[],
  incoming: readonly AssistantMessage[],
  sessionId: string,
  merge: Merge,
): AssistantMessage[] {
  const others = new Map(incoming.map((message) => [message.id, message]));
  const merged = local.map((message) => {
    const other = others.get(message.id);
    others.delete(message.id);
    return other ? mergeMessagePair(message, other, sessionId, merge) : message;
  });
  for (const message of others.values()) {
    merge.pending.delete(message.id);
    const next = merged.findIndex(({ createdAt }) => createdAt > message.createdAt);
    merged.splice(next < 0 ? merged.length : next, 0, message);
  }
  return merged;
}

/** Whether a reply was told to others before its turn had come as far as in the other copy. */
function isEarlierPart({ incomplete, turn }: AssistantMessage, { turn: other }: AssistantMessage): boolean {
  return incomplete !== undefined && turn !== undefined && other !== undefined && turn.updatedAt < other.updatedAt;
}

function mergeMessagePair(
  local: AssistantMessage,
  incoming: AssistantMessage,
  sessionId: string,
  { pending, candidates, trust }: Merge,
): AssistantMessage {
  const { incomplete: _, failure: __, ...both } = { ...incoming, ...local };
  const turn = newerTurnRecord(local.turn, incoming.turn);
  const message = { ...both, visible: local.visible && incoming.visible, ...(turn && { turn }) };
  // A part of a reply may be a notice, and the whole of it none.
  const settled = ({ text, provider, failure }: AssistantMessage, reason?: IncompleteReason): AssistantMessage => ({
    ...message,
    text,
    provider,
    ...(failure && { failure }),
    ...(reason && { incomplete: { reason } }),
  });
  const [ours, theirs] = [local.text.trim(), incoming.text.trim()];
  const theirReason = incoming.incomplete?.reason;
  const reply = pending.get(local.id);
  if (!reply) {
    if (isEarlierPart(incoming, local)) return settled(local, local.incomplete?.reason);
    const isLonger = theirs.length > ours.length && theirs.startsWith(ours);
    return settled(incoming, isLonger || local.incomplete ? theirReason : undefined);
  }
  const known = reply.text.trim();
  if (!theirs.startsWith(known)) {
    candidates.push({ sessionId, messageId: local.id, text: reply.text, fetchedText: incoming.text });
    return settled(local, local.incomplete?.reason);
  }
  if (theirs.length > known.length) {
    if (theirReason) pending.set(local.id, { text: incoming.text, reason: theirReason });
    else pending.delete(local.id);
    return settled(incoming, theirReason);
  }
  if (trust && (!reply.reason || theirReason)) pending.delete(local.id);
  return settled(ours === known ? local : incoming, reply.reason);
}
