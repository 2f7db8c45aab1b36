/**
 * Takes the screenshots of a recording out of a document, so that they can stand among the turns of its transcript. Of
 * several copies of one shot only that nearest to the recording goes; the others are the person's own.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Transform } from '@milkdown/kit/prose/transform';
import type { TextRange } from '@/domain/text-ranges';
import { isMark, isNode, noteTypes } from '@/text/note-schema/note-types';
import { parseMeetingShotMarker } from './marker';
import type { MeetingShotNodes } from './timeline';

interface FoundShot extends MeetingShotNodes, TextRange {
  readonly distance: number;
}

/** Moments at which the transcript of the recording has to be parted, in milliseconds. */
export function meetingShotTimes(document: Node, recordingId: string): number[] {
  const times: number[] = [];
  document.descendants((node) => {
    const marker = isNode(node, 'image') ? parseMeetingShotMarker(node.attrs['title']) : null;
    if (marker?.recordingId === recordingId) times.push(marker.atMs);
  });
  return times;
}

/** The shots are deleted from the transaction, and come back in the order of the document. */
export function extractMeetingShots(transaction: Transform, recordingId: string): MeetingShotNodes[] {
  const { doc } = transaction;
  const recording = findRecordingBlockPos(doc, recordingId);
  const nearest = new Map<string, FoundShot>();
  doc.descendants((image, position) => {
    const marker = isNode(image, 'image') ? parseMeetingShotMarker(image.attrs['title']) : null;
    if (marker?.recordingId !== recordingId) return;
    const key = JSON.stringify([marker.atMs, image.attrs['src'], image.attrs['alt']]);
    const range = shotRange(doc, image, position);
    const distance = recording === null ? -range.from : Math.abs(range.from - recording);
    const known = nearest.get(key);
    if (!known || distance <= known.distance) nearest.set(key, { ...range, atMs: marker.atMs, distance });
  });

  const shots = [...nearest.values()].sort((a, b) => a.from - b.from);
  for (const { from, to } of shots.toReversed()) transaction.delete(from, to);
  return shots.map(({ atMs, nodes }) => ({ atMs, nodes }));
}

/** The image's own paragraph with its caption; the image alone where text stands beside it or its place needs a block. */
function shotRange(document: Node, image: Node, position: number): TextRange & Pick<MeetingShotNodes, 'nodes'> {
  const place = document.resolve(position);
  const paragraph = place.parent;
  if (isNode(paragraph, 'paragraph') && paragraph.childCount === 1) {
    const [container, index] = [place.node(-1), place.index(-1)];
    const next = container.maybeChild(index + 1);
    const nodes = next && isItalicCaption(next) ? [place.parent, next] : [place.parent];
    const from = place.before();
    const to = nodes.reduce((end, node) => end + node.nodeSize, from);
    if (container.canReplace(index, index + nodes.length)) return { from, to, nodes };
  }
  return {
    from: position,
    to: position + image.nodeSize,
    nodes: [noteTypes(document.type).paragraph.create(null, image)],
  };
}

export function isItalicCaption(node: Node): boolean {
  if (!isNode(node, 'paragraph') || node.textContent.trim() === '') return false;
  return node.children.every(({ isText, marks }) => isText && marks.some((mark) => isMark(mark, 'emphasis')));
}

/** Where the block of a running recording stands; null when there is none. */
export function findRecordingBlockPos(document: Node, recordingId: string): number | null {
  let found: number | null = null;
  document.descendants((node, position) => {
    if (found === null && isNode(node, 'meeting_recording_block') && node.attrs['recordingId'] === recordingId) {
      found = position;
    }
    return found === null && !node.isTextblock;
  });
  return found;
}
