/**
 * The names of all that a note is made of: its nodes, its marks and their attributes. The framework takes any text for a
 * name and answers an unknown one with nothing, so whoever needs a type asks here, where a wrong name doesn't compile.
 */
import type { Mark, MarkType, Node, NodeType, Schema } from '@milkdown/kit/prose/model';
import type { Transform } from '@milkdown/kit/prose/transform';

const NODES = {
  doc: [],
  paragraph: ['align', 'indent', 'spacing'],
  heading: ['id', 'level', 'align', 'indent', 'spacing', 'collapsed', 'foldSize'],
  blockquote: [],
  code_block: ['language'],
  hr: [],
  bullet_list: ['spread'],
  ordered_list: ['order', 'spread'],
  list_item: ['label', 'listType', 'spread', 'checked'],
  table: ['officeSourceTable'],
  table_header_row: [],
  table_row: [],
  table_header: ['colspan', 'rowspan', 'colwidth', 'alignment'],
  table_cell: ['colspan', 'rowspan', 'colwidth', 'alignment'],
  footnote_definition: ['label'],
  callout_block: ['variant', 'calloutType', 'fold', 'titled', 'gap'],
  toggle_block: ['collapsed'],
  transcription_block: [
    'source',
    'blockId',
    'label',
    'provenance',
    'baseline',
    'linked',
    'unlinkedManual',
    'audioDeleted',
    'audioNoticeClosed',
    'bilingual',
    'originalsHidden',
    'meetingAudio',
  ],
  transcription_body: [],
  transcript_turn: [
    'speakerId',
    'audioSource',
    'speakerConfidence',
    'name',
    'time',
    'ord',
    'me',
    'start',
    'end',
    'turnId',
    'sourceLanguage',
    'targetLanguage',
    'sourceRevision',
    'translationEpoch',
    'translationStatus',
    'bilingual',
  ],
  attachment_block: ['name', 'size', 'mime', 'source', 'url', 'storageId', 'artifactId'],
  processing_block: ['processId', 'kind', 'label'],
  meeting_recording_block: ['recordingId'],
  html_comment: ['value'],
  office_anchor: ['value'],
  office_empty_paragraph: ['value'],
  text: [],
  hardbreak: ['isInline'],
  image: [
    'src',
    'alt',
    'title',
    'width',
    'height',
    'cropLeft',
    'cropTop',
    'cropRight',
    'cropBottom',
    'cropZoom',
    'cropX',
    'cropY',
    'cropAspect',
  ],
  html: ['value'],
  footnote_reference: ['label'],
  wiki_link: ['source', 'target', 'label'],
} as const satisfies Record<string, readonly string[]>;

const MARKS = {
  emphasis: ['marker'],
  strong: ['marker'],
  inlineCode: [],
  link: ['href', 'title'],
  strike_through: [],
  underline: [],
  subscript: [],
  superscript: [],
  spoiler: [],
  textColor: ['color'],
  highlight: ['color'],
  fontFamily: ['value'],
  fontSize: ['value'],
  reveal: [],
  markdownConvention: [],
  escapedMarkdownConvention: ['raw', 'visible', 'literal'],
} as const satisfies Record<string, readonly string[]>;

export type NodeName = keyof typeof NODES;
export type MarkName = keyof typeof MARKS;

/**
 * For sets that are asked for the name of any node:
 * `const OPAQUE: ReadonlySet<string> = new Set<KnownNodeName>(['table'])`.
 */
export type KnownNodeName = NodeName;

type AttributeName<Name> = Name extends NodeName
  ? (typeof NODES)[Name][number]
  : Name extends MarkName
    ? (typeof MARKS)[Name][number]
    : string;
/** Their values come from files and are still to be checked. */
export type NoteAttributes<Name extends KnownNodeName | MarkName> = Readonly<Record<AttributeName<Name>, unknown>>;

type Named<Kind extends Node | Mark, Name extends KnownNodeName | MarkName> = Omit<Kind, 'type' | 'attrs'> & {
  readonly type: Kind['type'] & { readonly name: Name };
  readonly attrs: NoteAttributes<Name>;
};
/** A node of this type: a wrong name of an attribute doesn't compile. */
export type NoteNode<Name extends KnownNodeName> = Named<Node, Name>;

interface WithSchema {
  readonly schema: Schema;
}

/** Every node type by its name: `const { callout_block } = noteTypes(state)`. */
export function noteTypes({ schema }: WithSchema): Readonly<Record<NodeName, NodeType>> {
  return schema.nodes as Readonly<Record<NodeName, NodeType>>;
}

export function noteMarks({ schema }: WithSchema): Readonly<Record<MarkName, MarkType>> {
  return schema.marks as Readonly<Record<MarkName, MarkType>>;
}

/** Whether there is a node, and it is of this type. */
export function isNode<Name extends KnownNodeName>(node: Node | null | undefined, name: Name): node is NoteNode<Name> {
  return node?.type.name === name;
}

/** Whether there is a list, with bullets or with numbers. */
export function isList(node: Node | null | undefined): boolean {
  return isNode(node, 'bullet_list') || isNode(node, 'ordered_list');
}

/** Whether there is a cell of a table, in its header or below. */
export function isTableCell(node: Node | null | undefined): node is NoteNode<'table_cell' | 'table_header'> {
  return isNode(node, 'table_cell') || isNode(node, 'table_header');
}

export function isMark<Name extends MarkName>(mark: Mark, name: Name): mark is Named<Mark, Name> {
  return mark.type.name === name;
}

/** The attributes of a node that is known to be of this type. */
export function attributesOf<Name extends NodeName>({ attrs }: Node, _name: Name): NoteAttributes<Name> {
  return attrs as NoteAttributes<Name>;
}

/** Sets attributes of the node at this position, which is known to be of this type. */
export function setAttributes<Change extends Transform, Name extends NodeName>(
  change: Change,
  position: number,
  _name: Name,
  values: Partial<NoteAttributes<Name>>,
): Change {
  for (const [attribute, value] of Object.entries(values)) change.setNodeAttribute(position, attribute, value);
  return change;
}

/** Called once, when an editor starts: throws when its schema lacks something that is named here. */
export function checkNoteTypes({ nodes, marks }: Schema): void {
  const missing = [...missingNames(NODES, nodes), ...missingNames(MARKS, marks)];
  if (missing.length > 0) throw new Error(`The editor's schema lacks: ${missing.join(', ')}.`);
}

function missingNames(
  named: Readonly<Record<string, readonly string[]>>,
  types: Readonly<Record<string, NodeType | MarkType>>,
): string[] {
  return Object.entries(named).flatMap(([name, attributes]) => {
    const type = types[name];
    if (!type) return [name];
    return attributes.filter((attribute) => !(attribute in (type.spec.attrs ?? {}))).map((lost) => `${name}.${lost}`);
  });
}
