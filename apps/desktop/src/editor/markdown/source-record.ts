/**
 * Remembers for every block of a parsed note the stretch of text that it came from. Nodes never change, and an edit
 * replaces only those that it touches: a registered node that is found in a later document is unchanged text.
 */
import { Fragment, type Node, type Schema } from '@milkdown/kit/prose/model';
import { type Definitions, definitionsByLabel, type FoundDefinition } from './cutting/definitions';
import { isTypingArea } from './empty-lines';
import { isTableCell } from '@/text/note-schema/note-types';
import { detectNoteMarkdownStyle, type NoteMarkdownStyle } from './note-style';

export interface SourceRecord {
  readonly text: string;
  /** The top-level nodes as parsed. */
  readonly children: readonly Node[];
  readonly blocks: readonly SourceBlock[];
  readonly eol: '\n' | '\r\n';
  /** Made on first use. */
  readonly style: NoteMarkdownStyle;
  /** A stretch of the text reads wrongly without them. */
  readonly definitions: Definitions;
}

export interface SourceBlock extends Place {
  readonly nodes: readonly Node[];
  /** The same as the parser made them: their inner nodes know their places. */
  readonly parsed: readonly Node[];
  /** Link definitions inside the block, which no node holds. */
  readonly definitions: readonly string[];
}

export interface Place {
  readonly start: number;
  readonly end: number;
}

export interface PlacedNode extends Place {
  readonly node: Node;
}

/** What one node of the syntax tree became, and where it and its inner nodes stood. */
export interface ParsedBlock {
  readonly nodes: readonly Node[];
  readonly placed: readonly PlacedNode[];
  readonly start: number | null;
  readonly end: number | null;
}

interface Registration {
  readonly record: SourceRecord;
  readonly block: number;
  readonly offset: number;
}

const registrations = new WeakMap<Node, Registration>();
const places = new WeakMap<Node, Place>();
const lastRecords = new WeakMap<Schema, SourceRecord>();
let suppressed = 0;

export function registrationOf(node: Node): Registration | undefined {
  return registrations.get(node);
}

/** Where a node inside a parsed block stood, counted from the block's first character. */
export function placeOf(node: Node): Place | undefined {
  return places.get(node);
}

/** Whether both hold the very same nodes, which also means that nothing in them changed. */
export function sameObjects(a: readonly Node[], b: readonly Node[]): boolean {
  return a.length === b.length && a.every((node, index) => node === b[index]);
}

/** Long blocks are few, and take as long to write down as to compare. */
const LONG_BLOCK = 10_000;

/** The same for blocks that are the same. Of many that only say the same, those in another format have another one. */
export function formOf(node: Node): string {
  return node.nodeSize < LONG_BLOCK ? JSON.stringify(node) : node.textContent;
}

export function isRecordingSuppressed(): boolean {
  return suppressed > 0;
}

/** Parses or serializes without reading or recording how the note was written. */
export function withoutSourceRecording<T>(work: () => T): T {
  suppressed += 1;
  try {
    return work();
  } finally {
    suppressed -= 1;
  }
}

/** The record of the note on screen, for the moment when none of its blocks is left unchanged. */
export function lastSourceRecord(schema: Schema): SourceRecord | undefined {
  return lastRecords.get(schema);
}

/** Stands in for the record of a note that was never parsed, such as one that came back from a crash. */
export const EMPTY_RECORD: SourceRecord = {
  text: '',
  children: [],
  blocks: [],
  eol: '\n',
  style: {},
  definitions: new Map(),
};

/** `opened` is the same note as it was parsed: it tells how the note is written when no block of it is left. */
export function rememberLastSourceRecord(document: Node, opened = document): void {
  const recorded = document.children.find(registrationOf) ?? opened.children.find(registrationOf);
  const record = recorded && registrationOf(recorded)?.record;
  if (record) lastRecords.set(document.type.schema, record);
  else lastRecords.delete(document.type.schema);
}

/**
 * The same document, with every block that `recorded` holds, too, taken from there. A note that comes back from the
 * journal was never parsed; without this its first edit would write all of it anew. Of blocks that look alike, but may be
 * written in different ways, the one that follows on the block before is meant.
 */
export function adoptRecordedBlocks(document: Node, recorded: Node): Node {
  const orderOf = new Map(recorded.children.map((node, place) => [node, place]));
  const own = new Set(document.children);
  const isEdited = document.children.some((node) => orderOf.has(node));
  const byForm = new Map<string, Node[]>();
  for (const node of recorded.children) {
    if (own.has(node)) continue;
    const form = formOf(node);
    const alike = byForm.get(form);
    if (alike) alike.push(node);
    else byForm.set(form, [node]);
  }

  let before = -1;
  const adopted = (node: Node): Node => {
    if (orderOf.has(node)) return node;
    // After an edit the empty line at the end may be a new one, which is no part of the text.
    if (isEdited && node === document.lastChild && isTypingArea(node)) return node;
    const alike = byForm.get(formOf(node)) ?? [];
    const next = alike.find((candidate) => (orderOf.get(candidate) ?? 0) > before && candidate.eq(node));
    const found = next ?? (isTypingArea(node) ? undefined : alike.find((candidate) => candidate.eq(node)));
    if (found) alike.splice(alike.indexOf(found), 1);
    return found ?? node;
  };
  const children = document.children.map((node) => {
    const kept = adopted(node);
    before = orderOf.get(kept) ?? before;
    return kept;
  });
  return document.copy(Fragment.from(children));
}

export function recordSource(
  text: string,
  parsed: readonly ParsedBlock[],
  definitions: readonly FoundDefinition[],
): void {
  const links = definitions.filter(({ isLink }) => isLink);
  const blocks = toBlocks(text, parsed).map(({ nodes, placed, start, end }): SourceBlock => {
    for (const place of placed) {
      places.set(place.node, { start: place.start - start, end: place.end - start });
      const [line, ...others] = isTableCell(place.node) ? place.node.children : [];
      if (line && others.length === 0) places.set(line, insideCell(text, place, start));
    }
    const own = links.filter((definition) => definition.start >= start && definition.start < end);
    return { nodes, parsed: nodes, start, end, definitions: own.map((definition) => definition.text) };
  });
  const children = parsed.flatMap(({ nodes }) => nodes);
  register({ text, children, blocks, definitions: definitionsByLabel(definitions) });
}

/** The words of a cell, which begins with its bar; of an empty one the place behind its first blank. */
function insideCell(text: string, { start, end }: Place, blockStart: number): Place {
  const cell = text.slice(start, end);
  const [opening = ''] = /^\|?[ \t]*/.exec(cell) ?? [];
  const words = cell.slice(opening.length).replace(/(?<![ \t])[ \t]*\|?$/, '');
  const from = start - blockStart + (words ? opening.length : (/^\|?[ \t]?/.exec(cell)?.[0].length ?? 0));
  return { start: from, end: from + words.length };
}

function register(source: Pick<SourceRecord, 'text' | 'children' | 'blocks' | 'definitions'>): void {
  let style: NoteMarkdownStyle | undefined;
  const record: SourceRecord = {
    ...source,
    eol: lineBreakOf(source.text),
    get style() {
      return (style ??= detectNoteMarkdownStyle(source.text));
    },
  };
  record.blocks.forEach(({ nodes }, block) => {
    nodes.forEach((node, offset) => registrations.set(node, { record, block, offset }));
  });
}

/** A piece of a note as it was read. */
export interface ReadPiece {
  readonly blocks: readonly Node[];
  /** How deep its first block is the rest of the last one before it, as `asRest` says. */
  readonly levels: number;
  readonly isBelowBlank: boolean;
}

/**
 * Makes one record of a note that was read in pieces, so that it is kept as if it had been read at once. Nothing changes
 * when the document holds more than whole pieces.
 */
export function joinSourceRecords(document: Node, pieces: readonly ReadPiece[]): void {
  const records: SourceRecord[] = [];
  const blocks: SourceBlock[] = [];
  const children: Node[] = [];
  const joined = new Set<Node>();
  let offset = 0;
  for (const { blocks: own, levels } of pieces) {
    const record = own[0] && registrationOf(own[0])?.record;
    if (!record || !sameObjects(record.children, own)) return;
    records.push(record);
    const moved = record.blocks.map((block) => ({ ...block, start: offset + block.start, end: offset + block.end }));
    offset += record.text.length;

    const [open, rest] = [blocks.at(-1), moved[0]];
    const whole = document.maybeChild(children.length - 1);
    if (levels > 0 && open && rest && whole) {
      const definitions = [...open.definitions, ...rest.definitions];
      movePlaces(rest.parsed, rest.start - open.start);
      joined.add(whole);
      blocks.splice(-1, 1, { nodes: [whole], parsed: [whole], start: open.start, end: rest.end, definitions });
      children.splice(-1, 1, whole);
    }
    blocks.push(...moved.slice(levels > 0 ? 1 : 0));
    children.push(...own.slice(levels > 0 ? 1 : 0));
  }
  if (records.length < 2 || !sameObjects(children, document.children)) return;
  for (const block of joined) placeJoined(block);

  const text = records.map((record) => record.text).join('');
  // Of two definitions with the same label the first one counts.
  const definitions = new Map(records.toReversed().flatMap((record) => [...record.definitions]));
  register({ text, children, blocks, definitions });
  rememberLastSourceRecord(document);
}

/** Of a text that was read in pieces: what each of them gave. */
const parts = new WeakMap<Node, readonly Node[]>();

/** `whole` is the text `before` with the one behind it. */
export function rememberParts(whole: Node, before: Node, next: Node): void {
  parts.set(whole, [...(parts.get(before) ?? [before]), next]);
}

/** The pieces in which a long text was read. All but the first begin with a letter that stands for the text before. */
export function partsOf(text: Node): readonly Node[] | undefined {
  return parts.get(text);
}

/** A block that pieces were joined to begins where the first of them did. */
function placeJoined(node: Node): Place | undefined {
  const known = places.get(node);
  if (known) return known;
  const inside = parts.get(node) ?? (node.isTextblock ? [] : node.children);
  const found = inside.flatMap((part) => placeJoined(part) ?? []);
  const [first, last] = [found[0], found.at(-1)];
  if (!first || !last) return undefined;
  const place = { start: first.start, end: last.end };
  places.set(node, place);
  return place;
}

/** Moves the places of nodes by so many characters, because another block holds them now. */
function movePlaces(nodes: readonly Node[], by: number): void {
  for (const node of nodes) {
    const place = places.get(node);
    if (place) places.set(node, { start: place.start + by, end: place.end + by });
    movePlaces(node.children, by);
  }
}

/**
 * Blocks that share a span stand inside one wrapper and can only be kept together. A node without a usable span takes
 * what is left between its neighbours, or isn't kept at all.
 */
function toBlocks(text: string, parsed: readonly ParsedBlock[]): (Place & Pick<ParsedBlock, 'nodes' | 'placed'>)[] {
  const blocks: { nodes: Node[]; placed: PlacedNode[]; start: number; end: number }[] = [];
  let cursor = 0;
  let pending: ParsedBlock[] = [];

  const placePending = (limit: number) => {
    const between = text.slice(cursor, limit);
    const nodes = pending.flatMap((block) => block.nodes);
    if (nodes.length > 0 && between.trim() !== '') {
      const start = cursor + between.length - between.trimStart().length;
      const placed = pending.flatMap((block) => block.placed);
      blocks.push({ nodes, placed, start, end: cursor + between.trimEnd().length });
    }
    pending = [];
  };

  for (const block of parsed) {
    const { nodes, placed, start, end } = block;
    const last = blocks.at(-1);
    if (last && start === last.start && end === last.end) {
      last.nodes.push(...nodes);
      last.placed.push(...placed);
    } else if (start === null || end === null || start < cursor || end < start) {
      pending.push(block);
    } else {
      placePending(start);
      if (nodes.length > 0) blocks.push({ nodes: [...nodes], placed: [...placed], start, end });
      cursor = end;
    }
  }
  placePending(text.length);
  return blocks;
}

function lineBreakOf(text: string): '\n' | '\r\n' {
  const all = text.match(/\n/g)?.length ?? 0;
  const withReturn = text.match(/\r\n/g)?.length ?? 0;
  return withReturn > 0 && withReturn * 2 >= all ? '\r\n' : '\n';
}

/** The text before the block at `index`; for the number of blocks, the text behind the last one. */
export function gapBefore(record: SourceRecord, index: number): string {
  const start = record.blocks[index - 1]?.end ?? 0;
  return record.text.slice(start, record.blocks[index]?.start ?? record.text.length);
}

export function blockText(record: SourceRecord, first: number, last = first): string {
  return record.text.slice(record.blocks[first]?.start, record.blocks[last]?.end);
}

/** A document that came to hold the same as a freshly parsed one is from now on written as that one was. */
export function takeOverSourceRecord(document: Node, parsed: Node): void {
  const record = parsed.firstChild && registrationOf(parsed.firstChild)?.record;
  if (!record || !sameObjects(record.children, parsed.children)) return;
  const children = document.children.slice(0, parsed.childCount);
  const shown = new Map(parsed.children.map((node, index) => [node, children[index] ?? node]));
  const blocks = record.blocks.map((block) => ({
    ...block,
    nodes: block.nodes.map((node) => shown.get(node) ?? node),
  }));
  register({ text: record.text, definitions: record.definitions, children, blocks });
  rememberLastSourceRecord(document);
}
