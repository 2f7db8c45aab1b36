/** Registers the open editor of a note, so that a change from outside reaches it, or leaves it alone while somebody writes. */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { SessionHandle } from '@/editor/session/session-handle';
import {
  bindOpenEditor,
  entityKey,
  type ExternalMutation,
  type ExternalSnapshot,
  noteTarget,
  unbindOpenEditor,
} from '@/workspace/open-editors/open-editors';
import { registerOpenNoteEditor } from '@/workspace/open-editors/note-editors';
import { useVaultDocumentCompatibility } from '@/workspace/vault/document-registry';
import { useRevealAnswers } from './answer-reveals';

interface OpenEditor {
  /** The text that the editor shows, by whomever it was changed. */
  readonly content: string;
  readonly isLocked: boolean;
  /** What holds the note for longer, and can be asked to let it go. */
  readonly heldBy?: ExternalMutation;
  /** Of a file in a vault. */
  readonly documentFormat?: string;
  readonly onEditorReady: (handle: SessionHandle) => void;
  /** Null until the note can be edited. */
  readonly view: EditorView | null;
  /** To be called when a text goes out; gives what is called once it is saved. */
  readonly sending: () => () => void;
  /** Ends once all that stands in the note now is saved, whatever is written meanwhile. */
  readonly saveNow: () => Promise<void>;
}

const SAVED_WITHIN_MS = 20_000;

/** `showTitle` gets a title that was given outside. */
export function useOpenEditor(id: string, opened: string, showTitle: (title: string) => void): OpenEditor {
  const [content, setContent] = useState(opened);
  const [pending, setPending] = useState<{ readonly info?: ExternalMutation } | null>(null);
  const [isGone, setGone] = useState(false);
  const file = useVaultDocumentCompatibility(id);
  const handle = useRef<SessionHandle>(null);
  const [ready, setReady] = useState<SessionHandle | null>(null);
  useRevealAnswers(id, ready);
  const texts = useRef({ sent: 0, saved: 0 });
  useEffect(() => {
    const adapter = {
      isDirty: () => handle.current?.isSettling() === true || texts.current.sent > texts.current.saved,
      isWriting: () => handle.current?.isSettling() === true,
      setExternalMutationPending: (isPending: boolean, info?: ExternalMutation) =>
        setPending(isPending ? { info } : null),
      applyExternalSnapshot: async (snapshot: ExternalSnapshot) => {
        setContent(snapshot.content);
        showTitle(snapshot.title);
      },
      applyExternalTitle: showTitle,
      handleExternalRemoval: () => setGone(true),
    };
    bindOpenEditor(entityKey(noteTarget(id)), adapter);
    return () => unbindOpenEditor(adapter);
  }, [id, showTitle]);
  const sending = () => {
    const sent = (texts.current.sent += 1);
    return () => {
      texts.current.saved = Math.max(texts.current.saved, sent);
    };
  };
  const saveNow = useCallback(async () => {
    handle.current?.flushPendingChange();
    const { sent } = texts.current;
    const end = Date.now() + SAVED_WITHIN_MS;
    while (texts.current.saved < sent) {
      if (Date.now() > end) throw new Error('The note could not be saved.');
      await new Promise((waited) => setTimeout(waited, 50));
    }
  }, []);
  useEffect(
    () => registerOpenNoteEditor(id, { view: () => handle.current?.view ?? null, persist: saveNow }),
    [id, saveNow],
  );
  return {
    content,
    isLocked: pending !== null || isGone || file?.lifecycle === 'read-only',
    ...(pending?.info && { heldBy: pending.info }),
    ...(file && { documentFormat: file.format }),
    onEditorReady: (editor) => {
      handle.current = editor;
      setReady(editor);
    },
    view: ready && ready.view,
    sending,
    saveNow,
  };
}
