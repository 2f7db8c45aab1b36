/** The framework's own editor with its presets, which ours is measured against. */
import { defaultValueCtx, Editor, editorViewCtx, rootCtx } from '@milkdown/kit/core';
import { history } from '@milkdown/kit/plugin/history';
import { listener, listenerCtx } from '@milkdown/kit/plugin/listener';
import { commonmark } from '@milkdown/kit/preset/commonmark';
import { gfm } from '@milkdown/kit/preset/gfm';
import type { EditorView } from '@milkdown/kit/prose/view';

/** `onChange` hears the note's text after a pause in typing. */
export async function openFrameworkEditor(
  root: HTMLElement,
  text: string,
  onChange: (markdown: string) => void,
): Promise<EditorView> {
  const editor = await Editor.make()
    .config((ctx) => {
      ctx.set(rootCtx, root);
      ctx.set(defaultValueCtx, text);
      ctx.get(listenerCtx).markdownUpdated((_ctx, markdown) => onChange(markdown));
    })
    .use([commonmark, gfm, history, listener].flat())
    .create();
  return editor.ctx.get(editorViewCtx);
}
