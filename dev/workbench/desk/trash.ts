/** Moves a note or a task to the trash, and offers for a moment to take that back. What fails is told by the notices. */
import { runEntityAction } from '@/workspace/entity-actions/run-entity-action';
import { pushUndoNotice } from '@/workspace/entity-actions/undo-notices';
import { goTo } from './address';

interface Thing {
  readonly kind: 'note' | 'task';
  readonly id: string;
  readonly title: string;
}

export async function trash({ kind, id, title }: Thing): Promise<void> {
  const request = { entityKind: kind, context: 'rail', input: { id }, origin: 'direct', approved: true } as const;
  const operation = {
    undo: () => runEntityAction({ ...request, action: 'restore' }),
    redo: () => runEntityAction({ ...request, action: 'trash' }),
  };
  const { status } = await runEntityAction({ ...request, action: 'trash', undo: operation });
  if (status !== 'applied') return;
  const restore = async () => {
    await operation.undo();
    goTo({ kind, id });
  };
  pushUndoNotice({ id, label: 'In the trash', title, operation, restore });
}
