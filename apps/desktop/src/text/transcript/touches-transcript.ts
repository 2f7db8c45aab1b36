/** For whoever rewrites a stretch of a note: words inside one turn can be changed, a transcript's own order can't. */
import type { Node } from '@milkdown/kit/prose/model';
import type { KnownNodeName } from '@/text/note-schema/note-types';

const TRANSCRIPT_BLOCKS: ReadonlySet<string> = new Set<KnownNodeName>([
  'transcription_block',
  'transcription_body',
  'transcript_turn',
  'meeting_recording_block',
  'processing_block',
]);

/** Whether a transcript, or a part of one, begins or ends within the range. One that encloses it all doesn't count. */
export function touchesTranscriptBlocks(doc: Node, from: number, to: number): boolean {
  let isTouched = false;
  doc.nodesBetween(from, to, (node, position) => {
    const isAround = position < from && position + node.nodeSize > to;
    isTouched ||= TRANSCRIPT_BLOCKS.has(node.type.name) && !isAround;
    return !isTouched && !node.isTextblock;
  });
  return isTouched;
}
