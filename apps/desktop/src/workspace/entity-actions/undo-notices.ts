/** Offers for a few seconds to take back what a person has just done with a flow or a card. Screens draw what the store holds. */
import { create } from 'zustand';
import type { EntityUndoOperation } from '@/workspace/entity-actions/async-undo-stack';
import { addEntityActionResetListener } from '@/workspace/entity-actions/undo-registry';

export interface UndoNotice {
  /** A notice takes the place of an older one with the same id. */
  readonly id: string;
  /** What happened, in the person's language. */
  readonly label: string;
  /** The name of the thing. */
  readonly title: string;
  /** For a screen with a history of its own: the step to undo there. */
  readonly operation: EntityUndoOperation;
  /** Undoes it for everybody else. */
  readonly restore: () => Promise<unknown>;
}

export const MAX_UNDO_NOTICES = 3;
export const UNDO_NOTICE_MS = 6000;

interface UndoNotices {
  /** The newest first. */
  readonly notices: readonly UndoNotice[];
}

export const useUndoNotices = create<UndoNotices>()(() => ({ notices: [] }));

const timers = new Map<string, ReturnType<typeof setTimeout>>();

export function pushUndoNotice(notice: UndoNotice): void {
  dismissUndoNotice(notice.id);
  const notices = [notice, ...useUndoNotices.getState().notices];
  useUndoNotices.setState({ notices });
  timers.set(
    notice.id,
    setTimeout(() => dismissUndoNotice(notice.id), UNDO_NOTICE_MS),
  );
  for (const { id } of notices.slice(MAX_UNDO_NOTICES)) dismissUndoNotice(id);
}

export function dismissUndoNotice(id: string): void {
  clearTimeout(timers.get(id));
  timers.delete(id);
  useUndoNotices.setState(({ notices }) => ({ notices: notices.filter((notice) => notice.id !== id) }));
}

addEntityActionResetListener(() => {
  for (const { id } of useUndoNotices.getState().notices) dismissUndoNotice(id);
});
