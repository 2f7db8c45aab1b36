/**
 * The earlier conversation as one text for a request, within a number of characters: the newest messages whole, older replies
 * condensed, and figures and names of what is left out. What the person said goes before what was answered.
 */
import { type AssistantQuote, formatQuoteBlock } from '../quotes';
import { condenseReply, type SaidMessage, speakerLabel } from './condense-reply';
import { extractKeptFacts, keptFactsLine, splitKeptFacts } from './kept-facts';

/** 2,000 tokens of four characters each. */
export const HISTORY_DEFAULT_CHARS = 8_000;

const TAIL_ITEMS = 10;
const QUOTE_CHARS = 8_000;
const MEMORY_SHARE = 0.35;
const HELD_BACK = 160;
const FACTS_SHARE = 0.15;
const FACTS_HEADER = 'Figures and names kept from condensed history:';
/** Of the lines, before older ones of the person are protected from replies. */
const REPLY_SHARE = 0.25;
const NEWEST_REPLY_CHARS = 4_000;
const CLIPPED_REQUEST_CHARS = 1_500;
const CONDENSED_HALF = 400;
/** Shorter texts are left out whole: a piece of them says nothing. */
const SMALLEST_CLIP = 200;

interface HistoryMessage extends SaidMessage {
  readonly id: string;
  readonly quotes?: readonly AssistantQuote[];
}

interface HistoryOptions {
  readonly messages: readonly HistoryMessage[];
  readonly sessionMemory?: string;
  /** How many of the newest messages may show what they quote. */
  readonly tailItems?: number;
  /** A message whose quotes the request has elsewhere. */
  readonly excludeQuotesOf?: string | undefined;
  readonly maxChars?: number | undefined;
  /** Replies stay whole as long as the text is shorter. */
  readonly wholeRepliesChars?: number | undefined;
}

interface HistoryCounts {
  /** Replies that were shortened. */
  readonly condensed: number;
  readonly omitted: number;
  /** Of the person: shortened, or without what they quote. */
  readonly clippedUser: number;
  readonly omittedUser: number;
}

interface HistoryText extends HistoryCounts {
  readonly text: string;
}

export function buildHistoryText(options: HistoryOptions): HistoryText {
  const budget = Math.max(1, Math.floor(options.maxChars ?? HISTORY_DEFAULT_CHARS));
  const wholeReplies = Math.min(budget, Math.max(1, options.wholeRepliesChars ?? budget));
  const first = buildHistoryPass(options, { budget, wholeReplies, factsRoom: 0 });
  if (first.dropped.length === 0) return first.history;
  const factsRoom = Math.floor(wholeReplies * FACTS_SHARE);
  return buildHistoryPass(options, { budget, wholeReplies, factsRoom }).history;
}

interface Rooms {
  readonly budget: number;
  readonly wholeReplies: number;
  readonly factsRoom: number;
}

/** What a pass has put together so far. */
interface Page {
  /** Characters for further lines. */
  left: number;
  /** Of the accepted lines, and of the replies among them. */
  used: number;
  replies: number;
  /** Of the older lines of the person. */
  requestsToCome: number;
  readonly lines: string[];
  /** Texts of which not all is shown. */
  readonly dropped: string[];
  readonly counts: { -readonly [Name in keyof HistoryCounts]: number };
}

function buildHistoryPass(options: HistoryOptions, rooms: Rooms): { history: HistoryText; dropped: readonly string[] } {
  const { messages, sessionMemory = '', tailItems = TAIL_ITEMS, excludeQuotesOf } = options;
  const visible = messages.filter((message) => message.visible !== false);
  const blocks = quoteBlocks(visible.slice(-Math.max(1, tailItems)), excludeQuotesOf);
  const memory = clipMemory(sessionMemory.trim(), Math.floor(rooms.budget * MEMORY_SHARE));
  const left = rooms.budget - memory.text.length - HELD_BACK - rooms.factsRoom;
  const page: Page = {
    left,
    used: 0,
    replies: 0,
    requestsToCome: visible.filter(isRequest).reduce((sum, message) => sum + wholeLine(message).length + 1, 0),
    lines: [],
    dropped: memory.dropped === '' ? [] : [memory.dropped],
    counts: { condensed: 0, omitted: 0, clippedUser: 0, omittedUser: 0 },
  };
  const mostReplies = Math.floor(left * REPLY_SHARE);
  const newestReply = visible.findLast((message) => !isRequest(message));
  for (const message of visible.toReversed()) {
    if (isRequest(message)) {
      const quotes = message.id === excludeQuotesOf ? [] : (message.quotes ?? []);
      addRequest(page, message, quotes, blocks.get(message) ?? '');
    } else {
      addReply(page, message, { isNewest: message === newestReply, mostReplies, wholeReplies: rooms.wholeReplies });
    }
  }
  const kept = [memory.text, ...page.lines].join('\n');
  const facts =
    rooms.factsRoom > 0 ? extractKeptFacts(page.dropped, kept, rooms.factsRoom - FACTS_HEADER.length - 1) : [];
  const parts = [memory.text, facts.length > 0 ? `${FACTS_HEADER}\n${facts.join('; ')}` : '', ...page.lines];
  const text = parts.filter((part) => part !== '').join('\n');
  return { history: { text: text.trim(), ...page.counts }, dropped: page.dropped };
}

const isRequest = ({ role }: SaidMessage) => role === 'user';
const wholeLine = (message: SaidMessage) => `${speakerLabel(message)}: ${message.text}`;

/** The quotes of the messages, from the newest on, as far as there is room. */
function quoteBlocks(messages: readonly HistoryMessage[], except: string | undefined): Map<HistoryMessage, string> {
  const blocks = new Map<HistoryMessage, string>();
  let room = QUOTE_CHARS;
  for (const message of messages.toReversed()) {
    if (!isRequest(message) || !message.quotes?.length || message.id === except) continue;
    const { text, used } = formatQuoteBlock(message.quotes, room);
    if (text === '') break;
    blocks.set(message, text);
    room -= used;
  }
  return blocks;
}

// Lines

function accept(page: Page, line: string, reserve = 0): boolean {
  const cost = line.length + 1;
  if (cost > page.left - reserve) return false;
  page.lines.unshift(line);
  page.left -= cost;
  page.used += cost;
  return true;
}

function addRequest(page: Page, message: HistoryMessage, quotes: readonly AssistantQuote[], block: string): void {
  const { dropped, counts } = page;
  const line = wholeLine(message);
  page.requestsToCome -= line.length + 1;
  const quoted = quotes.map(({ text }) => text).join('\n');
  if (accept(page, block === '' ? line : `${line}\n${block}`)) {
    if (quotes.some(({ text }) => !block.includes(text))) dropped.push(quoted);
    return;
  }
  if (quoted !== '') dropped.push(quoted);
  if (block !== '' && accept(page, line)) {
    counts.clippedUser += 1;
    return;
  }
  dropped.push(message.text);
  const label = speakerLabel(message);
  const room = Math.min(page.left - label.length - 3, Math.max(CLIPPED_REQUEST_CHARS, Math.floor(page.left / 2)));
  const clip = message.text.length > SMALLEST_CLIP ? clipMiddle(message.text, room) : undefined;
  if (clip !== undefined && accept(page, `${label}: ${clip}`)) {
    counts.clippedUser += 1;
    return;
  }
  counts.omitted += 1;
  counts.omittedUser += 1;
}

interface ReplyRooms {
  readonly isNewest: boolean;
  readonly mostReplies: number;
  readonly wholeReplies: number;
}

function addReply(page: Page, message: HistoryMessage, { isNewest, mostReplies, wholeReplies }: ReplyRooms): void {
  const acceptReply = (line: string) => {
    const isWithinShare = isNewest || page.replies + line.length + 1 <= mostReplies;
    const { left, requestsToCome } = page;
    const reserve = isWithinShare ? 0 : requestsToCome <= left ? requestsToCome : Math.floor(left / 2);
    const isAccepted = accept(page, line, reserve);
    if (isAccepted) page.replies += line.length + 1;
    return isAccepted;
  };
  const line = wholeLine(message);
  if (page.used + line.length < wholeReplies && acceptReply(line)) return;
  if (message.text.trim() === '') return;
  page.dropped.push(message.text);
  const prefix = `${speakerLabel(message)} (condensed): `;
  const room = page.left - prefix.length - 3;
  const text =
    isNewest && room >= SMALLEST_CLIP
      ? `${message.text.slice(0, Math.min(NEWEST_REPLY_CHARS, room)).trim()} …`
      : shortened(condenseReply(message.text));
  page.counts[acceptReply(prefix + text) ? 'condensed' : 'omitted'] += 1;
}

function shortened(text: string): string {
  if (text.length <= 2 * CONDENSED_HALF) return text;
  return `${text.slice(0, CONDENSED_HALF).trim()} … ${text.slice(-CONDENSED_HALF).trim()}`;
}

/** Undefined when too little would be left. */
function clipMiddle(text: string, size: number): string | undefined {
  if (text.length <= size) return text;
  const marker = (count: number) => `[… ${count} characters omitted from this message …]`;
  const room = size - marker(text.length).length - 2;
  if (room < SMALLEST_CLIP) return undefined;
  const start = text.slice(0, Math.floor(room * 0.6)).trimEnd();
  const end = text.slice(text.length - Math.floor(room * 0.4)).trimStart();
  return `${start} ${marker(text.length - start.length - end.length)} ${end}`;
}

function clipMemory(memory: string, room: number): { readonly text: string; readonly dropped: string } {
  if (memory.length <= room) return { text: memory, dropped: '' };
  const { body, facts } = splitKeptFacts(memory);
  const line = keptFactsLine(facts, [], Math.floor(room / 3));
  const clipped = clipMiddle(body, room - line.length - 1);
  const text = [clipped ?? '', line].filter((part) => part !== '').join('\n');
  return { text, dropped: clipped === undefined ? memory : body };
}
