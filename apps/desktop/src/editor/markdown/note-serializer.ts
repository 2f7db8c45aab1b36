/**
 * Writes a document as Markdown by what its schema says, as the framework's serializer does. That one joins formats and moves
 * their blanks while it builds the tree, which takes a paragraph's nodes times themselves, and then nobody knows any more
 * that `[**two** words](a)` was one link. Here each text gets all its formats; `mark-runs` joins them, and knows better.
 */
import { serializerMatchError } from '@milkdown/kit/exception';
import type { Mark, Node, Schema } from '@milkdown/kit/prose/model';
import {
  type MarkSchema,
  type NodeSchema,
  type RemarkParser,
  type Serializer,
  SerializerState,
} from '@milkdown/kit/transformer';
import type { Root } from 'mdast';
import { isNode } from '@/text/note-schema/note-types';
import type { SyntaxNode } from './syntax/syntax-tree';
import { turnWriter } from './turn-text';

export function createNoteSerializer(schema: Schema, remark: RemarkParser): Serializer {
  const writeNode = writerOf(Object.values(schema.nodes).map(({ spec }) => (spec as NodeSchema).toMarkdown));
  const writeMark = writerOf(Object.values(schema.marks).map(({ spec }) => (spec as MarkSchema).toMarkdown));
  /** `own` is the one speaker turn that the document is made for; all others come with their text. */
  const write = (document: Node, own?: Node): string => {
    const writeTurn = turnWriter(schema, (turn) => write(schema.topNodeType.create(null, turn), turn).trimEnd());
    const root: SyntaxNode = { type: 'root', children: [] };
    const open: SyntaxNode[] = [root];
    const state = new SerializerState(schema);

    const add = (node: SyntaxNode): SyntaxNode => {
      const parent = open.at(-1) ?? root;
      (parent.children ??= []).push(node);
      return node;
    };
    state.openNode = (type, value, props) => {
      open.push(add({ ...props, type, ...(value && { value }) }));
      return state;
    };
    state.closeNode = () => {
      open.pop();
      return state;
    };
    state.addNode = (type, children, value, props) => {
      add({ ...props, type, ...(value && { value }), ...(children && { children }) });
      return state;
    };
    state.withMark = (_mark, type, value, props) => state.openNode(type, value, { ...props, isMark: true });
    state.next = (nodes) => {
      for (const node of 'nodeSize' in nodes ? [nodes] : nodes.content) {
        if (isNode(node, 'transcript_turn') && node !== own) {
          add({ type: 'html', value: writeTurn(node) });
          continue;
        }
        const depth = open.length;
        if (!byPriority(marksToWrite(node)).some((mark) => writeMark(state, mark, node))) writeNode(state, node);
        if (node.isInline) open.length = depth;
      }
      return state;
    };

    state.next(document);
    return remark.stringify({ type: 'root', children: root.children?.[0]?.children ?? [] } as Root);
  };
  return (document) => write(document);
}

/**
 * A mark such as code takes the text into itself. A picture or a line break has none, and would be gone. What ties a text to
 * its source isn't part of any format.
 */
function marksToWrite(node: Node): readonly Mark[] {
  if (node.isText) return node.marks;
  return isNode(node, 'office_anchor') ? [] : node.marks.filter(({ type }) => !type.spec.code);
}

/** The outermost first. */
function byPriority(marks: readonly Mark[]): readonly Mark[] {
  const priorityOf = ({ type }: Mark) => Number((type.spec as MarkSchema).priority ?? 50);
  return marks.toSorted((a, b) => priorityOf(a) - priorityOf(b));
}

interface Writer<Written, Rest extends unknown[], Answer> {
  readonly match: (written: Written) => boolean;
  readonly runner: (state: SerializerState, written: Written, ...rest: Rest) => Answer;
}

/** The framework collects all types of the schema again for each node. */
function writerOf<Written extends Node | Mark, Rest extends unknown[], Answer>(
  writers: readonly Writer<Written, Rest, Answer>[],
): Writer<Written, Rest, Answer>['runner'] {
  return (state, written, ...rest) => {
    const found = writers.find(({ match }) => match(written));
    if (!found) throw serializerMatchError(written.type);
    return found.runner(state, written, ...rest);
  };
}
