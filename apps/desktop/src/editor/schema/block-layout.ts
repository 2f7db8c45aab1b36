/**
 * Alignment, indent and line spacing of paragraphs and headings. Markdown has no words for them, so such a block is
 * stored inside a `div` that names them, each tag on a line of its own; a transform turns the `div` back into attributes
 * when the note is read.
 */
import { headingSchema, paragraphSchema } from '@milkdown/kit/preset/commonmark';
import type { Attrs, Node, NodeType, TagParseRule } from '@milkdown/kit/prose/model';
import type { NodeSchema, ParserState, SerializerState } from '@milkdown/kit/transformer';
import { clamp } from '@/domain/numbers';
import { isRecord } from '@/domain/unknown-value';
import { isNode } from '@/text/note-schema/note-types';
import { openingTag } from '@/text/note-text/html-code';
import { serializeParagraphKeepingEmptyLines } from '../markdown/empty-lines';
import { type SyntaxNode, syntaxTransform, textOf } from '../markdown/syntax/syntax-tree';
import { holdsBlocks, type HtmlTag, replaceTagPairs } from '../markdown/syntax/tag-pairs';

export const BLOCK_ALIGNMENTS = ['left', 'center', 'right', 'justify'] as const;
export const BLOCK_SPACINGS = ['compact', 'normal', 'relaxed'] as const;
export const MAX_BLOCK_INDENT = 8;
/** How far one level indents, on the side where lines begin. */
export const INDENT_STEP_EM = 2;
export const SPACING_LINE_HEIGHTS = { compact: '1.4', normal: '1.7', relaxed: '2.1' } as const;

export type BlockAlignment = (typeof BLOCK_ALIGNMENTS)[number];
export type BlockSpacing = (typeof BLOCK_SPACINGS)[number];

export interface BlockLayout {
  readonly align?: BlockAlignment;
  readonly indent?: number;
  readonly spacing?: BlockSpacing;
}

/** Any record that may carry a layout, checked and reduced to what it really says. */
export function blockLayoutOf(source: { readonly [name: string]: unknown }): BlockLayout {
  const align = BLOCK_ALIGNMENTS.find((known) => known === source['align']);
  const indent = clampIndent(source['indent']);
  const spacing = BLOCK_SPACINGS.find((known) => known === source['spacing']);
  return { ...(align && { align }), ...(indent > 0 && { indent }), ...(spacing && { spacing }) };
}

export function clampIndent(value: unknown): number {
  const level = Math.round(Number(value));
  return Number.isFinite(level) ? clamp(level, 0, MAX_BLOCK_INDENT) : 0;
}

type OpenNode = (state: ParserState, node: SyntaxNode, type: NodeType, layout: BlockLayout) => void;

/** Gives a block of the framework the three attributes, in the document, in HTML and in Markdown. */
export function withBlockLayoutAttrs(schema: NodeSchema, openNode: OpenNode): NodeSchema {
  return {
    ...schema,
    attrs: { ...schema.attrs, align: { default: null }, indent: { default: 0 }, spacing: { default: null } },
    parseDOM: schema.parseDOM?.map((rule) => readingAlso(rule as TagParseRule, layoutOfElement)),
    toDOM: (node) => {
      const drawn = schema.toDOM?.(node) ?? ['p', {}, 0];
      if (!Array.isArray(drawn) || !isAttributeRecord(drawn[1])) return drawn;
      const [tag, attributes, ...content] = drawn;
      return [tag, { ...attributes, dir: 'auto', ...layoutAttributes(node, attributes['style']) }, ...content];
    },
    parseMarkdown: {
      match: schema.parseMarkdown.match,
      runner: (state, node, type) => openNode(state, node, type, blockLayoutOf(node)),
    },
    toMarkdown: {
      match: schema.toMarkdown.match,
      runner: (state, node) => {
        const opening = openingDiv(node);
        if (opening) state.addNode('html', undefined, opening);
        writeBlock(state, node, schema);
        if (opening) state.addNode('html', undefined, '</div>');
      },
    },
  };
}

export const alignedParagraphSchema = paragraphSchema.extendSchema((base) => (ctx) => {
  return withBlockLayoutAttrs(base(ctx), (state, node, type, layout) => {
    state.openNode(type, layout);
    if (node.children) state.next(node.children);
    else state.addText(textOf(node));
    state.closeNode();
  });
});

export const alignedHeadingSchema = headingSchema.extendSchema((base) => (ctx) => {
  return withBlockLayoutAttrs(base(ctx), (state, node, type, layout) => {
    state
      .openNode(type, { ...layout, level: node['depth'] })
      .next(node.children)
      .closeNode();
  });
});

function writeBlock(state: SerializerState, node: Node, schema: NodeSchema): void {
  if (isNode(node, 'paragraph') && serializeParagraphKeepingEmptyLines(state, node)) return;
  schema.toMarkdown.runner(state, node);
}

function openingDiv(node: Node): string | null {
  const attributes = layoutAttributes(node);
  return Object.keys(attributes).length > 0 ? openingTag('div', attributes) : null;
}

/** The data attributes and the style that say the same; left is how text stands anyway. */
function layoutAttributes(node: Node, style?: unknown): Record<string, string> {
  const { align, indent, spacing } = blockLayoutOf(node.attrs);
  const attributes: Record<string, string> = {};
  const styles: string[] = typeof style === 'string' && style ? [style] : [];
  if (align && align !== 'left') {
    attributes['data-align'] = align;
    styles.push(`text-align:${align}`);
  }
  if (indent) {
    attributes['data-indent'] = String(indent);
    styles.push(`margin-inline-start:${indent * INDENT_STEP_EM}em`);
  }
  if (spacing) {
    attributes['data-spacing'] = spacing;
    styles.push(`line-height:${SPACING_LINE_HEIGHTS[spacing]}`);
  }
  return styles.length > 0 ? { ...attributes, style: styles.join(';') } : attributes;
}

function isAttributeRecord(value: unknown): value is Record<string, unknown> {
  return isRecord(value) && !('nodeType' in value);
}

/** The rule, with what `read` finds on the element besides. */
export function readingAlso(rule: TagParseRule, read: (element: HTMLElement) => Attrs): TagParseRule {
  return {
    ...rule,
    getAttrs: (element) => {
      const attributes = rule.getAttrs ? rule.getAttrs(element) : (rule.attrs ?? null);
      return attributes === false ? false : { ...attributes, ...read(element) };
    },
  };
}

function layoutOfElement(element: HTMLElement): BlockLayout {
  const { style, dataset } = element;
  const margin = /^([\d.]+)em$/.exec(style.marginInlineStart || style.marginLeft)?.[1];
  return {
    ...blockLayoutOf({
      align: style.textAlign,
      indent: margin && Number(margin) / INDENT_STEP_EM,
      spacing: spacingOfLineHeight(style.lineHeight),
    }),
    ...blockLayoutOf({ align: dataset['align'], indent: dataset['indent'], spacing: dataset['spacing'] }),
  };
}

function spacingOfLineHeight(lineHeight: string | undefined): BlockSpacing | undefined {
  return BLOCK_SPACINGS.find((spacing) => SPACING_LINE_HEIGHTS[spacing] === lineHeight);
}

/** Reading: takes the layout off the wrappers and gives it to the paragraphs and headings inside. */
export const blockAlignTransform = syntaxTransform('qvBlockAlign', (tree) => {
  if (tree.children) tree.children = applyAlign(tree.children);
});

export function applyAlign(siblings: readonly SyntaxNode[]): SyntaxNode[] {
  for (const node of siblings) {
    if (holdsBlocks(node)) node.children = applyAlign(node.children);
  }
  return replaceTagPairs(siblings, (tag) => {
    const layout = layoutOfDiv(tag);
    if (!layout) return null;
    return (inner) => {
      for (const block of inner) {
        if (block.type === 'paragraph' || block.type === 'heading') Object.assign(block, layout);
      }
      return inner;
    };
  });
}

/** The layout that an opening `div` names; null when the tag is something else or has text in its line. */
function layoutOfDiv({ name, attributes, rest }: HtmlTag): BlockLayout | null {
  if (name !== 'div' || rest !== '') return null;
  const style = attributes.get('style') ?? '';
  const margin = /margin-(?:inline-start|left):\s*([\d.]+)em/i.exec(style)?.[1];
  const layout = blockLayoutOf({
    align: (attributes.get('data-align') ?? /text-align:\s*([a-z]+)/i.exec(style)?.[1])?.toLowerCase(),
    indent: attributes.get('data-indent') ?? (margin && Number(margin) / INDENT_STEP_EM),
    spacing:
      attributes.get('data-spacing')?.toLowerCase() ?? spacingOfLineHeight(/line-height:\s*([\d.]+)/i.exec(style)?.[1]),
  });
  return Object.keys(layout).length > 0 ? layout : null;
}
