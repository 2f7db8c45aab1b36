/** The bookmarks of a note where they stand in it now, each with its chapter. */
import type { Node } from '@milkdown/kit/prose/model';
import { isNode } from '@/text/note-schema/note-types';
import { type FlatText, flattenDocText, topHeadingLevel } from '@/text/note-text/flat-text';
import { lazyFoldedText } from '@/text/note-text/fold-text';
import type { BookmarkRow } from './backend';
import { resolveBookmarkAnchor } from './resolve-anchor';

/** Its positions are those of the document. */
export interface BookmarkMark {
  readonly row: BookmarkRow;
  readonly from: number;
  readonly to: number;
  /** Counted from 1; 0 before the first chapter. */
  readonly chapter: number;
  readonly chapterTitle: string;
}

interface PlacedMarks {
  /** In the order of the note. */
  readonly marks: readonly BookmarkMark[];
  /** Those whose words are gone. They come back with their words. */
  readonly missing: readonly BookmarkRow[];
}

const foldedTexts = new WeakMap<Node, () => FlatText>();

export function placeBookmarkMarks(
  document: Node,
  rows: readonly BookmarkRow[],
  flat: FlatText = flattenDocText(document),
): PlacedMarks {
  const chapters = chaptersOf(document);
  const folded = foldedTexts.get(document) ?? lazyFoldedText(flat.text);
  foldedTexts.set(document, folded);

  const marks: BookmarkMark[] = [];
  const missing: BookmarkRow[] = [];
  for (const row of rows) {
    const found = resolveBookmarkAnchor(flat.text, row, folded);
    const from = found && flat.starts[found.start];
    const to = found && flat.ends[found.end - 1];
    if (from == null || to == null || found?.end === found?.start) {
      missing.push(row);
      continue;
    }
    const chapter = chapters.findLastIndex(({ position }) => position <= from) + 1;
    marks.push({ row, from, to, chapter, chapterTitle: chapters[chapter - 1]?.title ?? '' });
  }
  return { marks: marks.toSorted((one, other) => one.from - other.from), missing };
}

interface Chapter {
  readonly position: number;
  readonly title: string;
}

/** The headings of the highest level that the note has. */
function chaptersOf(document: Node): readonly Chapter[] {
  const level = topHeadingLevel(document);
  const chapters: Chapter[] = [];
  document.descendants((node, position) => {
    if (isNode(node, 'heading') && (Number(node.attrs.level) || 1) === level) {
      chapters.push({ position, title: node.textContent.trim() });
    }
    return !node.isTextblock;
  });
  return chapters;
}
