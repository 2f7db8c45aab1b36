/**
 * Where the anchors of an office document stand in a note, and the text between those of one source paragraph, which is all
 * that a person may change.
 */
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import { clamp } from '@/domain/numbers';
import type { TextRange } from '@/domain/text-ranges';
import { isNode } from '@/text/note-schema/note-types';
import { clampRange, widenToTextblocks } from '../../document/changed-ranges';
import { type OfficeEdge, officeEdgeOf } from '../../schema/office-anchor';

export interface OfficeAnchor {
  readonly value: string;
  readonly pos: number;
  /** Null for anchors of blocks and formats. */
  readonly edge: OfficeEdge | null;
}

/** The text of a source paragraph, between its two anchors. */
export interface OfficeSegment extends TextRange {
  readonly id: string;
}

/** Anchors that are comments don't count: nobody reads them any more. */
export function officeAnchorsIn(doc: Node, range: TextRange): OfficeAnchor[] {
  const { from, to } = clampRange(doc, range.from, range.to);
  const anchors: OfficeAnchor[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (!isNode(node, 'office_anchor') || pos < from || pos >= to) return;
    const value = String(node.attrs.value);
    if (value.startsWith('quenvarlis-')) anchors.push({ value, pos, edge: officeEdgeOf(value) });
  });
  return anchors;
}

/** The segments between these anchors. Null where one is missing, stands twice or lies in another textblock. */
export function officeSegmentsBetween(doc: Node, anchors: readonly OfficeAnchor[]): OfficeSegment[] | null {
  const segments: OfficeSegment[] = [];
  const seen = new Set<string>();
  let open: { readonly id: string; readonly pos: number } | null = null;
  for (const { edge: found, pos } of anchors) {
    if (!found) continue;
    const { edge, id } = found;
    const isOpening = edge === 'p';
    if (seen.has(`${edge}:${id}`) || isOpening === (open !== null)) return null;
    seen.add(`${edge}:${id}`);
    if (!open) {
      open = { id, pos };
      continue;
    }
    if (open.id !== id || !doc.resolve(open.pos).sameParent(doc.resolve(pos))) return null;
    segments.push({ id, from: open.pos + 1, to: pos });
    open = null;
  }
  return open ? null : segments;
}

/** Whether the place lies in a textblock without any anchor, as nearly all do. Each key asks. */
export function isFarFromAnchors({ parent }: ResolvedPos): boolean {
  return parent.isTextblock && parent.children.every((child) => child.isLeaf && !isNode(child, 'office_anchor'));
}

export function officeSegmentsAround(doc: Node, position: number): OfficeSegment[] | null {
  const { parent } = doc.resolve(position);
  if (!parent.isTextblock) return [];
  const [textblock = { from: position, to: position }] = widenToTextblocks(doc, [{ from: position, to: position }]);
  return officeSegmentsBetween(doc, officeAnchorsIn(doc, textblock));
}

/** The one that an edit at this position belongs to: a textblock's only one from anywhere in it. */
export function officeSegmentAt(doc: Node, position: number): OfficeSegment | null {
  const segments = officeSegmentsAround(doc, position) ?? [];
  if (segments.length < 2) return segments[0] ?? null;
  const isInside = ({ from, to }: TextRange) => from <= position && position <= to;
  return segments.find(isInside) ?? segments.find(({ from }) => from - 1 === position) ?? null;
}

/**
 * What may be replaced where a person replaces this range: the range itself, what of it lies in its source paragraph, or
 * null where an anchor would go.
 */
export function officeEditableRange(doc: Node, range: TextRange): TextRange | null {
  const [$from, $to] = [doc.resolve(range.from), doc.resolve(range.to)];
  if (!$from.parent.isTextblock || !$from.sameParent($to)) {
    const touched = widenToTextblocks(doc, [range]);
    return touched.some((textblock) => officeAnchorsIn(doc, textblock).length > 0) ? null : range;
  }
  if (isFarFromAnchors($from)) return range;
  const segments = officeSegmentsAround(doc, range.from);
  if (!segments) return null;
  const segment = officeSegmentAt(doc, range.from);
  if (segments.length > 0 && !segment) return null;
  const reachesFurther = segments.some(
    (other) => other.id !== segment?.id && other.from < range.to && other.to > range.from,
  );
  if (reachesFurther) return null;
  const [from, to] = [range.from, range.to].map((place) => (segment ? clamp(place, segment.from, segment.to) : place));
  const editable = { from: from ?? range.from, to: to ?? range.to };
  return officeAnchorsIn(doc, editable).length > 0 ? null : editable;
}
