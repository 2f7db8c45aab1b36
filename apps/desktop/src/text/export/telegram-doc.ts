/** A note as the blocks of a Telegram message: what stands in it as text, and how each piece is formatted. */
import type { Mark, Node } from '@milkdown/kit/prose/model';
import { attributesOf, isList, isMark, isNode, type MarkName } from '@/text/note-schema/note-types';

/**
 * A format is either true or absent, so the parts that several marks give can be merged without
 * one switching another off.
 */
export interface TelegramSpan {
  readonly text: string;
  readonly bold?: true;
  readonly italic?: true;
  readonly underline?: true;
  readonly strikethrough?: true;
  readonly spoiler?: true;
  readonly code?: true;
  /** Its address. */
  readonly link?: string;
}

type Spans = readonly TelegramSpan[];

export type TelegramBlock =
  | { readonly kind: 'pre'; readonly text: string; readonly language?: string }
  | { readonly kind: 'blockquote' | 'paragraph'; readonly spans: Spans };

/**
 * Keyed by the schema's mark names. A mark without an entry gives undefined, which Object.assign
 * skips, so its text goes out without that format.
 */
const FORMATS: ReadonlyMap<string, Partial<TelegramSpan>> = new Map<MarkName, Partial<TelegramSpan>>([
  ['strong', { bold: true }],
  ['emphasis', { italic: true }],
  ['underline', { underline: true }],
  ['strike_through', { strikethrough: true }],
  ['spoiler', { spoiler: true }],
  ['inlineCode', { code: true }],
]);

const LINE_FEED: TelegramSpan = { text: '\n' };

/** Blocks without any text are left out. */
export function telegramBlocksFromDoc(document: Node): readonly TelegramBlock[] {
  return document.children.flatMap(blocksOf).filter((block) => {
    // A line feed counts as text here, so a paragraph that holds just a hard break stays.
    return block.kind === 'pre' ? block.text !== '' : block.spans.some(({ text }) => text !== '');
  });
}

function blocksOf(node: Node): readonly TelegramBlock[] {
  // Only the text of the spans is taken, so marks inside code are dropped. An empty language is
  // left out rather than passed on as "".
  if (isNode(node, 'code_block')) {
    const { language } = node.attrs;
    const text = spansOfLine(node).map((span) => span.text);
    return [{ kind: 'pre', text: text.join(''), ...(typeof language === 'string' && language && { language }) }];
  }
  // What stands in a quote is flattened to lines, so a list or code block in it loses its own
  // kind.
  if (isNode(node, 'blockquote')) return [{ kind: 'blockquote', spans: spansOfLines(node) }];
  // Each item of the outer list becomes a paragraph without its bullet or number. A nested list
  // adds lines to its parent item: "one" with "two" below it gives one paragraph "one\ntwo".
  if (isList(node)) return node.children.map((item) => ({ kind: 'paragraph', spans: spansOfLines(item) }));
  if (node.isTextblock) return [{ kind: 'paragraph', spans: spansOfLine(node) }];
  // Containers such as tables are opened until text blocks are found, so each cell paragraph is a
  // block. A rule has no children and gives nothing.
  return node.children.flatMap(blocksOf);
}

/** Every paragraph in the node on a line of its own, however deep it stands. */
function spansOfLines(node: Node): Spans {
  const lines: Spans[] = [];
  node.descendants((block) => {
    if (block.isTextblock) lines.push(spansOfLine(block));
    // False keeps the walk out of a text block, whose content spansOfLine has already taken.
    return !block.isTextblock;
  });
  // The line feed goes between lines, not before the first. An empty paragraph still counts as a
  // line: "a", "" and "b" give "a\n\nb".
  return lines.flatMap((line, index) => (index === 0 ? line : [LINE_FEED, ...line]));
}

function spansOfLine(textblock: Node): Spans {
  return textblock.children.flatMap(spansOfInline);
}

function spansOfInline(node: Node): Spans {
  // Bold and struck text gives one span with both flags, not two spans.
  if (node.isText) return [Object.assign({ text: node.text ?? '' }, ...node.marks.map(formatOf))];
  if (isNode(node, 'hardbreak')) return [LINE_FEED];
  if (isNode(node, 'image')) return typeof node.attrs.alt === 'string' ? [{ text: node.attrs.alt }] : [];
  if (isNode(node, 'wiki_link')) {
    const { label, target } = attributesOf(node, 'wiki_link');
    // [[Plans/Sea|the plan]] gives "the plan"; with an empty label the target stands in for it.
    return [{ text: String(label || target) }];
  }
  return spansOfLine(node);
}

function formatOf(mark: Mark): Partial<TelegramSpan> | undefined {
  if (!isMark(mark, 'link')) return FORMATS.get(mark.type.name);
  const { href } = mark.attrs;
  return typeof href === 'string' && href !== '' ? { link: href } : undefined;
}
