/** A note's text to a document and back. Say what the text is for; which service does it is no concern of the caller. */
import { parserCtx, serializerCtx } from '@milkdown/kit/core';
import type { Ctx } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import { exceedsParserLimits, exceedsViewLimits } from '@/text/note-text/parser-limits';
import { withMarkdownSerializeContext } from './empty-lines';
import { rangeMarkdown } from './range-markdown';
import { estimateSerializedLength } from './serialization-cache';
import { withoutSourceRecording } from './source-record';

export interface NoteMarkdown {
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
  /** About how long the text of the note on screen is, without writing it. */
  estimateLength(document: Node): number;
}

export function noteMarkdown(ctx: Ctx): NoteMarkdown {
  const read = (text: string) => {
    if (exceedsParserLimits(text)) throw new Error('text_unreadable');
    const document = ctx.get(parserCtx)(text);
    if (exceedsViewLimits(document)) throw new Error('text_unreadable');
    return document;
  };
  const write = (document: Node) => withMarkdownSerializeContext(ctx.get(serializerCtx), true)(document);
  return {
    read: (text, as) => (as === 'note' ? read(text) : withoutSourceRecording(() => read(text))),
    write,
    writeAfresh: (document) => withoutSourceRecording(() => write(document)),
    writeRange: (document, from, to) => rangeMarkdown(document, from, to, ctx.get(serializerCtx)),
    estimateLength: (document) => estimateSerializedLength(ctx.get(serializerCtx), document) ?? document.content.size,
  };
}
