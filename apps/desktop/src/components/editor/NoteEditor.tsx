/** The rich-text editor of one note, shared by the phone's page and the workspace. */
import { defaultValueCtx, Editor, editorViewCtx, rootCtx, serializerCtx } from '@milkdown/kit/core';
import type { EditorView } from '@milkdown/kit/prose/view';
import { useEffect, useRef } from 'react';
import { withMarkdownSerializeContext } from './markdown/empty-lines';
import { notePlugins } from './plugin-list';
import './editor.css';

export interface EditorHandle {
  readonly view: EditorView;
  getDocumentMarkdown(): string;
}

export interface NoteEditorProps {
  readonly content: string;
  readonly onEditorReady?: (handle: EditorHandle) => void;
}

export function NoteEditor(props: NoteEditorProps) {
  const root = useRef<HTMLDivElement>(null);
  const latest = useRef(props);
  useEffect(() => {
    latest.current = props;
  });
  useEffect(() => {
    const editor = Editor.make()
      .config((ctx) => {
        ctx.set(rootCtx, root.current);
        ctx.set(defaultValueCtx, latest.current.content);
      })
      .use(notePlugins({}));
    void editor.create().then(({ ctx }) => {
      latest.current.onEditorReady?.({
        view: ctx.get(editorViewCtx),
        getDocumentMarkdown: () =>
          withMarkdownSerializeContext(ctx.get(serializerCtx), true)(ctx.get(editorViewCtx).state.doc),
      });
    });
    return () => void editor.destroy();
  }, []);
  return <div className="qv-note-editor" ref={root} />;
}
