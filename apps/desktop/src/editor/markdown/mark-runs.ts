/**
 * Regroups the formats of inline text before it is written, so that the fewest pairs of delimiters stand in the note and
 * none of them begins or ends with a blank: bold "ab" whose "b" is also italic becomes one bold pair around both.
 */
import type { Root } from 'mdast';
import type { Handle } from 'mdast-util-to-markdown';
import { writeAddressesBare } from './syntax/bare-addresses';
import { escapeLiteralDollars } from './syntax/literal-dollars';
import { applyNoteSerializerOptions, keepsAddressBrackets, standsOutside } from './serializer-options';
import { type SyntaxNode, syntaxExtension, textOf } from './syntax/syntax-tree';
import { putTextBelowHtml } from './syntax/text-below-html';

/** Every serialization begins here, at the root of the tree. */
export const markRunPass = syntaxExtension('qvMarkRunPass', {
  write: {
    handlers: {
      root: ((root: Root, _parent, state, info) => {
        applyNoteSerializerOptions(state);
        const marked = escapeLiteralDollars(
          withOwnMarkers(moveEdgeSpacesOutOfMarks(regroupMarkRuns(putTextBelowHtml(root as SyntaxNode)))),
        );
        const tree = (keepsAddressBrackets() ? marked : writeAddressesBare(marked)) as Root;
        if (!tree.children.some((child) => PHRASING.has(child.type))) return state.containerFlow(tree, info);
        const exit = state.enter('phrasing');
        const text = state.containerPhrasing({ type: 'paragraph', children: tree.children as never }, info);
        exit();
        return text;
      }) satisfies Handle,
    },
  },
});

const PHRASING: ReadonlySet<string> = new Set([
  'break',
  'delete',
  'emphasis',
  'footnote',
  'footnoteReference',
  'image',
  'imageReference',
  'inlineCode',
  'inlineMath',
  'link',
  'linkReference',
  'strong',
  'text',
]);

/** An inline node that is no format, with the formats around it, the outermost first. */
interface Leaf {
  readonly node: SyntaxNode;
  readonly marks: readonly SyntaxNode[];
}

export function regroupMarkRuns(node: SyntaxNode): SyntaxNode {
  if (!node.children) return node;
  const children = node.children.some(isMark)
    ? groupLeaves(node.children.flatMap((child) => leavesOf(child, [])))
    : node.children.map(regroupMarkRuns);
  return { ...node, children };
}

function leavesOf(node: SyntaxNode, marks: readonly SyntaxNode[]): Leaf[] {
  if (!isMark(node) || !node.children) return [{ node: regroupMarkRuns(node), marks }];
  return node.children.flatMap((child) => leavesOf(child, [...marks, node]));
}

/** The format that reaches furthest goes outside; of two that reach as far, the one that the author writes there. */
function groupLeaves(leaves: readonly Leaf[], open: readonly string[] = []): SyntaxNode[] {
  const nodes: SyntaxNode[] = [];
  for (let index = 0; index < leaves.length;) {
    const leaf = leaves[index] as Leaf;
    let widest: { readonly mark: SyntaxNode; readonly end: number } | null = null;
    for (const mark of leaf.marks) {
      const key = markKey(mark);
      if (open.includes(key)) continue;
      const end = reachOf(leaves, index, key);
      if (!widest || end > widest.end || (end === widest.end && standsOutside(mark.type, widest.mark.type))) {
        widest = { mark, end };
      }
    }
    if (widest) {
      const inside = groupLeaves(leaves.slice(index, widest.end), [...open, markKey(widest.mark)]);
      nodes.push({ ...widest.mark, children: inside });
      index = widest.end;
    } else {
      nodes.push(leaf.node);
      index += 1;
    }
  }
  return nodes;
}

function reachOf(leaves: readonly Leaf[], from: number, key: string): number {
  let end = from + 1;
  while (leaves[end]?.marks.some((mark) => markKey(mark) === key)) end += 1;
  return end;
}

const keys = new WeakMap<SyntaxNode, string>();

/** Equal for formats that are the same, whichever delimiter they were written with. */
function markKey(mark: SyntaxNode): string {
  const known = keys.get(mark);
  if (known !== undefined) return known;
  const { children: _children, position: _position, marker: _marker, ...identity } = mark;
  const key = JSON.stringify(identity);
  keys.set(mark, key);
  return key;
}

/** Delimiters beside a blank aren't read as such, so blanks at a format's edges go outside; an empty format goes. */
export function moveEdgeSpacesOutOfMarks(node: SyntaxNode): SyntaxNode {
  if (!node.children) return node;
  const children = node.children.map(moveEdgeSpacesOutOfMarks);
  return { ...node, children: children.flatMap((child) => (isMark(child) ? withSpacesOutside(child) : [child])) };
}

function withSpacesOutside(mark: SyntaxNode): SyntaxNode[] {
  const inside = [...(mark.children ?? [])];
  const lead = takeSpaces(inside, 0, /^\s+/);
  const trail = takeSpaces(inside, inside.length - 1, /(?<!\s)\s+$/);
  return [
    ...(lead ? [{ type: 'text', value: lead }] : []),
    ...(inside.length > 0 || !mark.children ? [{ ...mark, ...(mark.children && { children: inside }) }] : []),
    ...(trail ? [{ type: 'text', value: trail }] : []),
  ];
}

/** Cuts the blanks off the text at `index` and answers them; a text that held nothing else is removed. */
function takeSpaces(nodes: SyntaxNode[], index: number, spaces: RegExp): string {
  const node = nodes[index];
  if (node?.type !== 'text') return '';
  const text = textOf(node);
  const found = spaces.exec(text)?.[0] ?? '';
  const value = text.replace(spaces, '');
  if (value === '') nodes.splice(index, 1);
  else if (found) nodes[index] = { ...node, value };
  return found;
}

/**
 * Lets formats keep their stars where they begin or end together, as in `***a** b*`. The serializer is careful there and
 * would take underscores, but that reads well as long as plain text follows.
 */
function withOwnMarkers(node: SyntaxNode): SyntaxNode {
  if (!node.children) return node;
  const children = node.children.map(withOwnMarkers);
  const [first, second] = children;
  const [beforeLast, last] = children.slice(-2);
  const isPlain = (neighbour?: SyntaxNode) => neighbour !== undefined && !isStarred(neighbour);
  const keeps = (child: SyntaxNode) =>
    isStarred(node) &&
    isStarred(child) &&
    child.type !== node.type &&
    ((child === first && isPlain(second)) || (child === last && isPlain(beforeLast)));
  return { ...node, children: children.map((child) => (keeps(child) ? { ...child, keepsMarker: true } : child)) };
}

function isStarred({ type }: SyntaxNode): boolean {
  return type === 'strong' || type === 'emphasis';
}

function isMark(node: SyntaxNode): boolean {
  return node['isMark'] === true;
}
