/**
 * Whether a heading is folded, and how many blocks its fold hides at most. Markdown has no words for it, so a folded
 * heading is stored inside a `div` that says so. What a fold covers and how it behaves is decided elsewhere.
 */
import type { Attrs, Node, TagParseRule } from '@milkdown/kit/prose/model';
import { headingFoldSize, isCollapsedHeading } from '@/text/heading-fold/ranges';
import { openingTag } from '@/text/note-text/html-code';
import { type SyntaxNode, syntaxTransform } from '../markdown/syntax/syntax-tree';
import { holdsBlocks, replaceTagPairs } from '../markdown/syntax/tag-pairs';
import { alignedHeadingSchema, blockLayoutOf, readingAlso } from './block-layout';

/**
 * Adds the fold to the aligned heading and leaves the rest to that schema. When Markdown is read,
 * the fold arrives as fields that `headingCollapsedTransform` has put on the syntax node, so the
 * transform has to run before the runner here.
 */
export const collapsibleHeadingSchema = alignedHeadingSchema.extendSchema((base) => (ctx) => {
  const heading = base(ctx);
  return {
    ...heading,
    attrs: { ...heading.attrs, collapsed: { default: false }, foldSize: { default: null } },
    parseDOM: heading.parseDOM?.map((rule) => readingAlso(rule as TagParseRule, foldOfElement)),
    toDOM: (node) => {
      const drawn = heading.toDOM?.(node) ?? ['h2', {}, 0];
      // Attributes can only be merged into the array form; a drawing of another kind is passed on
      // without the fold.
      if (!Array.isArray(drawn)) return drawn;
      const [tag, attributes, ...content] = drawn;
      return [tag, { ...attributes, ...foldAttributes(node) }, ...content];
    },
    parseMarkdown: {
      match: heading.parseMarkdown.match,
      runner: (state, node, type) => {
        const { depth, collapsed, foldSize, children } = node;
        // Unless `collapsed` is exactly true, neither field is passed on and the defaults hold:
        // not folded, no size.
        state
          .openNode(type, { ...blockLayoutOf(node), level: depth, ...(collapsed === true && { collapsed, foldSize }) })
          .next(children)
          .closeNode();
      },
    },
    toMarkdown: {
      match: heading.toMarkdown.match,
      runner: (state, node) => {
        const isFolded = isCollapsedHeading(node);
        // The fold's `div` opens before the heading's own runner and closes after it, so a layout
        // `div` from that runner lies inside. Both halves hang on the same condition, or a tag
        // would be left without its partner.
        if (isFolded) state.addNode('html', undefined, openingTag('div', foldAttributes(node)));
        heading.toMarkdown.runner(state, node);
        if (isFolded) state.addNode('html', undefined, '</div>');
      },
    },
  };
});

/** Also drawn on the heading's element. */
export function foldAttributes(heading: Node): Record<string, string> {
  if (!isCollapsedHeading(heading)) return {};
  const size = headingFoldSize(heading);
  return { 'data-qv-collapsed': 'true', ...(size !== null && { 'data-qv-fold': String(size) }) };
}

function foldOfElement({ dataset }: HTMLElement): Attrs {
  return dataset['qvCollapsed'] === 'true' ? { collapsed: true, foldSize: parseFoldSize(dataset['qvFold']) } : {};
}

/**
 * The number of blocks, or null if none can be read: "3" gives 3, while a missing value, "", "-1"
 * and "1.5" fail the pattern. A row of digits too long to be held exactly passes the pattern, but
 * is turned into null by the check below.
 */
function parseFoldSize(written: string | undefined): number | null {
  const size = /^\d+$/.test(written ?? '') ? Number(written) : null;
  return Number.isSafeInteger(size) ? size : null;
}

/** Reading: takes the wrappers away and folds the headings inside. */
export const headingCollapsedTransform = syntaxTransform('qvHeadingCollapsed', (tree) => {
  if (tree.children) tree.children = unwrapCollapsedHeadings(tree.children);
});

function unwrapCollapsedHeadings(siblings: readonly SyntaxNode[]): SyntaxNode[] {
  for (const node of siblings) {
    // Containers such as quotes come first, so wrappers inside them are already gone when the
    // pairs among these siblings are replaced.
    if (holdsBlocks(node)) node.children = unwrapCollapsedHeadings(node.children);
  }
  return replaceTagPairs(siblings, ({ name, attributes, rest }) => {
    // Null leaves the pair as it stands. Text in the line after the tag counts as `rest` and would
    // be lost with the wrapper.
    if (name !== 'div' || !attributes.has('data-qv-collapsed') || rest !== '') return null;
    const fold = { collapsed: true, foldSize: parseFoldSize(attributes.get('data-qv-fold')) };
    return (inner) => {
      // Only the content is handed back, which drops both tags; from here on the fold lives on the
      // headings alone.
      foldHeadings(inner, fold);
      return inner;
    };
  });
}

/**
 * Goes down through other nodes, since a layout `div` may stand between the wrapper and its
 * heading. Every heading found gets the same fold and size.
 */
function foldHeadings(nodes: readonly SyntaxNode[], fold: { collapsed: boolean; foldSize: number | null }): void {
  for (const node of nodes) {
    if (node.type === 'heading') Object.assign(node, fold);
    else if (node.children) foldHeadings(node.children, fold);
  }
}
