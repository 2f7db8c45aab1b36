/** A document as JSON. Blocks that didn't change give the same objects again, so a long note costs its changes only. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorDocument } from './contract';

const blocks = new WeakMap<Node, unknown>();

export function editorDocumentOf(document: Node): EditorDocument {
  const content = document.children.map((block) => {
    const json = blocks.get(block) ?? block.toJSON();
    blocks.set(block, json);
    return json;
  });
  const { content: _content, ...rest } = document.copy().toJSON() as Record<string, unknown>;
  return { version: 1, document: { ...rest, content } };
}
