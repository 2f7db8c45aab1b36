/** A note's text to a document and back. Say what the text is for; which service does it is no concern of the caller. */
import { parserCtx, serializerCtx } from '@milkdown/kit/core';
import type { Ctx } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import { withMarkdownSerializeContext } from './empty-lines';
import { exceedsParserLimits } from './parser-limits';
import { rangeMarkdown } from './range-markdown';
import { withoutSourceRecording } from './source-record';

export interface NoteMarkdown {
  /**
   * A 'note' goes on screen whole, and its blocks remember how they were written. An 'insertion' joins a note that is there.
   * Throws "text_unreadable" for what the parser can't take.
   */
  read(text: string, as: 'note' | 'insertion'): Node;
  /** As a note is saved: its empty lines are kept, and blocks that nobody touched are written as they came. */
  write(document: Node): string;
  /** A stretch that stands for itself, such as a copied one: written afresh, without definitions that stay behind. */
  writeRange(document: Node, from: number, to: number): string;
}

export function noteMarkdown(ctx: Ctx): NoteMarkdown {
  const read = (text: string) => {
    if (exceedsParserLimits(text)) throw new Error('text_unreadable');
    return ctx.get(parserCtx)(text);
  };
  return {
    read: (text, as) => (as === 'note' ? read(text) : withoutSourceRecording(() => read(text))),
    write: (document) => withMarkdownSerializeContext(ctx.get(serializerCtx), true)(document),
    writeRange: (document, from, to) => rangeMarkdown(document, from, to, ctx.get(serializerCtx)),
  };
}
