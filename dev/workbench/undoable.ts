/** Moves something to the trash, and offers for a moment to take that back. What fails is told by the store. */
import { pushUndoNotice } from '@/workspace/entity-actions/undo-notices';

interface Removal {
  readonly id: string;
  readonly title: string;
  readonly trash: () => Promise<unknown>;
  readonly restore: () => Promise<unknown>;
}

export async function trashWithUndo({ id, title, trash, restore }: Removal): Promise<void> {
  try {
    await trash();
  } catch {
    return;
  }
  pushUndoNotice({ id, label: 'In the trash', title, operation: { undo: restore, redo: trash }, restore });
}
