/**
 * The editor's Markdown parser. It reads as the framework's does, and notes beside it which text each top-level block
 * came from.
 */
import { parserMatchError } from '@milkdown/kit/exception';
import type { Node, NodeType, Schema } from '@milkdown/kit/prose/model';
import { type NodeSchema, ParserState, type RemarkParser } from '@milkdown/kit/transformer';
import { findDefinitions } from './cutting/definitions';
import { ownTextOf, ownTextStart, withoutByteOrderMark } from './cutting/own-text';
import { isRecordingSuppressed, type ParsedBlock, type PlacedNode, recordSource, sameObjects } from './source-record';
import { type SyntaxNode, textOf } from './syntax/syntax-tree';
import { rememberTurnTexts } from './turn-text';

export type RecordingParser = (markdown: string, record?: boolean) => Node;

export function createSourceRecordingParser(schema: Schema, remark: RemarkParser): RecordingParser {
  const dispatch = nodeDispatcher(schema);
  return (markdown, record = true) => {
    const ownStart = ownTextStart(markdown);
    const source = ownTextOf(markdown);
    const placeIn = ({ position }: SyntaxNode) => {
      const [start, end] = [position?.start.offset, position?.end.offset];
      return start === undefined || end === undefined ? null : { start: start - ownStart, end: end - ownStart };
    };

    const state = new ParserState(schema);
    let placed: PlacedNode[] = [];
    state.next = (nodes = []) => {
      for (const node of [nodes].flat()) {
        const made = dispatch(state, node);
        const place = made && placeIn(node);
        if (place) placed.push({ node: made, ...place });
      }
      return state;
    };
    const parsed: ParsedBlock[] = [];
    state.injectRoot = (root, type, attrs) => {
      state.openNode(type, attrs);
      for (const child of root.children ?? []) {
        const whole = placeIn(child);
        if (whole && whole.start < 0 && whole.end <= 0) continue;
        // A transcript can begin before the text, and end behind it.
        const place = whole && { start: Math.max(0, whole.start), end: Math.min(whole.end, source.length) };
        placed = [];
        const nodes = fillFrom(state, child);
        parsed.push({ nodes, placed, start: place && lineStartBefore(source, place.start), end: place && place.end });
      }
      return state;
    };

    const tree = remark.parse(
      markdown.slice(0, ownStart) + withoutByteOrderMark(markdown.slice(ownStart)),
    ) as SyntaxNode;
    separateDefinitions(tree, markdown);
    // Read before the plugins run: they take the definitions out of the tree.
    const definitions = record && !isRecordingSuppressed() ? findDefinitions(tree, markdown) : null;
    const changed = remark.runSync(tree as Parameters<typeof remark.runSync>[0], markdown) as SyntaxNode;
    if (markdown.includes('\r')) joinLineBreaks(changed);
    if (markdown.includes('`')) joinCodeLines(changed);
    state.next(changed);
    const document = state.toDoc();
    // A text without blocks still opens with a paragraph to type in. It stands behind that text, which is kept.
    if (parsed.every(({ nodes }) => nodes.length === 0)) {
      const end = source.length;
      parsed.splice(0, parsed.length, { nodes: document.children, placed: [], start: end, end });
    }
    if (definitions && holdsExactly(document, parsed)) {
      const own = definitions.map((definition) => ({ ...definition, start: definition.start - ownStart }));
      recordSource(source, parsed, own);
      rememberTurnTexts(document);
    }
    return document;
  };
}

/** The framework collects all types of the schema again for each node of the text. Answers the block that was made. */
function nodeDispatcher({ nodes, marks }: Schema): (state: ParserState, node: SyntaxNode) => Node | null {
  const types = [...Object.values(nodes), ...Object.values(marks)].map((type) => {
    const { parseMarkdown } = type.spec as NodeSchema;
    return { type: type as NodeType, ...parseMarkdown };
  });
  return (state, node) => {
    const found = types.find(({ match }) => match(node));
    if (!found) throw parserMatchError(node);
    const content = state.top()?.content;
    const before = content?.length;
    found.runner(state, node, found.type);
    const made = content?.length === (before ?? 0) + 1 ? content.at(-1) : null;
    return made?.isBlock ? made : null;
  };
}

/** An underlined heading claims the definitions above it for itself, though they stand on lines of their own. */
function separateDefinitions(node: SyntaxNode, source: string): void {
  let definitionEnd: { line: number; column: number; offset?: number } | undefined;
  for (const child of node.children ?? []) {
    const { position } = child;
    if (
      child.type === 'heading' &&
      position &&
      definitionEnd &&
      (position.start.offset ?? 0) < (definitionEnd.offset ?? 0)
    ) {
      const end = definitionEnd.offset ?? 0;
      const offset = end + (/^[\s>]*/.exec(source.slice(end, position.end.offset))?.[0].length ?? 0);
      position.start = { line: definitionEnd.line + 1, column: 1, offset };
    }
    if (child.type === 'definition') definitionEnd = position?.end;
    separateDefinitions(child, source);
  }
}

/**
 * Code goes on behind a line break of the text as behind a blank. The view would make two pieces of it as soon as somebody types
 * beside it.
 */
function joinCodeLines(node: SyntaxNode): void {
  if (node.type === 'inlineCode') node['value'] = textOf(node).replace(/\r?\n/g, ' ');
  node.children?.forEach(joinCodeLines);
}

/** The document knows one kind of line break; the serializer writes the note's own. */
function joinLineBreaks(node: SyntaxNode): void {
  if (typeof node.value === 'string') node.value = node.value.replace(/\r\n?/g, '\n');
  node.children?.forEach(joinLineBreaks);
}

/** Reads a syntax node and gives the document's nodes made of it. */
function fillFrom(state: ParserState, child: SyntaxNode): readonly Node[] {
  const filled = state.top()?.content ?? [];
  const before = filled.length;
  state.next(child);
  return filled.slice(before);
}

/** A block's indentation belongs to it: without it, an indented list or code reads otherwise. */
function lineStartBefore(text: string, start: number): number {
  let at = start;
  while (text[at - 1] === ' ' || text[at - 1] === '\t') at -= 1;
  return at === 0 || /[\n\r\uFEFF]/.test(text.charAt(at - 1)) ? at : start;
}

/** The schema may have filled or changed the document; then the stretches wouldn't fit. */
function holdsExactly(document: Node, parsed: readonly ParsedBlock[]): boolean {
  const nodes = parsed.flatMap((block) => block.nodes);
  return sameObjects(document.children, nodes);
}
