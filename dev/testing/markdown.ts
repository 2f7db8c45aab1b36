/** The editor's own parser and serializer without anything on screen, for tests that read and write many notes. */
import { defaultValueCtx, Editor, rootCtx } from '@milkdown/kit/core';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import { noteMarkdown as markdownOf, plainFileCtx } from '@/editor/markdown/note-markdown';
import { notePlugins } from '@/editor/session/plugin-list';

export interface NoteMarkdown {
  parse(text: string): Node;
  /** As a note is saved: its empty lines are kept. */
  write(document: Node): string;
}

/** `plugins` are the note editor's by default; a benchmark compares it with others. */
export async function noteMarkdown(plugins: MilkdownPlugin[] = notePlugins({})): Promise<NoteMarkdown> {
  const root = document.createElement('div');
  const { ctx } = await Editor.make()
    .config((config) => {
      config.set(rootCtx, root);
      config.set(defaultValueCtx, '');
      // The framework's own plugins don't know of it.
      config.inject(plainFileCtx);
    })
    .use(plugins)
    .create();
  const { read, write } = markdownOf(ctx);
  return { parse: (text) => read(text, 'note'), write };
}
