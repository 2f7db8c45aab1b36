/** An empty paragraph at the end of a note, as a place to write. */
import type { Transaction } from '@milkdown/kit/prose/state';
import { foldedSectionEnd, isCollapsedHeading } from '@/text/heading-fold/ranges';
import { syncFoldSize } from '@/text/heading-fold/sizes';
import { noteTypes } from '@/text/note-schema/note-types';

export function appendParagraph(tr: Transaction): Transaction {
  const { doc } = tr;
  // A fold that hides everything down to the end would hide the new paragraph, too.
  doc.forEach((block, position, index) => {
    const hidesEnd = isCollapsedHeading(block) && foldedSectionEnd(doc, index) === doc.childCount;
    if (hidesEnd) syncFoldSize(tr, position);
  });
  insertParagraph(tr, doc.content.size);
  return tr;
}

export function insertParagraph(tr: Transaction, position: number): void {
  tr.insert(position, noteTypes(tr.doc.type).paragraph.create());
}
