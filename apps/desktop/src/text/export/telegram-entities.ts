/** A note as a Telegram message: its plain text, and the entities that say which stretches of it are formatted. */
import type { Node } from '@milkdown/kit/prose/model';
import { type TelegramBlock, telegramBlocksFromDoc, type TelegramSpan } from './telegram-doc';
import { markdownToTelegramStrike } from './telegram-md';

/** Offset and length count UTF-16 units. */
export interface TelegramEntity {
  readonly type: string;
  readonly offset: number;
  readonly length: number;
  /** Of code. */
  readonly language?: string;
  /** Of a link. */
  readonly url?: string;
}

interface TelegramMessage {
  readonly text: string;
  readonly entities: readonly TelegramEntity[];
}

export interface TelegramExport extends TelegramMessage {
  readonly markdownV2: string;
  /** "bold×2, italic×1" */
  readonly entitiesSummary: string;
}

/**
 * The text and entities come from the document, the markdownV2 from bodyMarkdown. Nothing compares
 * the two, so the caller must pass both from the same note.
 */
export function buildTelegramExport(document: Node, bodyMarkdown: string): TelegramExport {
  const message = telegramMessageFromBlocks(telegramBlocksFromDoc(document));
  return {
    ...message,
    markdownV2: markdownToTelegramStrike(bodyMarkdown),
    entitiesSummary: summarizeEntities(message.entities),
  };
}

/**
 * Each name is both a field of TelegramSpan and the type of an entity. Their order here is the
 * order of the entities that share one span.
 */
const FORMATS = ['bold', 'italic', 'underline', 'strikethrough', 'spoiler', 'code'] as const;

export function telegramMessageFromBlocks(blocks: readonly TelegramBlock[]): TelegramMessage {
  let text = '';
  const entities: TelegramEntity[] = [];

  const addSpan = (span: TelegramSpan) => {
    // Measured before the span is appended, so text.length is where it will begin. The length of a
    // string counts UTF-16 units, as the entities require.
    const place = { offset: text.length, length: span.text.length };
    // An image with an empty alt text gives such a span, and would otherwise leave an entity of
    // length 0.
    if (place.length === 0) return;
    // Neighbouring spans aren't joined: bold "a", bold italic "b" and bold "c" make three bold
    // entities, and the summary counts them so.
    for (const type of FORMATS) if (span[type]) entities.push({ type, ...place });
    if (span.link) entities.push({ type: 'text_link', ...place, url: span.link });
    text += span.text;
  };

  for (const [index, block] of blocks.entries()) {
    if (index > 0) text += '\n';
    // Taken after the line feed, so that the separator belongs to neither block's entity.
    const offset = text.length;
    if (block.kind === 'pre') {
      const { text: code, language } = block;
      text += code;
      // Code has no check for emptiness here; telegramBlocksFromDoc has already left out the empty
      // blocks.
      entities.push({ type: 'pre', offset, length: code.length, ...(language && { language }) });
    } else {
      block.spans.forEach(addSpan);
      // The length is known once the spans are in, so the quote's entity follows those of the
      // formats within it.
      if (block.kind === 'blockquote') entities.push({ type: 'blockquote', offset, length: text.length - offset });
    }
  }
  return { text, entities };
}

export function summarizeEntities(entities: readonly TelegramEntity[]): string {
  const counts = new Map<string, number>();
  for (const { type } of entities) counts.set(type, (counts.get(type) ?? 0) + 1);
  // A Map keeps the order of insertion, so types are listed by first appearance.
  return [...counts].map(([type, count]) => `${type}×${count}`).join(', ') || 'no formatting';
}
