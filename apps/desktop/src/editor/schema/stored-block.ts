/**
 * A block that Markdown has no words for: its schema, and how its stored HTML is read again. Most of them are an element,
 * and `elementBlock` makes all of such a block from one description.
 */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import type { Attrs, Node } from '@milkdown/kit/prose/model';
import type { NodeSchema } from '@milkdown/kit/transformer';
import { $nodeSchema } from '@milkdown/kit/utils';
import { isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { openingTag } from '@/text/note-text/html-code';
import type { SyntaxNode } from '../markdown/syntax/syntax-tree';
import { hasClass, type HtmlTag, readTag, type ReplacePair } from '../markdown/syntax/tag-pairs';
import { withoutStrayTags } from './stray-tags';
import {
  attributeSpecs,
  readStoredAttributes,
  type StoredAttributes,
  writeStoredAttributes,
} from './stored-attributes';

/** What is read becomes a syntax node, which the schema reads in turn. A block that is never stored has no reader. */
export interface StoredBlock {
  readonly schema: readonly MilkdownPlugin[];
  /** For a block whose tags stand around its content: what takes the place of all that. Null for the tag of another. */
  readonly readPair?: (opening: HtmlTag) => ReplacePair | null;
  /** For a block that is one piece of HTML. Null for that of another. */
  readonly readWhole?: (html: string) => SyntaxNode | null;
}

/** By its class or its kind a tag is known. */
interface ElementKind {
  readonly tag: string;
  readonly className: string;
  readonly kind: string;
}

interface StoredElement extends ElementKind {
  /** The type of its syntax node. */
  readonly record: string;
  readonly attributes: StoredAttributes;
  /** Each tag stands alone then, and what is between them is ordinary Markdown. Without content the element is one line. */
  readonly content?: string;
  /** Mends what older writers left between the tags. */
  readonly mendContent?: (blocks: SyntaxNode[], attrs: Attrs) => SyntaxNode[];
}

export function elementBlock(name: KnownNodeName, element: StoredElement): StoredBlock {
  const { tag, record, attributes, content, mendContent } = element;
  const closing = `</${tag}>`;
  const htmlAttributes = ({ attrs }: Node) => ({
    ...kindAttributes(element),
    ...writeStoredAttributes(attributes, attrs),
  });
  const recordOf = (opening: HtmlTag, blocks: SyntaxNode[]): SyntaxNode => {
    const attrs = readStoredAttributes(attributes, (stored) => opening.attributes.get(stored));
    return { type: record, attrs, children: mendContent ? mendContent(blocks, attrs) : blocks };
  };

  const schema = $nodeSchema(name, (): NodeSchema => ({
    ...(content ? { content, defining: true } : { atom: true }),
    group: 'block',
    attrs: attributeSpecs(attributes),
    parseDOM: [
      {
        tag: `${tag}.${element.className}`,
        getAttrs: (dom) => readStoredAttributes(attributes, (stored) => dom.getAttribute(stored)),
      },
    ],
    toDOM: (node) => (content ? [tag, htmlAttributes(node), 0] : [tag, htmlAttributes(node)]),
    parseMarkdown: {
      match: ({ type }) => type === record,
      runner: (state, { attrs, children }, type) => {
        state
          .openNode(type, attrs as Attrs)
          .next(children)
          .closeNode();
      },
    },
    toMarkdown: {
      match: (node) => isNode(node, name),
      runner: (state, node) => {
        const opening = openingTag(tag, htmlAttributes(node));
        if (!content) {
          state.addNode('html', undefined, opening + closing);
          return;
        }
        state
          .addNode('html', undefined, opening)
          .next(withoutStrayTags(node).content)
          .addNode('html', undefined, closing);
      },
    },
  }));

  if (content) {
    const readPair = (opening: HtmlTag) =>
      isOfKind(opening, element) && opening.rest === '' ? (blocks: SyntaxNode[]) => [recordOf(opening, blocks)] : null;
    return { schema, readPair };
  }
  const readWhole = (html: string) => {
    const opening = readTag(html);
    return opening && isOfKind(opening, element) && opening.rest === closing ? recordOf(opening, []) : null;
  };
  return { schema, readWhole };
}

export function kindAttributes({ className, kind }: ElementKind): Record<string, string> {
  return { class: className, 'data-quenvarlis-block': kind };
}

export function isOfKind(opening: HtmlTag, { tag, className, kind }: ElementKind): boolean {
  if (opening.name !== tag || opening.isClosing) return false;
  return hasClass(opening, className) || opening.attributes.get('data-quenvarlis-block')?.toLowerCase() === kind;
}
