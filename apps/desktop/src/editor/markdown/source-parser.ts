/**
 * The editor's Markdown parser. It reads as the framework's does, and notes beside it which text each top-level block
 * came from.
 */
import { parserMatchError } from '@milkdown/kit/exception';
import type { Node, NodeType, Schema } from '@milkdown/kit/prose/model';
import { type NodeSchema, ParserState, type RemarkParser } from '@milkdown/kit/transformer';
import { collectDefinitions, ownTextStart } from './definitions';
import { isRecordingSuppressed, type ParsedBlock, recordSource, sameObjects } from './source-record';
import type { SyntaxNode } from './syntax-tree';

export type RecordingParser = (markdown: string, record?: boolean) => Node;

export function createSourceRecordingParser(schema: Schema, remark: RemarkParser): RecordingParser {
  const dispatch = nodeDispatcher(schema);
  return (markdown, record = true) => {
    const state = new ParserState(schema);
    state.next = (nodes = []) => {
      for (const node of [nodes].flat()) dispatch(state, node);
      return state;
    };
    const parsed: ParsedBlock[] = [];
    const ownStart = ownTextStart(markdown);
    const text = markdown.slice(ownStart);
    state.injectRoot = (root, type, attrs) => {
      state.openNode(type, attrs);
      for (const child of root.children ?? []) {
        const [start, end] = [child.position?.start.offset, child.position?.end.offset];
        if (start === undefined || end === undefined) parsed.push({ nodes: fillFrom(state, child), start, end });
        else if (start >= ownStart) {
          parsed.push({ nodes: fillFrom(state, child), start: start - ownStart, end: end - ownStart });
        }
      }
      return state;
    };

    const tree = remark.parse(markdown);
    // Read before the plugins run: they take the definitions out of the tree.
    const definitions = record && !isRecordingSuppressed() ? collectDefinitions(tree as SyntaxNode, markdown) : null;
    const changed = remark.runSync(tree, markdown) as SyntaxNode;
    if (markdown.includes('\r')) joinLineBreaks(changed);
    state.next(changed);
    const document = state.toDoc();
    // A text without blocks still opens with a paragraph to type in. It stands behind that text, which is kept.
    if (parsed.every(({ nodes }) => nodes.length === 0)) {
      parsed.splice(0, parsed.length, { nodes: document.children, start: text.length, end: text.length });
    }
    if (definitions && holdsExactly(document, parsed)) recordSource(text, parsed, definitions);
    return document;
  };
}

/** The framework collects all types of the schema again for each node of the text. */
function nodeDispatcher({ nodes, marks }: Schema): (state: ParserState, node: SyntaxNode) => void {
  const types = [...Object.values(nodes), ...Object.values(marks)].map((type) => {
    const { parseMarkdown } = type.spec as NodeSchema;
    return { type: type as NodeType, ...parseMarkdown };
  });
  return (state, node) => {
    const found = types.find(({ match }) => match(node));
    if (!found) throw parserMatchError(node);
    found.runner(state, node, found.type);
  };
}

/** The document knows one kind of line break; the serializer writes the note's own. */
function joinLineBreaks(node: SyntaxNode): void {
  if (typeof node.value === 'string') node.value = node.value.replace(/\r\n?/g, '\n');
  node.children?.forEach(joinLineBreaks);
}

/** What the syntax node became. */
function fillFrom(state: ParserState, child: SyntaxNode): readonly Node[] {
  const filled = state.top()?.content ?? [];
  const before = filled.length;
  state.next(child);
  return filled.slice(before);
}

/** The schema may have filled or changed the document; then the stretches wouldn't fit. */
function holdsExactly(document: Node, parsed: readonly ParsedBlock[]): boolean {
  const nodes = parsed.flatMap((block) => block.nodes);
  return sameObjects(document.children, nodes);
}
