/** The handle that hosts get: the editor's commands, and how far editor and host agree on the note. */
import { createEditorHandle, type EditorHandle } from '../handle/editor-handle';
import type { HandlePorts } from '../handle/ports';
import type { ChangeEmitter } from './change-emitter';
import type { ShownNote } from './shown-note';

export interface SessionHandle extends EditorHandle {
  /** Puts another whole note text on screen, as an edit that undo takes back. Words that the host doesn't know yet stay. */
  takeText(text: string): Promise<void>;
  /** Tells the host at once about a change that still waits for a pause in typing; answers the note text as told. */
  flushPendingChange(): string | null;
  /** Whether the host gave a text that isn't on screen yet. */
  isContentSyncPending(): boolean;
  /** Whether the host doesn't know yet all that is on screen, or the reverse. */
  isSettling(): boolean;
  /** Hands the host what it still lacks; resolves when every compaction is answered. */
  flushCrashJournal(): Promise<void>;
}

interface SessionPorts extends Pick<HandlePorts, 'ctx' | 'view' | 'bodyOf'> {
  readonly emitter: ChangeEmitter;
  /** The note on screen. */
  readonly note: () => ShownNote;
  readonly isContentSyncPending: () => boolean;
  readonly takeText: (text: string) => Promise<void>;
}

export function createSessionHandle({
  emitter,
  note,
  isContentSyncPending,
  takeText,
  ...ports
}: SessionPorts): SessionHandle {
  const editorHandle = createEditorHandle({
    ...ports,
    withoutTelling: emitter.withoutTelling,
    prefs: {
      get: () => note().head.prefs(),
      set: (prefs) => {
        note().head.setPrefs(prefs);
        emitter.flush();
      },
    },
    head: {
      isLocked: () => note().head.isLocked(),
      read: (text) => note().head.read(text),
      keep: (text) => note().head.keep(text),
      compose: (body) => note().head.compose(body),
    },
  });
  const own: Omit<SessionHandle, keyof EditorHandle> = {
    takeText,
    flushPendingChange: () => {
      if (isContentSyncPending()) return null;
      if (emitter.isWaiting()) emitter.flush();
      return emitter.writtenText() ?? note().given.content;
    },
    isContentSyncPending,
    isSettling: () => emitter.isWaiting() || isContentSyncPending(),
    flushCrashJournal: async () => {
      const { journal } = note();
      await journal.flush();
      const document = ports.view()?.state.doc;
      if (document && journal === note().journal && journal.state.stored.kind === 'clean') emitter.rebase(document);
    },
  };
  return Object.assign(editorHandle, own);
}
