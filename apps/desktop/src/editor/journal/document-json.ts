/** A document as JSON. Blocks that didn't change give the same objects again, so a long note costs its changes only. */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import type { EditorDocument } from './contract';

const blocks = new WeakMap<Node, object>();
const written = new WeakMap<object, string>();

export function editorDocumentOf(document: Node): EditorDocument {
  const content = document.children.map((block) => {
    const json = blocks.get(block) ?? (block.toJSON() as object);
    blocks.set(block, json);
    return json;
  });
  const { content: _content, ...rest } = document.copy().toJSON() as Record<string, unknown>;
  return { version: 1, kinds: kindsOf(document.type.schema), document: { ...rest, content } };
}

/** Whether a document comes from an editor that knew fewer kinds of blocks, and so has others in their place. */
export function isOfOlderEditor({ kinds }: EditorDocument, schema: Schema): boolean {
  return kinds !== kindsOf(schema);
}

function kindsOf({ nodes }: Schema): string {
  return Object.keys(nodes).sort().join(' ');
}

/** What `JSON.stringify` writes, but blocks that didn't change keep their text. */
export function editorDocumentJson({ document, ...rest }: EditorDocument): string {
  const { content, ...root } = document as { readonly content: readonly object[] };
  const texts = content.map((block) => {
    const text = written.get(block) ?? JSON.stringify(block);
    written.set(block, text);
    return text;
  });
  return `${JSON.stringify({ ...rest, document: root }).slice(0, -2)},"content":[${texts.join(',')}]}}`;
}
