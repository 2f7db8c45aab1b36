/** What the page knows of its one note, from the moment it loads until the web view drops it. */
import type { SessionHandle } from '@/editor/session/session-handle';
import type { DurableState } from '../bridge/receipts';
import { createProtectedBlockStore, type ProtectedBlockStore } from '../product-blocks';

interface PageState {
  /** Absent while no note is loaded. */
  documentId: string | undefined;
  title: string;
  /** The desktop's own blocks: all that the note had since it opened, for an undo can bring them back. */
  readonly blocks: ProtectedBlockStore;
  /** There once the note can be read and its journal is armed. */
  handle: SessionHandle | null;
  setEditable: (editable: boolean) => void;
  durable: DurableState;
}

export const page: PageState = {
  documentId: undefined,
  title: '',
  blocks: createProtectedBlockStore(),
  handle: null,
  setEditable: () => undefined,
  durable: { revision: 0, generation: '', sequence: 0 },
};

/** The editor's command surface; a command that comes before the editor is ready fails here. */
export function readyHandle(): SessionHandle {
  if (!page.handle) throw new Error('editor_not_ready');
  return page.handle;
}
