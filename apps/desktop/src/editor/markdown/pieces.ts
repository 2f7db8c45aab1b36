/**
 * Splits a changed note into stretches that can be written as they were, and runs of new or changed blocks between them.
 * A changed block knows the one that stood in its place: there its definitions, its markers and the gaps around it are.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { isList, isNode } from '@/text/note-schema/note-types';
import { isTypingArea } from './empty-lines';
import { formOf, gapBefore, registrationOf, type SourceBlock, type SourceRecord } from './source-record';

/** Consecutive blocks of one record, from `first` through `last`. */
export interface Stretch {
  readonly record: SourceRecord;
  readonly first: number;
  readonly last: number;
}

export interface KeptPiece extends Stretch {
  readonly kind: 'kept';
}

export interface NewPiece {
  readonly kind: 'new';
  readonly nodes: readonly Node[];
  /** What stood there, one block for each node. */
  readonly replaces: Stretch | null;
}

export type Piece = KeptPiece | NewPiece;

/** A stretch of the note as it will be written. */
export type Part = KeptPiece | WrittenPiece;

export interface WrittenPiece extends NewPiece {
  readonly text: string;
  /** Whether the text is the old one with other words in it. */
  readonly isInPlace: boolean;
}

/** A longer run is cut, so that typing into it writes only a part of it again. */
const RUN_SIZE = 12_000;
/** So many changed paragraphs in a row are written one by one, each into its old text. */
const MOST_ALONE = 20;

/** Whether the text of a block may stay; else it is written anew although nothing, or only words, changed in it. */
export type MayKeep = (block: SourceBlock) => boolean;

/** `last` is the note as it was written last. */
export function groupPieces(document: Node, last: SourceRecord, mayKeep: MayKeep): Piece[] {
  const count = countedChildren(document);
  const pieces: Piece[] = [];
  let changed: Node[] = [];
  let before: KeptPiece | undefined;
  const closeChanged = (after?: KeptPiece) => {
    for (const piece of groupBetween(changed, blocksBetween(before, after, last), mayKeep)) {
      if (piece.kind === 'kept') addKept(pieces, piece);
      else pieces.push(piece);
    }
    changed = [];
  };

  for (let index = 0; index < count;) {
    const kept = keptBlockAt(document, index, count);
    const block = kept?.record.blocks[kept.first];
    if (!kept || !block || !mayKeep(block)) {
      changed.push(document.child(index));
      index += 1;
      continue;
    }
    closeChanged(kept);
    addKept(pieces, kept);
    before = kept;
    index += block.nodes.length;
  }
  closeChanged();
  return pieces;
}

export function stretchOf(piece: Piece | Part | undefined): Stretch | null {
  return piece?.kind === 'new' ? piece.replaces : (piece ?? null);
}

/** Adds a kept stretch, joined to the one before when it follows that in the note's own text. */
export function addKept(pieces: (Piece | Part)[], piece: KeptPiece): void {
  const last = pieces.at(-1);
  if (last?.kind === 'kept' && last.record === piece.record && last.last + 1 === piece.first) {
    pieces[pieces.length - 1] = { ...last, last: piece.last };
  } else {
    pieces.push(piece);
  }
}

/** An empty paragraph at the end that wasn't parsed is where the person types on; it isn't written. */
export function countedChildren(document: Node): number {
  const last = document.lastChild;
  return last && isTypingArea(last) && !registrationOf(last) ? document.childCount - 1 : document.childCount;
}

function keptBlockAt(document: Node, index: number, count: number): KeptPiece | null {
  const registration = registrationOf(document.child(index));
  if (!registration || registration.offset !== 0) return null;
  const { record, block } = registration;
  const nodes = record.blocks[block]?.nodes ?? [];
  const isWhole =
    index + nodes.length <= count && nodes.every((node, offset) => document.child(index + offset) === node);
  return isWhole ? { kind: 'kept', record, first: block, last: block } : null;
}

/** The blocks that stood between two kept ones. */
function blocksBetween(
  before: KeptPiece | undefined,
  after: KeptPiece | undefined,
  last: SourceRecord,
): Stretch | null {
  const record = (before ?? after)?.record ?? last;
  if (after && after.record !== record) return null;
  const [first, end] = [(before?.last ?? -1) + 1, after?.first ?? record.blocks.length];
  return first < end ? { record, first, last: end - 1 } : null;
}

/**
 * Keeps what holds the same again as before, because somebody took a change back. Several nodes can have come from one
 * line, and only together they are that line.
 */
function groupBetween(nodes: readonly Node[], old: Stretch | null, mayKeep: MayKeep): readonly Piece[] {
  if (!old) return groupChanged(nodes, null);
  const { record } = old;
  /** The last one comes first. */
  const byForm = new Map<string, number[]>();
  for (let index = old.last; index >= old.first; index -= 1) {
    const block = record.blocks[index];
    if (!block?.nodes[0] || !mayKeep(block)) continue;
    const form = formOf(block.nodes[0]);
    const alike = byForm.get(form);
    if (alike) alike.push(index);
    else byForm.set(form, [index]);
  }

  const pieces: Piece[] = [];
  let [start, first] = [0, old.first];
  const closeChanged = (end: number, next: number) => {
    const between = first < next ? { record, first, last: next - 1 } : null;
    pieces.push(...groupChanged(nodes.slice(start, end), between));
  };
  for (let at = 0; at < nodes.length;) {
    const isSame = (index: number) =>
      record.blocks[index]?.nodes.every((node, offset) => nodes[at + offset]?.eq(node)) === true;
    const node = nodes[at];
    const alike = (node && byForm.get(formOf(node))) ?? [];
    while ((alike.at(-1) ?? first) < first) alike.pop();
    const same = alike.findLast(isSame);
    if (same === undefined) {
      at += 1;
      continue;
    }
    closeChanged(at, same);
    pieces.push({ kind: 'kept', record, first: same, last: same });
    at += record.blocks[same]?.nodes.length ?? 1;
    [start, first] = [at, same + 1];
  }
  closeChanged(nodes.length, old.last + 1);
  return pieces;
}

/**
 * Finds for each changed node the block that it was, from both ends: what was inserted or deleted lies between. Blocks that
 * may be written into their old text, or have more than a blank line above them, stand alone; the others form runs.
 */
function groupChanged(nodes: readonly Node[], old: Stretch | null): NewPiece[] {
  const blocks = nodes.map((): number | null => null);
  const isSameKind = (node: Node | undefined, block: SourceBlock | undefined) =>
    node !== undefined && block?.nodes.length === 1 && block.nodes[0]?.type === node.type;
  if (old) {
    const { record } = old;
    let [start, first] = [0, old.first];
    while (first <= old.last && isSameKind(nodes[start], record.blocks[first])) blocks[start++] = first++;
    let [end, last] = [nodes.length - 1, old.last];
    while (last >= first && end >= start && isSameKind(nodes[end], record.blocks[last])) blocks[end--] = last--;
  }

  const pieces: NewPiece[] = [];
  let runSize = 0;
  nodes.forEach((node, index) => {
    const block = blocks[index] ?? null;
    const replaces = old && block !== null ? { record: old.record, first: block, last: block } : null;
    const run = pieces.at(-1);
    const standsAlone = replaces !== null && nodes.length <= MOST_ALONE;
    if (run && !standsAlone && mayFollow(run, node, replaces, runSize)) {
      const joined = run.replaces && replaces && { ...run.replaces, last: replaces.last };
      pieces[pieces.length - 1] = { kind: 'new', nodes: [...run.nodes, node], replaces: joined };
    } else {
      pieces.push({ kind: 'new', nodes: [node], replaces });
      runSize = 0;
    }
    runSize += node.nodeSize;
  });
  return pieces;
}

function mayFollow(run: NewPiece, node: Node, replaces: Stretch | null, runSize: number): boolean {
  const last = run.nodes.at(-1);
  // As long as a note itself, it must not be read again for the sake of a neighbour.
  if ([last, node].some((each) => isNode(each, 'transcription_block'))) return false;
  if (!run.replaces || !replaces) {
    return !run.replaces && !replaces && (runSize < RUN_SIZE || (isList(last) && isList(node)));
  }
  const { record, first } = replaces;
  const isPlain = isNode(last, 'paragraph') && isNode(node, 'paragraph');
  return (
    isPlain &&
    runSize < RUN_SIZE &&
    run.replaces.last + 1 === first &&
    gapBefore(record, first) === record.eol + record.eol
  );
}
