/**
 * Lets an editor begin with any note. The framework reads the first text by itself, as Markdown, and where its parser fails the
 * page would stay empty.
 */
import { editorStateTimerCtx, parserCtx } from '@milkdown/kit/core';
import { createTimer, type MilkdownPlugin } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import { SourceMarkdownReady } from '../markdown/source-markdown-plugin';

const FirstNoteReady = createTimer('QvFirstNoteReady');

/** `read` takes the place of the editor's parser, once. */
export function firstNotePlugin(read: () => Node): MilkdownPlugin {
  return (ctx) => {
    ctx.record(FirstNoteReady);
    ctx.update(editorStateTimerCtx, (timers) => [...timers, FirstNoteReady]);
    return async () => {
      await ctx.wait(SourceMarkdownReady);
      const parse = ctx.get(parserCtx);
      ctx.set(parserCtx, () => {
        ctx.set(parserCtx, parse);
        return read();
      });
      ctx.done(FirstNoteReady);
      return () => void ctx.clearTimer(FirstNoteReady);
    };
  };
}
