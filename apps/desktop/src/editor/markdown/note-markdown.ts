/**
 * A note's text to a document and back. Say what the text is for; which service does it is no concern of the caller, nor whether
 * the note is one of Markdown or a file of plain text.
 */
import { parserCtx, schemaCtx, serializerCtx } from '@milkdown/kit/core';
import { createSlice, type Ctx } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';
import { exceedsParserLimits, exceedsViewLimits } from '@/text/note-text/parser-limits';
import type { PlainFile } from '../document/note-head';
import { withMarkdownSerializeContext } from './empty-lines';
import { rangeMarkdown } from './range-markdown';
import { estimateSerializedLength } from './serialization-cache';
import { withoutSourceRecording } from './source-record';

/** Set while the note on screen is a file of plain text. */
export const plainFileCtx = createSlice<PlainFile | undefined, 'qvPlainFile'>(undefined, 'qvPlainFile');

export interface NoteMarkdown {
  /** A text as somebody outside has it, in the form that `read` takes. */
  normalize(text: string): string;
  canRead(text: string): boolean;
  /**
   * A 'note' goes on screen whole, and its blocks remember how they were written. An 'insertion' joins a note that is there
   * and will be written in that one's style, its links with their addresses: the note may have other definitions.
   * Throws "text_unreadable" for what the parser or the page can't take.
   */
  read(text: string, as: 'note' | 'insertion'): Node;
  /** As a note is saved: its empty lines are kept, and blocks that nobody touched are written as they came. */
  write(document: Node): string;
  /** Without a trace of how it came: two texts that say the same in other words of Markdown become one. */
  writeAfresh(document: Node): string;
  /** A stretch that stands for itself, such as a copied one: written afresh, without definitions that stay behind. */
  writeRange(document: Node, from: number, to: number): string;
  /** The words alone, with an empty line between blocks. */
  writeWords(document: Node): string;
  /** About how long the text of the note on screen is, without writing it. */
  estimateLength(document: Node): number;
}

export function noteMarkdown(ctx: Ctx): NoteMarkdown {
  const plainFile = () => ctx.get(plainFileCtx);
  const read = (text: string) => {
    if (exceedsParserLimits(text)) throw new Error('text_unreadable');
    const document = ctx.get(parserCtx)(text);
    if (exceedsViewLimits(document)) throw new Error('text_unreadable');
    return document;
  };
  const write = (document: Node) => noteWriter(ctx)(document);
  return {
    normalize: (text) => (plainFile() ? text : normalizeIncomingBody(text)),
    canRead: (text) => plainFile() !== undefined || !exceedsParserLimits(text),
    read: (text, as) =>
      plainFile()?.read(ctx.get(schemaCtx), text, as) ??
      (as === 'note' ? read(text) : withoutSourceRecording(() => read(text))),
    write,
    writeAfresh: (document) => plainFile()?.writeAlike(document) ?? withoutSourceRecording(() => write(document)),
    writeRange: (document, from, to) =>
      plainFile()
        ? document.textBetween(from, to, '\n', '\n')
        : rangeMarkdown(document, from, to, ctx.get(serializerCtx)),
    writeWords: (document) => document.textBetween(0, document.content.size, plainFile() ? '\n' : '\n\n'),
    estimateLength: (document) => estimateSerializedLength(ctx.get(serializerCtx), document) ?? document.content.size,
  };
}

/** Writes notes as they are saved, also while the editor closes and its services are gone. */
export function noteWriter(ctx: Ctx): (document: Node) => string {
  const plainFile = ctx.use(plainFileCtx);
  const toMarkdown = withMarkdownSerializeContext(ctx.get(serializerCtx), true);
  return (document) => plainFile.get()?.write(document) ?? toMarkdown(document);
}
