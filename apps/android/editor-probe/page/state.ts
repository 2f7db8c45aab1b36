/** What the page knows of its one note, from the moment it loads until the web view drops it. */
import type { SessionHandle } from '@/components/editor/handle/editor-handle';
import type { CrashJournalReplay } from '@/components/editor/journal/contract';

/** The app's answer to "/journal/recovery". */
export interface JournalRecovery {
  readonly documentId: string;
  title: string;
  /** The last revision that the app has stored. */
  readonly revision: number;
  /** Ids of insert deliveries that the note already holds. */
  readonly delivered?: readonly string[];
  /** The whole note text. */
  readonly body: string;
  readonly replay?: CrashJournalReplay;
}

export interface EditorPageMetrics {
  readonly openMs: number;
  readonly chars: number;
  readonly replayed: boolean;
  readonly domNodes: number;
}

interface PageState {
  note: JournalRecovery | null;
  /** There once the note can be read and its journal is armed. */
  handle: SessionHandle | null;
  setEditable: (editable: boolean) => void;
  readonly openedAt: number;
}

export const page: PageState = {
  note: null,
  handle: null,
  setEditable: () => undefined,
  openedAt: performance.now(),
};

/** The editor's command surface; a command that comes before the editor is ready fails here. */
export function readyHandle(): SessionHandle {
  if (!page.handle) throw new Error('editor_not_ready');
  return page.handle;
}
