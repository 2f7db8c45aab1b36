/** A document as JSON. Blocks that didn't change give the same objects again, so a long note costs its changes only. */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import type { NodeName } from '@/text/note-schema/note-types';
import type { EditorDocument } from './contract';

const records = new WeakMap<Node, BlockRecord>();
const texts = new WeakMap<BlockRecord, string>();

/** They can be as long as a note itself, so their turns, items, rows and words are kept one by one. */
const IN_PARTS: ReadonlySet<string> = new Set<NodeName>([
  'transcription_block',
  'bullet_list',
  'ordered_list',
  'blockquote',
  'table',
]);

interface BlockRecord {
  readonly type: string;
  readonly content: readonly BlockRecord[];
}

export function editorDocumentOf(document: Node): EditorDocument {
  return { version: 1, kinds: kindsOf(document.type.schema), document: recordInParts(document) };
}

function recordInParts(node: Node): BlockRecord {
  const { content: _content, ...rest } = node.copy().toJSON() as BlockRecord;
  return { ...rest, content: node.children.map(recordOf) };
}

function recordOf(block: Node): BlockRecord {
  const record =
    records.get(block) ?? (IN_PARTS.has(block.type.name) ? recordInParts(block) : (block.toJSON() as BlockRecord));
  records.set(block, record);
  return record;
}

/** Whether a document comes from an editor that knew fewer kinds of blocks, and so has others in their place. */
export function isOfOlderEditor({ kinds }: EditorDocument, schema: Schema): boolean {
  return kinds !== kindsOf(schema);
}

function kindsOf({ nodes }: Schema): string {
  return Object.keys(nodes).sort().join(' ');
}

/** The same text as from `JSON.stringify`, but blocks that didn't change aren't written again. */
export function editorDocumentJson({ document, ...rest }: EditorDocument): string {
  return `${JSON.stringify(rest).slice(0, -1)},"document":${textInParts(document as BlockRecord)}}`;
}

function textInParts({ content, ...rest }: BlockRecord): string {
  return `${JSON.stringify(rest).slice(0, -1)},"content":[${content.map(textOf).join(',')}]}`;
}

function textOf(block: BlockRecord): string {
  const text = texts.get(block) ?? (IN_PARTS.has(block.type) ? textInParts(block) : JSON.stringify(block));
  texts.set(block, text);
  return text;
}
