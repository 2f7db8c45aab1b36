/**
 * The invisible marks that tie the text of an office document to its source: one on each side of a source paragraph, others
 * for blocks and formats. In a note they are links without words, or comments. `officeAnchorIntegrityPlugin` keeps them in
 * place while a person writes between them.
 */
import type { DOMOutputSpec, Node } from '@milkdown/kit/prose/model';
import type { NodeSchema, SerializerState } from '@milkdown/kit/transformer';
import { $node } from '@milkdown/kit/utils';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import { type SyntaxNode, syntaxTransform, textOf } from '../markdown/syntax/syntax-tree';

/** Stands in every note that goes back into its document. */
export const OFFICE_NOTE_MARKER = '<!-- quenvarlis-office:v2 -->';

const EDGE = /^quenvarlis-(?:office|odf):(p|end):(\d+)$/;
const EDGE_COMMENT = /^<!--\s*quenvarlis-(?:office|odf)-(p|end):(\d+)\s*-->$/;
const BLOCK_OR_FORMAT =
  /^quenvarlis-office:(?:blocks:[\w-]+|mark:\d+:\d+:(?:bold|italic|strike):(?:start|end)):[\da-f]{64}$/;

/** Where the text of a source paragraph begins ("p") or ends. */
export interface OfficeEdge {
  readonly edge: 'p' | 'end';
  /** The number of the source paragraph. */
  readonly id: string;
}

/** Null for anchors of blocks and formats, and for all other addresses. */
export function officeEdgeOf(value: string): OfficeEdge | null {
  return edgeIn(EDGE.exec(value));
}

function edgeIn(found: RegExpExecArray | null): OfficeEdge | null {
  const [, edge, id] = found ?? [];
  return id ? { edge: edge === 'p' ? 'p' : 'end', id } : null;
}

/** Whether a link with this address is an anchor. */
export function isOfficeAddress(url: unknown): url is string {
  return typeof url === 'string' && (EDGE.test(url) || BLOCK_OR_FORMAT.test(url));
}

export function isOfficeComment(html: string): boolean {
  return EDGE_COMMENT.test(html.trim());
}

/** Whether the table came from an office document: it holds one of its anchors. */
function holdsOfficeAnchor({ type, value, children = [] }: SyntaxNode): boolean {
  const isAnchor = type === 'qvOfficeAnchor' && String(value).startsWith('quenvarlis-office:');
  return isAnchor || children.some(holdsOfficeAnchor);
}

// Reading

export const officeAnchorTransform = syntaxTransform('qvOfficeAnchor', (tree, source) => {
  if (source.includes('quenvarlis-o')) readAnchors(tree);
});

function readAnchors(node: SyntaxNode): void {
  const { type, children } = node;
  if (!children) return;
  // A comment on a line of its own is a block, which takes no room.
  const isBlockComment = type === 'paragraph' && children.length === 1 && children[0]?.type === 'html';
  if (isBlockComment) return;
  node.children = withEmptyParagraph(
    children.map((child) => {
      const value = anchorValueOf(child);
      if (value === null) readAnchors(child);
      return value === null ? child : { type: 'qvOfficeAnchor', value };
    }),
  );
  if (type === 'table' && holdsOfficeAnchor(node)) node['officeSourceTable'] = true;
}

function anchorValueOf(node: SyntaxNode): string | null {
  if (node.type === 'link') return isOfficeAddress(node['url']) ? node['url'] : null;
  return node.type === 'html' && isOfficeComment(textOf(node)) ? textOf(node) : null;
}

/** A source paragraph without text would have no place for the caret. */
export function withEmptyParagraph(children: SyntaxNode[]): SyntaxNode[] {
  const [start, end] = children;
  if (!start || !end || children.length !== 2) return children;
  const [first, last] = [start, end].map((node) => {
    const value = node.type === 'qvOfficeAnchor' ? textOf(node) : '';
    return officeEdgeOf(value) ?? edgeIn(EDGE_COMMENT.exec(value.trim()));
  });
  const isPair = first?.edge === 'p' && last?.edge === 'end' && first.id === last.id;
  return isPair ? [start, { type: 'qvOfficeEmptyParagraph', value: first.id }, end] : children;
}

// In the document

const anchor = inlineMark('office_anchor', 'data-qv-office-anchor', {
  syntaxType: 'qvOfficeAnchor',
  toDOM: (attributes) => ['span', { hidden: 'true', ...attributes }],
  write: (state, value) => {
    if (isOfficeAddress(value)) state.addNode('link', [], undefined, { url: value, title: null });
    else state.addNode('html', undefined, value);
  },
});

/** Takes no room, but gives the line its height. */
const WORD_JOINER = '\u2060';

const emptyParagraph = inlineMark('office_empty_paragraph', 'data-qv-office-empty-paragraph', {
  syntaxType: 'qvOfficeEmptyParagraph',
  toDOM: (attributes) => ['span', { 'aria-hidden': 'true', ...attributes }, WORD_JOINER],
  write: () => {},
});

export const officeAnchorSchemas = [anchor, emptyParagraph].flat();

interface Forms {
  readonly syntaxType: string;
  readonly toDOM: (attributes: Readonly<Record<string, string>>) => DOMOutputSpec;
  readonly write: (state: SerializerState, value: string) => void;
}

function inlineMark(name: 'office_anchor' | 'office_empty_paragraph', attribute: string, forms: Forms) {
  const { syntaxType, toDOM, write } = forms;
  const valueOf = (node: Node) => String(attributesOf(node, name).value);
  return $node(name, (): NodeSchema => ({
    inline: true,
    group: 'inline',
    atom: true,
    selectable: false,
    attrs: { value: { default: '', validate: 'string' } },
    parseDOM: [
      { tag: `span[${attribute}]`, getAttrs: (element) => ({ value: element.getAttribute(attribute) ?? '' }) },
    ],
    toDOM: (node) => toDOM({ [attribute]: valueOf(node) }),
    parseMarkdown: {
      match: ({ type }) => type === syntaxType,
      runner: (state, node, type) => void state.addNode(type, { value: textOf(node) }),
    },
    toMarkdown: {
      match: (node) => isNode(node, name),
      runner: (state, node) => write(state, valueOf(node)),
    },
  }));
}
