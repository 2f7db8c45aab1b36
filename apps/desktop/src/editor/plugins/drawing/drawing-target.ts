/**
 * Where a new drawing goes, kept so that it finds its place again however the note has changed before it is finished: below
 * a line that is known by its words, as those of a bookmark are.
 */
import type { DrawingTarget } from '@host-shared/drawing';
import type { Node } from '@milkdown/kit/prose/model';
import { flattenDocText } from '@/text/note-text/flat-text';
import { anchorForDocRange } from '@/workspace/bookmarks/anchor';
import { resolveBookmarkAnchor } from '@/workspace/bookmarks/resolve-anchor';
import { drawingDigest } from './drawing-source';

/** `source` is the address of the picture that is drawn on. */
export async function drawingTargetAt(doc: Node, pos: number, source: string | null): Promise<DrawingTarget> {
  let line = { from: 0, to: 0 };
  doc.nodesBetween(0, pos, (node, start) => {
    if (node.isTextblock && node.textContent.trim() !== '')
      line = { from: start + 1, to: start + 1 + node.content.size };
    return !node.isTextblock;
  });
  return { pos, source, document: await digestOf(doc), line: anchorForDocRange(doc, line.from, line.to) };
}

/** Null when the line is gone. */
export async function findDrawingTarget(doc: Node, { pos, document, line }: DrawingTarget): Promise<number | null> {
  if (document === (await digestOf(doc))) return pos;
  if (!line) return line === null ? 0 : null;
  const { text, ends } = flattenDocText(doc);
  const found = resolveBookmarkAnchor(text, line);
  return found && (ends[found.end - 1] ?? null);
}

function digestOf(doc: Node): Promise<string> {
  return drawingDigest(JSON.stringify(doc));
}
