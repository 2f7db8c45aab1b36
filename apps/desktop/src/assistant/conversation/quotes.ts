/** What a person quotes or names in a request to the assistant: passages of notes, earlier messages, and things of the workspace. */
import { utf8Bytes } from '@quenvarlis/api-client';
import { finiteNumber, isRecord, listOf, nonEmptyTextOr, oneOf } from '@/domain/unknown-value';
import { wholeCharacters } from '@/domain/whole-characters';
import { withoutUndefined } from '@/foundation/cloud/backend/row-values';

const MENTION_KINDS = ['folder', 'note', 'card', 'task', 'localFolder'] as const;

export interface AssistantQuote {
  readonly id: string;
  readonly source: 'note' | 'message' | 'mention';
  readonly text: string;
  readonly noteId?: string;
  readonly noteTitle?: string;
  /** Where the passage stands in the note. */
  readonly from?: number;
  readonly to?: number;
  readonly messageId?: string;
  /** Of a mention: what it names. */
  readonly mentionKind?: (typeof MENTION_KINDS)[number];
  readonly entityId?: string;
  /** Who wrote the message. */
  readonly role?: 'user' | 'assistant';
  /** The note is open while the request is made. It isn't kept. */
  readonly openNote?: true;
}

const MOST_QUOTES = 10;
const MOST_CHARACTERS = 40_000;
const MOST_BYTES = 256_000;
const LONGEST_ID = 200;

/** The usable ones among quotes that were stored, or came from another device. */
export function normalizeAssistantQuotes(value: unknown): AssistantQuote[] {
  const { quotes } = mergeAssistantQuotes([], listOf(value).flatMap(quoteFrom));
  while (quotes.length > 0 && utf8Bytes(JSON.stringify(quotes)) > MOST_BYTES) quotes.pop();
  return quotes;
}

function quoteFrom(value: unknown): AssistantQuote[] {
  if (!isRecord(value)) return [];
  const id = shortText(value['id']);
  const text = nonEmptyTextOr(value['text'], '').trim();
  if (id === undefined || text === '') return [];
  const source = oneOf(['note', 'message', 'mention'], value['source'], 'note');
  const mentioned = {
    mentionKind: oneOf([undefined, ...MENTION_KINDS], value['mentionKind'], undefined),
    entityId: shortText(value['entityId']),
  };
  const optional = {
    noteId: shortText(value['noteId']),
    noteTitle: shortText(value['noteTitle']),
    from: finiteNumber(value['from']),
    to: finiteNumber(value['to']),
    messageId: shortText(value['messageId']),
    role: oneOf([undefined, 'user', 'assistant'], value['role'], undefined),
    ...(source === 'mention' && mentioned),
  };
  return [{ id, source, text, ...withoutUndefined(optional) }];
}

const shortText = (value: unknown) => nonEmptyTextOr(value, '').slice(0, LONGEST_ID) || undefined;

interface MergedQuotes {
  readonly quotes: AssistantQuote[];
  /** Something of a text didn't fit. */
  readonly trimmed: boolean;
  /** There were more quotes than a request takes. */
  readonly overCount: boolean;
}

/** Adds what isn't there yet, as far as there is room. */
export function mergeAssistantQuotes(
  existing: readonly AssistantQuote[],
  incoming: readonly AssistantQuote[],
): MergedQuotes {
  const quotes = [...existing];
  let room = MOST_CHARACTERS - quotes.reduce((sum, { text }) => sum + text.length, 0);
  let trimmed = false;
  for (const quote of incoming) {
    if (quotes.some((known) => isSame(known, quote))) continue;
    if (quotes.length >= MOST_QUOTES) return { quotes, trimmed, overCount: true };
    if (room <= 0) return { quotes, trimmed: true, overCount: false };
    const fits = quote.text.length <= room;
    const text = fits ? quote.text : cut(quote.text, room);
    trimmed ||= !fits;
    if (text !== '') quotes.push(fits ? quote : { ...quote, text });
    room -= text.length;
  }
  return { quotes, trimmed, overCount: false };
}

function isSame(a: AssistantQuote, b: AssistantQuote): boolean {
  return a.text === b.text && a.noteId === b.noteId && a.messageId === b.messageId;
}

function cut(text: string, length: number): string {
  return wholeCharacters(text.slice(0, length)).trimEnd();
}

/** Leaves only the first line of a mentioned folder of this computer: the cloud doesn't get what lies in it. */
export function trimLocalFolderMention(quote: AssistantQuote): AssistantQuote {
  if (quote.mentionKind !== 'localFolder') return quote;
  return { ...quote, text: quote.text.split(/\r?\n/, 1)[0] ?? '' };
}

// As the model reads them

const LONGEST_EXCERPT = 400;

function quoteSourceLabel({ source, role, noteTitle = '', noteId, openNote }: AssistantQuote): string {
  if (source === 'mention') return 'Mención del usuario';
  if (source === 'message')
    return role === 'user' ? 'Mensaje anterior del usuario' : 'Respuesta anterior del asistente';
  const title = noteTitle.replace(/\s+/g, ' ').trim() || 'Sin título';
  if (openNote) return `La nota abierta en este turno, «${title}»`;
  return `Nota «${title}»${noteId === undefined ? '' : ` [id ${noteId}]`}`;
}

/** Writes as many excerpts as the characters allow, none longer than `longest`. `used` is how many the texts took. */
export function formatQuoteBlock(
  quotes: readonly AssistantQuote[],
  characters: number,
  longest = LONGEST_EXCERPT,
): { readonly text: string; readonly used: number } {
  const lines: string[] = [];
  let used = 0;
  for (const [index, quote] of quotes.entries()) {
    const room = Math.min(longest, characters - used);
    if (room <= 0) break;
    const excerpt = quote.text.length <= room ? quote.text : `${cut(quote.text, room)}…`;
    // Three quotation marks in the text would end it early.
    const safe = excerpt.replace(/"(?=")/g, '"\u200B');
    lines.push(`[${index + 1}] ${quoteSourceLabel(quote)}: """${safe}"""`);
    used += Math.min(quote.text.length, room);
  }
  return lines.length === 0
    ? { text: '', used }
    : { text: ['El usuario citó (extractos):', ...lines].join('\n'), used };
}
