/**
 * Splits a changed note into stretches that can be written as they were, and runs of new or changed blocks between them.
 * A changed block knows the one that stood in its place: there its definitions, its markers and the gaps around it are.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { isList, isNode } from '@/text/note-schema/note-types';
import { isTypingArea } from './empty-lines';
import { gapBefore, registrationOf, type SourceBlock, type SourceRecord } from './source-record';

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

/** `mayKeep` can have a block written anew although nothing in it changed; `last` is the note as it was written last. */
export function groupPieces(document: Node, last: SourceRecord, mayKeep: (block: SourceBlock) => boolean): Piece[] {
  const count = countedChildren(document);
  const pieces: Piece[] = [];
  let changed: Node[] = [];
  let before: KeptPiece | undefined;
  const closeChanged = (after?: KeptPiece) => {
    pieces.push(...groupChanged(changed, blocksBetween(before, after, last)));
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
    if (run && mayFollow(run, node, replaces, runSize)) {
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
