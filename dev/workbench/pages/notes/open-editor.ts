/** Registers the open editor of a note, so that a change from outside reaches it, or leaves it alone while somebody writes. */
import { useEffect, useRef, useState } from 'react';
import { bindOpenEditor, entityKey, noteTarget, unbindOpenEditor } from '@/workspace/open-editors/open-editors';

interface OpenEditor {
  /** The text that the editor shows, by whomever it was changed. */
  readonly content: string;
  readonly isPending: boolean;
  /** To be called at every key stroke. */
  readonly typed: () => void;
  /** To be called when a text goes out; gives what is called once it is saved. */
  readonly sending: () => () => void;
}

export function useOpenEditor(id: string, opened: string): OpenEditor {
  const [content, setContent] = useState(opened);
  const [isPending, setPending] = useState(false);
  const edits = useRef({ made: 0, saved: 0 });
  useEffect(() => {
    const adapter = {
      isDirty: () => edits.current.made > edits.current.saved,
      setExternalMutationPending: setPending,
      applyExternalSnapshot: async (snapshot: { readonly content: string }) => setContent(snapshot.content),
      handleExternalRemoval: () => setPending(true),
    };
    bindOpenEditor(entityKey(noteTarget(id)), adapter);
    return () => unbindOpenEditor(adapter);
  }, [id]);
  const typed = () => {
    edits.current.made += 1;
  };
  const sending = () => {
    const sent = edits.current.made;
    return () => {
      edits.current.saved = Math.max(edits.current.saved, sent);
    };
  };
  return { content, isPending, typed, sending };
}
