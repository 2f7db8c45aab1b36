/**
 * Empty lines that a person leaves between blocks. Markdown has no word for them, so a saved note writes "<br />" in
 * their place. Only a serialization inside `withMarkdownSerializeContext` does that; in any other they vanish.
 */
import { Fragment, type Node, type Schema } from '@milkdown/kit/prose/model';
import type { Serializer, SerializerState } from '@milkdown/kit/transformer';
import { isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { isNode } from '@/text/note-schema/note-types';

interface SerializeContext {
  readonly document: Node;
  readonly keepEmptyLines: boolean;
}

const contexts = new WeakMap<Schema, SerializeContext>();

export function withMarkdownSerializeContext(serialize: Serializer, keepEmptyLines: boolean): Serializer {
  return (document) => {
    const { schema } = document.type;
    const outer = contexts.get(schema);
    contexts.set(schema, { document, keepEmptyLines });
    try {
      return serialize(document);
    } finally {
      if (outer) contexts.set(schema, outer);
      else contexts.delete(schema);
    }
  };
}

export function isSerializeContextActive(schema: Schema): boolean {
  return contexts.has(schema);
}

export function keepsEmptyLines(schema: Schema): boolean {
  return contexts.get(schema)?.keepEmptyLines ?? false;
}

/** The empty paragraph at a note's end is where typing goes on; it isn't part of the text. */
export function isTypingArea(node: Node | null | undefined): boolean {
  return isNode(node, 'paragraph') && node.content.size === 0;
}

/** The note without the empty paragraph that stands above a first block of work under way: it is there to write on, too. */
export function withoutPlaceAbove(document: Node): Node {
  const { firstChild: place } = document;
  if (!place || !isTypingArea(place) || !isLiveCaptureBlock(document.maybeChild(1))) return document;
  return document.copy(document.content.cut(place.nodeSize));
}

/** Whether this empty paragraph ends the note, and not merely the stretch of blocks that is written just now. */
export function endsSerializedNote(node: Node): boolean {
  const context = contexts.get(node.type.schema);
  return !context || context.document.lastChild === node;
}

/** Writes a paragraph inside a serialize context; answers false outside of one. */
export function serializeParagraphKeepingEmptyLines(state: SerializerState, node: Node): boolean {
  const context = contexts.get(node.type.schema);
  if (!context) return false;

  state.openNode('paragraph');
  const { content } = withoutLastBreak(node);
  const keepsLine = content.size === 0 && context.keepEmptyLines && !endsSerializedNote(node);
  if (keepsLine) state.addNode('html', undefined, '<br />');
  else state.next(content);
  state.closeNode();
  return true;
}

/**
 * Line breaks that end a paragraph can't be written, also with a blank behind them: they would read back as a backslash. Nor can
 * a line of nothing but blanks, which would come once more with each opening.
 */
export function withoutLastBreak(node: Node): Node {
  if (/^[ \t]+$/.test(node.textContent) && node.children.every((child) => child.isText)) return node.copy();
  const end =
    node.children.findLastIndex((child) => !isBreak(child) && (!child.isText || child.text?.trim() !== '')) + 1;
  const first = node.children.findIndex((child, index) => index >= end && isBreak(child));
  return first < 0 ? node : node.copy(Fragment.from(node.children.slice(0, first)));
}

function isBreak(node: Node): boolean {
  return isNode(node, 'hardbreak');
}
