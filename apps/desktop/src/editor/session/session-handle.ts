/** The handle that hosts get: the editor's commands, and how far editor and host agree on the note. */
import { createEditorHandle, type EditorHandle } from '../handle/editor-handle';
import type { HandlePorts } from '../handle/ports';
import type { ChangeEmitter } from './change-emitter';

export interface SessionHandle extends EditorHandle {
  /** Tells the host at once about a change that still waits for a pause in typing; answers the note text as told. */
  flushPendingChange(): string | null;
  /** The host gave a text that isn't on screen yet. */
  isContentSyncPending(): boolean;
  /** Not everything on screen is known to the host, or the reverse. */
  isSettling(): boolean;
  /** Hands the host what it still lacks; resolves when every compaction is answered. */
  flushCrashJournal(): Promise<void>;
}

interface SessionPorts extends HandlePorts {
  readonly emitter: ChangeEmitter;
  readonly isContentSyncPending: () => boolean;
  readonly flushJournal: () => Promise<void>;
  /** The note text as the host gave it last. */
  readonly givenText: () => string;
}

export function createSessionHandle(ports: SessionPorts): SessionHandle {
  const { emitter, isContentSyncPending, flushJournal, givenText } = ports;
  const own: Omit<SessionHandle, keyof EditorHandle> = {
    flushPendingChange: () => {
      if (isContentSyncPending()) return null;
      if (emitter.isWaiting()) emitter.flush();
      return emitter.writtenText() ?? givenText();
    },
    isContentSyncPending,
    isSettling: () => emitter.isWaiting() || isContentSyncPending(),
    flushCrashJournal: flushJournal,
  };
  return Object.assign(createEditorHandle(ports), own);
}
