/**
 * Callouts in Markdown: a quote whose first line is a marker with an optional title, `> [!warning]- Title`. Whatever the
 * body holds is written as in any quote.
 */
import type { Blockquote, Paragraph } from 'mdast';
import type { Handle, Info, State } from 'mdast-util-to-markdown';
import { htmlValueOf, type SyntaxNode, syntaxExtension, syntaxTransform, textOf } from '../markdown/syntax-tree';
import { holdsBlocks } from '../markdown/tag-pairs';
import { type CalloutAttrs, calloutFoldFlag, calloutKindFromMarker, shownCalloutType } from './calloutBlock';
import { needsBlankLine } from './lists';

const callouts = syntaxTransform('qvCallouts', readCallouts);

/** The innermost first, so that callouts nest. */
function readCallouts(node: SyntaxNode): void {
  if (!holdsBlocks(node)) return;
  node.children.forEach(readCallouts);
  node.children = node.children.map((child) => calloutOf(child) ?? child);
}

const MARKER = /^\[!([^\]]+)\]([+-]?)$/;

function calloutOf(quote: SyntaxNode): SyntaxNode | null {
  const [first, ...others] = quote.type === 'blockquote' ? (quote.children ?? []) : [];
  if (first?.type !== 'paragraph') return null;
  const [marker, ...inlines] = first.children ?? [];
  const [, calloutType = '', fold] = MARKER.exec(markerText(marker)) ?? [];
  const variant = calloutKindFromMarker(calloutType);
  if (!variant) return null;

  const lineEnd = inlines.findIndex(({ type }) => type === 'break');
  const title = trimmed(lineEnd < 0 ? inlines : inlines.slice(0, lineEnd));
  const text = trimmed(lineEnd < 0 ? [] : inlines.slice(lineEnd + 1));
  const attrs: CalloutAttrs = {
    variant,
    calloutType,
    fold: calloutFoldFlag(fold),
    titled: title.length > 0,
    gap: text.length === 0 && linesBetween(first, others[0]) > 0,
  };
  const paragraphs = [title, text].filter((line) => line.length > 0);
  return {
    type: 'qvCalloutBlock',
    attrs,
    children: [...paragraphs.map((children) => ({ type: 'paragraph', children })), ...others],
    ...(quote.position && { position: quote.position }),
  };
}

/** The parser takes markers for a convention of other tools. One that its author escaped is no marker. */
function markerText(node: SyntaxNode | undefined): string {
  const isMarker =
    node?.type === 'qvMarkdownConvention' ||
    (node?.type === 'qvEscapedMarkdownConvention' && node['literal'] === false);
  return isMarker ? textOf(node) : '';
}

function trimmed(inlines: readonly SyntaxNode[]): SyntaxNode[] {
  const cut = [...inlines];
  const trim = (index: number, blanks: RegExp) => {
    const node = cut[index];
    if (node?.type !== 'text') return;
    const value = textOf(node).replace(blanks, '');
    cut.splice(index, 1, ...(value ? [{ ...node, value }] : []));
  };
  trim(0, /^\s+/);
  trim(cut.length - 1, /\s+$/);
  return cut;
}

function linesBetween(above: SyntaxNode, below: SyntaxNode | undefined): number {
  const [end, start] = [above.position?.end.line, below?.position?.start.line];
  return end && start ? start - end - 1 : 0;
}

interface CalloutNode {
  readonly attrs: CalloutAttrs;
  readonly children?: readonly SyntaxNode[];
}

declare module 'mdast' {
  interface RootContentMap {
    qvCalloutBlock: Literal & CalloutNode & { type: 'qvCalloutBlock' };
  }
}

const writeCallout: Handle = ({ attrs, children = [] }: CalloutNode, _parent, state, info) => {
  const exit = state.enter('blockquote');
  const title = attrs.titled ? writeTitle(children[0], state, info) : null;
  const body = withoutEmptyEnds(title === null ? children : children.slice(1));
  const lines = [`[!${shownCalloutType(attrs)}]${attrs.fold}${title ? ` ${title}` : ''}`];
  if (body[0]) {
    if (attrs.gap || needsBlankLine(body[0])) lines.push('');
    lines.push(state.containerFlow({ type: 'blockquote', children: body } as Blockquote, info).replace(/\n+$/, ''));
  }
  const text = state.indentLines(lines.join('\n'), (line, _index, isBlank) => (isBlank ? '>' : `> ${line}`));
  exit();
  return text;
};

/** Null for what has to stay in the body: a title has one line and no layout. */
function writeTitle(first: SyntaxNode | undefined, state: State, info: Info): string | null {
  if (first?.type !== 'paragraph') return null;
  if (isEmptyLine(first)) return '';
  const exits = [state.enter('paragraph'), state.enter('phrasing')];
  // Behind the marker nothing begins a line, so a title such as "1. Pack" needs no escapes.
  const text = state.containerPhrasing(first as unknown as Paragraph, { ...info, before: ' ', after: '\n' });
  for (const exit of exits.toReversed()) exit();
  return text.trim().includes('\n') ? null : text.trim();
}

/** Empty lines right behind the marker aren't written, nor is the last one, where typing goes on. */
function withoutEmptyEnds(blocks: readonly SyntaxNode[]): SyntaxNode[] {
  const last = blocks.at(-1);
  const start = blocks.findIndex((block) => !isEmptyLine(block));
  return start < 0 ? [] : blocks.slice(start, last && isEmptyLine(last) ? -1 : undefined);
}

function isEmptyLine(block: SyntaxNode): boolean {
  return block.type === 'paragraph' && (!block.children?.length || htmlValueOf(block) === '<br />');
}

export const calloutMarkdown = [
  callouts,
  syntaxExtension('qvCalloutWriter', { write: { handlers: { qvCalloutBlock: writeCallout } } }),
].flat();
