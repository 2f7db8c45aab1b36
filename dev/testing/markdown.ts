/** The editor's own parser and serializer without anything on screen, for tests that read and write many notes. */
import { defaultValueCtx, Editor, parserCtx, rootCtx, serializerCtx } from '@milkdown/kit/core';
import type { Node } from '@milkdown/kit/prose/model';
import { withMarkdownSerializeContext } from '@/components/editor/markdown/empty-lines';
import { notePlugins } from '@/components/editor/plugin-list';

export interface NoteMarkdown {
  parse(text: string): Node;
  /** As a note is saved: its empty lines are kept. */
  write(document: Node): string;
}

export async function noteMarkdown(): Promise<NoteMarkdown> {
  const root = document.createElement('div');
  const { ctx } = await Editor.make()
    .config((config) => {
      config.set(rootCtx, root);
      config.set(defaultValueCtx, '');
    })
    .use(notePlugins({}))
    .create();
  return { parse: ctx.get(parserCtx), write: withMarkdownSerializeContext(ctx.get(serializerCtx), true) };
}
