/**
 * A stretch of a note as Markdown that stands for itself: it is written afresh, in the note's style, and never leans on a
 * link definition that stays behind.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import type { Serializer } from '@milkdown/kit/transformer';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { noteTypes } from '@/text/note-schema/note-types';
import { imagesInRange } from './image-markdown';
import { withNoteStyle } from './serializer-options';
import { lastSourceRecord, withoutSourceRecording } from './source-record';

/** The Markdown of a range. If it can't be written, its plain text, with the pictures below. */
export function rangeMarkdown(document: Node, from: number, to: number, serialize: Serializer): string {
  if (from >= to) return '';
  try {
    const { style } = lastSourceRecord(document.type.schema) ?? { style: {} };
    const write = () => serialize(rangeDocument(document, from, to));
    return withoutSourceRecording(() => withNoteStyle(style, write)).trim();
  } catch (failure) {
    logErrorOnly('editor.rangeMarkdown', failure);
    const images = imagesInRange(document, from, to).map(({ markdown }) => markdown);
    return [document.textBetween(from, to, '\n').trim(), ...images].filter((part) => part !== '').join('\n\n');
  }
}

/** Words out of one block come without it. Of blocks inside others, only those come that a note may begin with. */
function rangeDocument(document: Node, from: number, to: number): Node {
  const $from = document.resolve(from);
  let depth = $from.sharedDepth(to);
  let { content } = document.slice(from, to);
  if ($from.node(depth).inlineContent) {
    content = Fragment.from(noteTypes(document.type).paragraph.createChecked(null, content));
  }
  while (!document.type.validContent(content) && depth > 0) {
    content = Fragment.from($from.node(depth).copy(content));
    depth -= 1;
  }
  return document.copy(content);
}
