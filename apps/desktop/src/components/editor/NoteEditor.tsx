/** The rich-text editor of one note, shared by the phone's page and the workspace. */
import { useEffect, useRef } from 'react';
import './editor.css';
import { type NoteSession, type NoteSessionProps, openNoteSession } from './note-session';
import { notePlugins } from './plugin-list';

export type NoteEditorProps = NoteSessionProps;

export function NoteEditor(props: NoteEditorProps) {
  const root = useRef<HTMLDivElement>(null);
  const session = useRef<NoteSession | null>(null);
  const latest = useRef(props);
  useEffect(() => {
    latest.current = props;
    session.current?.refreshEditable();
  });
  useEffect(() => {
    if (!root.current) return undefined;
    const opened = openNoteSession(root.current, () => latest.current, notePlugins);
    session.current = opened;
    return () => opened.close();
  }, []);
  return <div className="qv-note-editor" ref={root} />;
}
