/**
 * Blocks that a note stores as HTML around ordinary Markdown: transcripts and their turns, callouts, toggles, comments and
 * attachments. Each becomes a record that a node type reads. HTML without such a node type stays as it is written, and so
 * does a tag that nothing closes.
 */
import { schemaCtx } from '@milkdown/kit/core';
import type { Attrs, NodeType } from '@milkdown/kit/prose/model';
import type { NodeSchema } from '@milkdown/kit/transformer';
import { $remark } from '@milkdown/kit/utils';
import { decodeAttributeEntities } from '@/text/note-text/html-code';
import { coverSource, htmlValueOf, type SyntaxNode, textOf } from '../markdown/syntax-tree';
import { hasClass, holdsBlocks, type HtmlTag, readTag, replaceTagPairs } from '../markdown/tag-pairs';
import { readStoredAttributes, SECTION_ATTRIBUTES, TURN_ATTRIBUTES } from './transcriptAttributes';

/** Whether the schema has a node type for such syntax nodes: one that nothing reads would stop the parser. */
type IsRead = (type: string) => boolean;

export const storedHtmlBlocksTransform = $remark('qvBlockHtml', (ctx) => () => {
  // The schema is made after the transforms.
  let types: readonly NodeType[] | undefined;
  const isRead: IsRead = (type) => {
    types ??= Object.values(ctx.get(schemaCtx).nodes);
    return types.some(({ spec }) => (spec as NodeSchema).parseMarkdown.match({ type }));
  };
  return (tree, file) => {
    const root = tree as SyntaxNode;
    root.children = liftHtmlBlocks(joinSplitSections(root.children ?? [], String(file)), isRead);
  };
});

export function liftHtmlBlocks(siblings: readonly SyntaxNode[], isRead: IsRead): SyntaxNode[] {
  for (const node of siblings) {
    if (holdsBlocks(node)) node.children = liftHtmlBlocks(node.children, isRead);
  }
  const liftSingle = (node: SyntaxNode) => liftSingleBlock(node, isRead);
  const lifted = replaceTagPairs(siblings, (tag) => {
    const block = pairedBlockOf(tag);
    const isCallout = block?.type === 'qvCalloutBlock';
    // Only a callout has a place for what stands in the line of its tag.
    if (!block || !isRead(block.type) || (tag.rest !== '' && !isCallout)) return null;
    return (inner) => {
      const children = [...textParagraphs(tag.rest), ...inner.flatMap(liftSingle)];
      return isCallout && children.length === 0 ? [] : [recordOf(block, tag, children)];
    };
  });
  return lifted.flatMap(liftSingle);
}

interface PairedBlock {
  readonly type: string;
  opens(tag: HtmlTag): boolean;
  attrs(attributes: HtmlTag['attributes']): Attrs;
}

const PAIRED_BLOCKS: readonly PairedBlock[] = [
  {
    type: 'qvCalloutBlock',
    // Other editors write their callouts as a bare aside.
    opens: (tag) =>
      tag.name === 'aside' && (isOfKind(tag, 'callout', 'qv-callout') || !tag.attributes.get('class')?.trim()),
    attrs: (attributes) => ({ variant: /^info/i.test(attributes.get('data-variant') ?? '') ? 'info' : 'tip' }),
  },
  {
    type: 'qvTranscriptionBlock',
    opens: (tag) => tag.name === 'section' && isOfKind(tag, 'transcription', 'qv-transcription-block'),
    attrs: (attributes) => readStoredAttributes(SECTION_ATTRIBUTES, (name) => attributes.get(name)),
  },
  {
    type: 'qvTurnBlock',
    opens: (tag) => tag.name === 'div' && isOfKind(tag, 'turn', 'qv-turn'),
    attrs: (attributes) => readStoredAttributes(TURN_ATTRIBUTES, (name) => attributes.get(name)),
  },
  {
    type: 'qvToggleBlock',
    opens: (tag) => tag.name === 'details' && hasClass(tag, 'qv-toggle'),
    attrs: (attributes) => ({ collapsed: attributes.get('data-collapsed')?.toLowerCase() === 'true' }),
  },
];

function isOfKind(tag: HtmlTag, kind: string, className: string): boolean {
  return hasClass(tag, className) || tag.attributes.get('data-quenvarlis-block')?.toLowerCase() === kind;
}

function pairedBlockOf(tag: HtmlTag): PairedBlock | undefined {
  return tag.isClosing ? undefined : PAIRED_BLOCKS.find(({ opens }) => opens(tag));
}

function recordOf({ type, attrs: readAttrs }: PairedBlock, tag: HtmlTag, blocks: SyntaxNode[]): SyntaxNode {
  const attrs = readAttrs(tag.attributes);
  const mayHoldSpill = type === 'qvTranscriptionBlock' && attrs['baseline'] === '';
  return { type, attrs, children: mayHoldSpill ? dropSpilledAttributeText(blocks) : blocks };
}

/** Blocks that are one piece of HTML, and comments in the midst of a paragraph, which they part. */
function liftSingleBlock(node: SyntaxNode, isRead: IsRead): SyntaxNode[] {
  const html = htmlValueOf(node)?.trim();
  const records = html === undefined ? partAtComments(node) : recordsOfHtml(html);
  if (!records?.every(({ type }) => isRead(type))) return [node];
  coverSource(records, node, node);
  return records;
}

function recordsOfHtml(value: string): SyntaxNode[] | null {
  if (isHtmlCommentValue(value)) return [{ type: 'qvHtmlComment', value }];

  const tag = readTag(value);
  if (!tag || tag.isClosing) return null;
  if (isAttachmentDiv(tag)) return [{ type: 'qvAttachmentBlock', value }];

  const callout = pairedBlockOf(tag);
  if (callout?.type !== 'qvCalloutBlock') return null;
  const [text = '', ...behind] = tag.rest.split(/<\/aside\s*>/i);
  const paragraphs = behind.join('').trim() === '' ? textParagraphs(text) : [];
  return paragraphs.length > 0 ? [recordOf(callout, tag, paragraphs)] : null;
}

/** One comment and nothing else: text between two comments must stay in sight. */
function isHtmlCommentValue(value: string): boolean {
  return value.startsWith('<!--') && value.indexOf('-->') === value.length - 3;
}

/** Nothing may follow the element here either: what reads it knows its attributes alone. */
function isAttachmentDiv(tag: HtmlTag): boolean {
  if (tag.name !== 'div' || !hasClass(tag, 'qv-attachment')) return false;
  const [, ...behind] = tag.rest.split(/<\/div\s*>/i);
  return behind.length === 1 && behind[0] === '';
}

function partAtComments(node: SyntaxNode): SyntaxNode[] | null {
  const children = node.children ?? [];
  const isComment = (child: SyntaxNode) => child.type === 'html' && isHtmlCommentValue(textOf(child).trim());
  if (node.type !== 'paragraph' || !children.some(isComment)) return null;

  const parts: SyntaxNode[] = [];
  let run: SyntaxNode[] = [];
  const closeRun = () => {
    const text = run.slice(run.findIndex(isVisible), run.findLastIndex(isVisible) + 1);
    if (text.length > 0) parts.push({ ...node, children: text });
    run = [];
  };
  for (const child of children) {
    if (isComment(child)) {
      closeRun();
      parts.push({ type: 'qvHtmlComment', value: textOf(child).trim() });
    } else {
      run.push(child);
    }
  }
  closeRun();
  return parts;
}

function isVisible(node: SyntaxNode): boolean {
  return node.type === 'text' ? textOf(node).trim() !== '' : node.type !== 'break';
}

/** The text of HTML, a paragraph for each of its own. */
function textParagraphs(html: string): SyntaxNode[] {
  const text = html
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<\/p\s*>/gi, '\n\n')
    .replace(/<[^<>]*>/g, '');
  return text
    .split(/\n{2,}/)
    .map((piece) => oneLine(decodeAttributeEntities(piece)))
    .filter((value) => value !== '')
    .map((value) => ({ type: 'paragraph', children: [{ type: 'text', value }] }));
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

// Transcripts of older writers, whose attributes held empty lines

/** The parser ends HTML at an empty line, so such a tag arrives in pieces. Here it is one again. */
function joinSplitSections(blocks: readonly SyntaxNode[], source: string): SyntaxNode[] {
  const joined: SyntaxNode[] = [];
  for (let index = 0; index < blocks.length; index += 1) {
    const node = blocks[index];
    if (!node) continue;
    const tag = splitSectionTag(node, source);
    const end = (node.position?.start.offset ?? 0) + tag.length;
    let last = index;
    while (tag && (blocks[last + 1]?.position?.start.offset ?? end) < end) last += 1;

    const lastPiece = blocks[last];
    const lastEnd = lastPiece?.position?.end.offset ?? 0;
    if (!tag || !lastPiece || lastEnd < end || source.slice(end, lastEnd).trim() !== '') {
      joined.push(node);
      continue;
    }
    const value = tag.replace(/"[^"]*"/g, (quoted) => quoted.replace(/\r/g, '&#13;').replace(/\n/g, '&#10;'));
    const whole: SyntaxNode = { type: 'paragraph', children: [{ type: 'html', value }] };
    coverSource([whole], node, lastPiece);
    joined.push(whole);
    index = last;
  }
  return joined;
}

/** No "<" stands in an attribute, so a tag that never ends is searched no further than the next one. */
const SECTION_TAG = /\s*<section\b(?:[^"<>]*"[^"<]*")*[^"<>]*>/iy;

/** The whole text of a transcript's opening tag of which the node holds only the beginning, or nothing. */
function splitSectionTag(node: SyntaxNode, source: string): string {
  const html = htmlValueOf(node);
  if (!html || !/^\s*<section\b/i.test(html) || readTag(html)) return '';
  SECTION_TAG.lastIndex = node.position?.start.offset ?? source.length;
  const written = SECTION_TAG.exec(source)?.[0] ?? '';
  const tag = readTag(written);
  return tag && pairedBlockOf(tag)?.type === 'qvTranscriptionBlock' ? written : '';
}

/** Some of them left the end of such an attribute as paragraphs before the turns. What the turns repeat can go. */
function dropSpilledAttributeText(blocks: SyntaxNode[]): SyntaxNode[] {
  const firstOther = blocks.findIndex(({ type }) => type !== 'paragraph');
  const leading = blocks.slice(0, firstOther < 0 ? blocks.length : firstOther).map(textInside);
  const last = leading.findIndex((text) => text.endsWith('">'));
  if (last < 0) return blocks;

  const spilled = leading.slice(0, last + 1).map((text, index) => (index === last ? text.slice(0, -2).trim() : text));
  const rest = blocks.slice(last + 1);
  const inOrder = (texts: readonly string[]) => `\n${texts.join('\n')}\n`;
  const isRepeated = !spilled.includes('') && inOrder(rest.map(textInside)).includes(inOrder(spilled));
  return isRepeated ? rest : blocks;
}

function textInside(node: SyntaxNode): string {
  return oneLine(node.children ? node.children.map(textInside).join(' ') : textOf(node));
}
