/**
 * A callout: a highlighted box in a note. It is stored as a quote whose first line is a marker, `> [!warning]- Title`; one
 * that came as HTML is read, too. Its type is whatever the author wrote in the marker; of looks there are only two. A type
 * that doesn't fit the look any more is kept, and written again when the look fits it.
 */
import type { Attrs, Node } from '@milkdown/kit/prose/model';
import { $nodeSchema } from '@milkdown/kit/utils';
import type { Blockquote, Paragraph } from 'mdast';
import type { Handle, Info, State } from 'mdast-util-to-markdown';
import { fieldsOf } from '@/domain/unknown-value';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import { decodeAttributeEntities } from '@/text/note-text/html-code';
import { isTypingArea } from '../markdown/empty-lines';
import {
  htmlValueOf,
  oneLine,
  type SyntaxNode,
  syntaxExtension,
  syntaxTransform,
  textOf,
} from '../markdown/syntax/syntax-tree';
import { holdsBlocks, type HtmlTag, readTag } from '../markdown/syntax/tag-pairs';
import { needsBlankLine } from './lists';
import { isOfKind, kindAttributes, type StoredBlock } from './stored-block';

export type CalloutVariant = 'tip' | 'info';

export interface CalloutAttrs {
  readonly variant: CalloutVariant;
  /** As written, in its own case. */
  readonly calloutType: string | null;
  readonly fold: CalloutFold;
  /** Whether the first paragraph stands in the line of the marker. */
  readonly titled: boolean;
  /** Whether an empty line follows that of the marker. */
  readonly gap: boolean;
}

/** `+` can be folded, `-` begins folded. */
export type CalloutFold = '+' | '-' | '';

const ASIDE = { tag: 'aside', className: 'qv-callout', kind: 'callout' };

const schema = $nodeSchema('callout_block', () => ({
  content: 'paragraph block*',
  group: 'block',
  defining: true,
  attrs: {
    variant: { default: 'tip', validate: 'string' },
    calloutType: { default: null, validate: 'string|null' },
    fold: { default: '', validate: 'string' },
    titled: { default: false, validate: 'boolean' },
    gap: { default: false, validate: 'boolean' },
  },
  parseDOM: [
    {
      tag: 'aside.qv-callout',
      getAttrs: ({ dataset }) =>
        checkedAttrs({
          variant: dataset['variant'],
          calloutType: dataset['calloutType'],
          fold: dataset['calloutFold'],
          titled: dataset['calloutTitled'] === 'true',
          gap: dataset['calloutGap'] === 'true',
        }),
    },
  ],
  toDOM: (node) => {
    const { variant, calloutType, fold, titled, gap } = calloutAttrsOf(node);
    return [
      'aside',
      {
        ...kindAttributes(ASIDE),
        'data-variant': variant,
        ...(calloutType && { 'data-callout-type': calloutType }),
        ...(fold && { 'data-callout-fold': fold }),
        ...(titled && { 'data-callout-titled': 'true' }),
        ...(gap && { 'data-callout-gap': 'true' }),
      },
      0,
    ];
  },
  parseMarkdown: {
    match: ({ type }) => type === 'qvCalloutBlock',
    runner: (state, { attrs, children }, type) => {
      state
        .openNode(type, checkedAttrs(fieldsOf(attrs)))
        .next(children)
        .closeNode();
    },
  },
  toMarkdown: {
    match: isCallout,
    runner: (state, node) => {
      state.openNode('qvCalloutBlock', undefined, { attrs: { ...node.attrs } });
      if (!node.children.every(isTypingArea)) state.next(node.content);
      state.closeNode();
    },
  },
}));

export function isCallout(node: Node): node is NoteNode<'callout_block'> {
  return isNode(node, 'callout_block');
}

export function calloutAttrsOf({ attrs }: Node): CalloutAttrs {
  return attrs as CalloutAttrs;
}

function checkedAttrs(source: { readonly [name: string]: unknown }): Attrs & CalloutAttrs {
  const { variant, calloutType } = source;
  return {
    variant: variant === 'info' ? 'info' : 'tip',
    calloutType: typeof calloutType === 'string' && calloutKindFromMarker(calloutType) ? calloutType : null,
    fold: calloutFoldFlag(source['fold']),
    titled: source['titled'] === true,
    gap: source['gap'] === true,
  };
}

export function calloutFoldFlag(value: unknown): CalloutFold {
  return value === '+' || value === '-' ? value : '';
}

/** The look of a type, or null for what can't be the name of one. */
export function calloutKindFromMarker(type: string): CalloutVariant | null {
  if (!/^[a-z][\w-]*$/i.test(type)) return null;
  return TIP_TYPES.has(type.toLowerCase()) ? 'tip' : 'info';
}

const TIP_TYPES: ReadonlySet<string> = new Set([
  'tip',
  'hint',
  'important',
  'question',
  'help',
  'faq',
  'warning',
  'caution',
  'attention',
  'danger',
  'error',
  'bug',
  'failure',
  'fail',
  'missing',
]);

/** The type that the callout shows and is written with. */
export function shownCalloutType({ variant, calloutType }: CalloutAttrs): string {
  return calloutType && calloutKindFromMarker(calloutType) === variant ? calloutType : variant;
}

// Its HTML, which is read but not written

export const calloutBlock: StoredBlock = {
  schema,
  readPair: (opening) =>
    isCalloutTag(opening)
      ? (blocks) => {
          const children = [...textParagraphs(opening.rest), ...blocks];
          return children.length > 0 ? [calloutOfTag(opening, children)] : [];
        }
      : null,
  readWhole: (html) => {
    const opening = readTag(html);
    if (!opening || !isCalloutTag(opening)) return null;
    const [text = '', ...behind] = opening.rest.split(/<\/aside\s*>/i);
    const paragraphs = behind.join('').trim() === '' ? textParagraphs(text) : [];
    return paragraphs.length > 0 ? calloutOfTag(opening, paragraphs) : null;
  },
};

/** Whether a tag opens a callout; other editors write theirs as a bare aside. */
function isCalloutTag(tag: HtmlTag): boolean {
  const isBare = tag.name === ASIDE.tag && !tag.isClosing && !tag.attributes.get('class')?.trim();
  return isBare || isOfKind(tag, ASIDE);
}

function calloutOfTag({ attributes }: HtmlTag, children: SyntaxNode[]): SyntaxNode {
  const variant = /^info/i.test(attributes.get('data-variant') ?? '') ? 'info' : 'tip';
  return { type: 'qvCalloutBlock', attrs: { variant }, children };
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

// Its Markdown

const markerTransform = syntaxTransform('qvCallouts', readCallouts);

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
  trim(cut.length - 1, /(?<!\s)\s+$/);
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
    lines.push(
      state.containerFlow({ type: 'blockquote', children: body } as Blockquote, info).replace(/(?<!\n)\n+$/, ''),
    );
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
  markerTransform,
  syntaxExtension('qvCalloutWriter', { write: { handlers: { qvCalloutBlock: writeCallout } } }),
].flat();
