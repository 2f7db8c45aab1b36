/**
 * A note's text as stretches that each stand for a stretch of the document. Unlike the flat text it can leave out what is
 * no text, and name a place in an empty line.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { isNode } from '@/text/note-schema/note-types';

export interface TextSegment {
  readonly textStart: number;
  readonly textEnd: number;
  readonly pmStart: number;
  /** Only for an inline node that is shown as a text: its characters have no places of their own. */
  readonly pmEnd?: number;
}

export interface SegmentedText {
  readonly text: string;
  readonly segments: readonly TextSegment[];
}

interface SegmentOptions {
  /** An empty block then is an empty line, and has a segment of its own. */
  readonly includeEmptyTextblocks?: boolean;
  /** What an inline node is shown as; without a text it is left out. */
  readonly inlineAtomText?: (node: Node, position: number) => string | null | undefined;
}

export function collectTextSegments(
  document: Node,
  { includeEmptyTextblocks = false, inlineAtomText }: SegmentOptions = {},
): SegmentedText {
  let text = '';
  let isFirstBlock = true;
  let needsLineFeed = false;
  const segments: TextSegment[] = [];
  const add = (added: string, pmStart: number, pmEnd?: number) => {
    if (needsLineFeed) text += '\n';
    needsLineFeed = false;
    const textStart = text.length;
    text += added;
    segments.push({ textStart, textEnd: text.length, pmStart, ...(pmEnd !== undefined && { pmEnd }) });
  };

  document.descendants((node, position) => {
    if (node.isTextblock && includeEmptyTextblocks) {
      if (!isFirstBlock) text += '\n';
      isFirstBlock = false;
      if (node.content.size === 0) add('', position + 1);
    } else if (node.isTextblock) {
      needsLineFeed = text !== '';
    } else if (isNode(node, 'hardbreak')) {
      add('\n', position);
    } else if (node.isText) {
      add(node.text ?? '', position);
    } else if (node.isInline && node.isLeaf) {
      const shown = inlineAtomText?.(node, position);
      if (shown != null) add(shown, position, position + node.nodeSize);
    }
    return true;
  });
  return { text, segments };
}

/** Null where nothing of the text stands, and inside an inline node. */
export function segmentOffsetAtDocPos({ segments }: SegmentedText, position: number): number | null {
  const segment = segments.find((one) => one.pmStart <= position && position <= docEndOf(one));
  if (!segment) return null;
  const { textStart, textEnd, pmStart, pmEnd } = segment;
  if (pmEnd === undefined) return textStart + position - pmStart;
  return edgeBeside(position, [pmStart, pmEnd], [textStart, textEnd]);
}

export function docPosAtSegmentOffset({ segments }: SegmentedText, offset: number): number | null {
  const segment = segments.find((one) => one.textStart <= offset && offset <= one.textEnd);
  if (!segment) return null;
  const { textStart, textEnd, pmStart, pmEnd } = segment;
  if (pmEnd === undefined) return pmStart + offset - textStart;
  return edgeBeside(offset, [textStart, textEnd], [pmStart, pmEnd]);
}

type Edges = readonly [start: number, end: number];

function docEndOf({ textStart, textEnd, pmStart, pmEnd }: TextSegment): number {
  return pmEnd ?? pmStart + textEnd - textStart;
}

function edgeBeside(place: number, [start, end]: Edges, [otherStart, otherEnd]: Edges): number | null {
  if (place === start) return otherStart;
  return place === end ? otherEnd : null;
}
