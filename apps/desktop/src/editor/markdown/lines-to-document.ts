/** A text word for word: each line a paragraph, nothing read into it. */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import { noteTypes } from '@/text/note-schema/note-types';

export function linesToDocument(schema: Schema, text: string): Node {
  const { doc, paragraph } = noteTypes({ schema });
  const lines = text.split(/\r\n|\n|\r/);
  return doc.create(
    null,
    lines.map((line) => paragraph.create(null, line ? schema.text(line) : null)),
  );
}
