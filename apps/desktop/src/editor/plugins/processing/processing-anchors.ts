/**
 * Follows the blocks of work under way, be it a process or a meeting, through every change of the note, and knows which of them a
 * change lost or doubled. Only what a change touched is looked at.
 */
import { isHistoryTransaction } from '@milkdown/kit/prose/history';
import type { Node } from '@milkdown/kit/prose/model';
import type { Transaction } from '@milkdown/kit/prose/state';
import {
  PROCESSING_ANCHOR_MUTATION_META,
  PROCESSING_ANCHOR_REFRESH_META,
  TRANSIENT_ANCHOR_META,
} from '@/domain/transaction-meta';
import { isNode } from '@/text/note-schema/note-types';
import { changedRangesOfTransaction, stepsStayInTextblocks } from '../../document/changed-ranges';

export interface ProcessingAnchor {
  /** Of the process, or of the recording of the meeting. */
  readonly id: string;
  readonly node: Node;
  readonly pos: number;
}

export interface ProcessingAnchors {
  /** One for each id, in the order of the note. */
  readonly anchors: readonly ProcessingAnchor[];
  /** Blocks that are too much: an undo brought them back. */
  readonly surplus: readonly ProcessingAnchor[];
  /** Blocks that an edit took out, with the places where they belong. */
  readonly lost: readonly ProcessingAnchor[];
  /** The ids whose blocks were taken out for good. */
  readonly ended: ReadonlySet<string>;
}

export function findAnchors(doc: Node): ProcessingAnchors {
  const anchors = anchorsBetween(doc, 0, doc.content.size);
  return { anchors, surplus: [], lost: [], ended: new Set() };
}

export function followAnchors(before: ProcessingAnchors, tr: Transaction): ProcessingAnchors {
  if (!tr.docChanged) return before;
  const ended = endedAfter(before.ended, tr);
  const found = anchorsAfter(before, tr);
  const known = [before.anchors, before.surplus, before.lost].flat();
  const isIdle = found.length + known.length === 0;
  if (isIdle && ended === before.ended) return before;

  const isUndo = isHistoryTransaction(tr);
  const anchors = found.filter((anchor) => {
    if (isUndo && ended.has(anchor.id)) return false;
    const rivals = found.filter(({ id }) => id === anchor.id);
    const old = before.anchors.find(({ id }) => id === anchor.id);
    const place = old && tr.mapping.map(old.pos);
    // An undo brings a block back to where it was before the edit.
    const kept = rivals.find(({ pos }) => (pos === place) !== isUndo) ?? rivals[0];
    return anchor === kept;
  });
  const isGone = ({ id }: ProcessingAnchor) => !ended.has(id) && !anchors.some((anchor) => anchor.id === id);
  return {
    anchors,
    surplus: found.filter((anchor) => !anchors.includes(anchor)),
    lost: [
      ...before.lost.filter(isGone).map((anchor) => ({ ...anchor, pos: tr.mapping.map(anchor.pos, -1) })),
      ...before.anchors.filter(isGone).map((anchor) => ({ ...anchor, pos: placeAfter(tr, anchor, before.anchors) })),
    ],
    ended,
  };
}

function endedAfter(ended: ReadonlySet<string>, tr: Transaction): ReadonlySet<string> {
  const removed: unknown = tr.getMeta(PROCESSING_ANCHOR_MUTATION_META);
  if (typeof removed === 'string') return new Set([...ended, removed]);
  const placed: unknown = tr.getMeta(TRANSIENT_ANCHOR_META);
  return typeof placed === 'string' && ended.has(placed) ? new Set([...ended].filter((id) => id !== placed)) : ended;
}

/** The blocks of running work after a change: those that are left, and those that it brought in. */
function anchorsAfter({ anchors, surplus }: ProcessingAnchors, tr: Transaction): readonly ProcessingAnchor[] {
  const found = new Map<number, ProcessingAnchor>();
  const add = (anchor: ProcessingAnchor) => found.set(anchor.pos, anchor);
  for (const { pos, id } of [...anchors, ...surplus]) {
    const places = [tr.mapping.map(pos), tr.mapping.map(pos, -1)];
    const anchor = places.map((place) => anchorAt(tr.doc, place)).find((each) => each?.id === id);
    if (anchor) add(anchor);
  }
  const ranges = stepsStayInTextblocks(tr) ? [] : changedRangesOfTransaction(tr, tr.doc);
  for (const { from, to } of ranges) anchorsBetween(tr.doc, from, to).forEach(add);
  return [...found.values()].sort((one, other) => one.pos - other.pos);
}

function anchorAt(doc: Node, pos: number): ProcessingAnchor | null {
  const node = pos < doc.content.size ? doc.nodeAt(pos) : null;
  const id = node && workOf(node);
  return node && id !== null ? { id, node, pos } : null;
}

/** The id of the work for which a block stands; null for any other block. */
function workOf(node: Node): string | null {
  if (isNode(node, 'processing_block')) return String(node.attrs.processId);
  return isNode(node, 'meeting_recording_block') ? String(node.attrs.recordingId) : null;
}

function anchorsBetween(doc: Node, from: number, to: number): ProcessingAnchor[] {
  const anchors: ProcessingAnchor[] = [];
  if (from === to) return anchors;
  doc.nodesBetween(from, to, (node, pos) => {
    const anchor = workOf(node) === null ? null : anchorAt(doc, pos);
    if (anchor) anchors.push(anchor);
    return !node.isTextblock;
  });
  return anchors;
}

/** A whole new text of the note knows nothing of the blocks: they stand in it as far from its start as before. */
function placeAfter(tr: Transaction, { pos }: ProcessingAnchor, anchors: readonly ProcessingAnchor[]): number {
  if (tr.getMeta(PROCESSING_ANCHOR_REFRESH_META) !== true) return tr.mapping.map(pos, -1);
  if (tr.before.textBetween(0, pos) === '') return 0;
  const above = anchors.filter((anchor) => anchor.pos < pos);
  return above.reduce((place, { node }) => place - node.nodeSize, pos);
}
