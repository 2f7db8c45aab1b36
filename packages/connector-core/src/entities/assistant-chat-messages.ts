/**
 * Chats with the app's assistant, as models outside the app read and write them. The app keeps with a reply what it did for it; a
 * model sees one line of that and sends none back, and saving a chat must not lose it.
 */
import { fieldsOf, isRecord } from '@quenvarlis/api-client';
import { recordsOf } from './entity-rows';

/** Marks what the app keeps of a turn among the tool calls of a message. */
export const TURN_RECORD_KIND = 'qv.turn';

type Fields = Readonly<Record<string, unknown>>;

interface StoredMessage {
  readonly id: string;
  readonly role: string;
  readonly speaker: string;
  readonly provider: string;
  readonly text: string;
  readonly createdAt: number;
  readonly model?: string;
  readonly toolCalls?: unknown;
  readonly visible?: boolean;
}

const SPEAKERS = new Map([
  ['assistant', 'Assistant'],
  ['system', 'System'],
]);

/** The same message at the same place gets the same id each time. */
export function normalizeAssistantChatMessages(messages: unknown): StoredMessage[] {
  const now = Date.now();
  return (Array.isArray(messages) ? messages : []).map((message: unknown, place) => {
    const { createdAt, model, toolCalls, visible, ...given } = fieldsOf(message);
    const role = trimmed(given['role']) ?? 'user';
    const text = [given['text'], given['content']].find((value) => typeof value === 'string') ?? '';
    return {
      id: trimmed(given['id']) ?? fallbackChatMessageId(role, text, place),
      role,
      speaker: trimmed(given['speaker']) ?? SPEAKERS.get(role) ?? 'User',
      provider: trimmed(given['provider']) ?? 'internal',
      text,
      // Later ones stay behind earlier ones.
      createdAt: Number.isFinite(createdAt) ? Number(createdAt) : now + place,
      ...(typeof model === 'string' && model && { model }),
      ...(toolCalls != null && !isTurnRecord(toolCalls) && { toolCalls }),
      ...(typeof visible === 'boolean' && { visible }),
    };
  });
}

const trimmed = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;

export function fallbackChatMessageId(role: string, text: string, place: number): string {
  const known = `${place}|${role}|${text.length}|${text}`;
  let hash = 2_166_136_261;
  for (let index = 0; index < known.length; index += 1) {
    hash = Math.imul(hash ^ known.charCodeAt(index), 16_777_619) >>> 0;
  }
  return `achat_${hash.toString(16)}_${place}`;
}

function isTurnRecord(toolCalls: unknown): toolCalls is Fields {
  return fieldsOf(toolCalls)['kind'] === TURN_RECORD_KIND;
}

/** Gives the messages of a stored chat back what the app knows of their turns. */
export function keepStoredTurnRecords(messages: readonly StoredMessage[], chat: unknown): StoredMessage[] {
  const records = new Map(
    recordsOf(fieldsOf(chat)['messages']).flatMap(({ id, toolCalls }) =>
      isTurnRecord(toolCalls) ? [[id, toolCalls]] : [],
    ),
  );
  return messages.map((message) =>
    message.toolCalls === undefined && records.has(message.id)
      ? { ...message, toolCalls: records.get(message.id) }
      : message,
  );
}

// What a model reads

/** "12 s · 5 actions · done" */
export function turnSummaryLabel(toolCalls: unknown): string | undefined {
  if (!isTurnRecord(toolCalls)) return undefined;
  const { a: listed, o: others, e: elapsed, z: status } = toolCalls;
  const more = typeof others === 'number' && others > 0 ? Math.floor(others) : 0;
  const actions = (Array.isArray(listed) ? listed.length : 0) + more;
  const hasTime = typeof elapsed === 'number' && elapsed >= 0;
  return [
    ...(hasTime ? [`${Math.max(1, Math.round(elapsed / 1_000))} s`] : []),
    `${actions} ${actions === 1 ? 'action' : 'actions'}`,
    typeof status === 'string' ? status : 'done',
  ].join(' · ');
}

const UNTITLED_CHAT_TITLES = ['', 'chat nuevo', 'new chat', 'nuevo chat'];

export function markUntitledChat(chat: unknown): unknown {
  const { title } = fieldsOf(chat);
  if (!isRecord(chat) || typeof title !== 'string') return chat;
  const plain = title.replace(/\s+/g, ' ').trim().toLowerCase();
  return UNTITLED_CHAT_TITLES.includes(plain) ? { ...chat, title: '', untitled: true } : chat;
}

export function chatWithTurnSummaries(chat: unknown): unknown {
  const { messages } = fieldsOf(chat);
  const marked = markUntitledChat(chat);
  if (!isRecord(marked) || !Array.isArray(messages)) return marked;
  return { ...marked, messages: messages.map(withTurnSummary) };
}

function withTurnSummary(message: unknown): unknown {
  const { toolCalls, ...rest } = fieldsOf(message);
  const turn = turnSummaryLabel(toolCalls);
  return turn === undefined ? message : { ...rest, turn };
}
