/**
 * Splits a changed note into stretches that can be written as they were, and runs of new or changed blocks between them.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { isNode } from '@/text/note-schema/note-types';
import { isTypingArea } from './empty-lines';
import { registrationOf, type SourceBlock, type SourceRecord } from './source-record';

/** Consecutive blocks of one record, from `first` through `last`. */
export interface KeptPiece {
  readonly kind: 'kept';
  readonly record: SourceRecord;
  readonly first: number;
  readonly last: number;
}

export interface NewPiece {
  readonly kind: 'new';
  readonly nodes: readonly Node[];
}

export type Piece = KeptPiece | NewPiece;

/** A stretch of the note as it will be written. */
export type Part = KeptPiece | (NewPiece & { readonly text: string });

/** A longer run is cut, so that typing into it writes only a part of it again. */
const RUN_SIZE = 12_000;

/** `mayKeep` can have a block written anew although nothing in it changed. */
export function groupPieces(document: Node, mayKeep: (block: SourceBlock) => boolean): Piece[] {
  const count = countedChildren(document);
  const pieces: Piece[] = [];
  let run: Node[] = [];
  let runSize = 0;
  const closeRun = () => {
    if (run.length > 0) pieces.push({ kind: 'new', nodes: run });
    run = [];
    runSize = 0;
  };

  for (let index = 0; index < count;) {
    const kept = keptBlockAt(document, index, count);
    const node = document.child(index);
    if (kept && mayKeep(kept.block)) {
      closeRun();
      addKept(pieces, { kind: 'kept', record: kept.record, first: kept.index, last: kept.index });
      index += kept.block.nodes.length;
      continue;
    }
    if (runSize >= RUN_SIZE && !(isList(run.at(-1)) && isList(node))) closeRun();
    run.push(node);
    runSize += node.nodeSize;
    index += 1;
  }
  closeRun();
  return pieces;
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

function keptBlockAt(document: Node, index: number, count: number) {
  const registration = registrationOf(document.child(index));
  if (!registration || registration.offset !== 0) return null;
  const block = registration.record.blocks[registration.block];
  if (!block || index + block.nodes.length > count) return null;
  const isWhole = block.nodes.every((node, offset) => document.child(index + offset) === node);
  return isWhole ? { record: registration.record, index: registration.block, block } : null;
}

export function isList(node: Node | undefined): boolean {
  return isNode(node, 'bullet_list') || isNode(node, 'ordered_list');
}
