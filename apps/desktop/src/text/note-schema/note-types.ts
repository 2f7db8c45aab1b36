/**
 * The names of all that a note is made of: its nodes, its marks and their attributes. The framework takes any text for a
 * name and answers an unknown one with nothing, so whoever needs a type asks here, where a wrong name doesn't compile.
 */
import type { Mark, MarkType, Node, NodeType, Schema } from '@milkdown/kit/prose/model';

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
  table: [],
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
  html_comment: ['value'],
  text: [],
  hardbreak: ['isInline'],
  image: ['src', 'alt', 'title'],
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
export type NodeAttribute<Name extends NodeName> = (typeof NODES)[Name][number];
export type MarkAttribute<Name extends MarkName> = (typeof MARKS)[Name][number];

/** Blocks that rules already reckon with, though no editor of ours makes them yet. */
export type AwaitedNodeName = 'attachment_block' | 'processing_block' | 'meeting_recording_block';
export type KnownNodeName = NodeName | AwaitedNodeName;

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

/** Whether there is a node, and it is one of these. */
export function isNode(node: Node | null | undefined, ...names: readonly KnownNodeName[]): node is Node {
  return node != null && (names as readonly string[]).includes(node.type.name);
}

export function isMark({ type }: Mark, ...names: readonly MarkName[]): boolean {
  return (names as readonly string[]).includes(type.name);
}

/** The attributes of a node that is known to be of this type. Their values come from files and are still to be checked. */
export function attributesOf<Name extends NodeName>(
  { attrs }: Node,
  _name: Name,
): Readonly<Record<NodeAttribute<Name>, unknown>> {
  return attrs as Readonly<Record<NodeAttribute<Name>, unknown>>;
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
