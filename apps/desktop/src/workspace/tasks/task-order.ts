/** The order in which a person puts their tasks. */
import { followAccount } from '@/foundation/account/account-action';
import { withStoreError } from '@/foundation/failures/store-action';
import { reorderRows, sortRows, type TaskRow } from './task-rows';
import { tasksBackend } from './tasks-backend';
import type { TasksPorts } from './tasks-state';

/**
 * Orders tasks by hand. The order shows at once, and is taken back if it fails. Orders are sent one after the other, so
 * that the cloud ends with the last; one that is out of date before it is sent is left out.
 */
export function taskOrder({ get, set }: TasksPorts) {
  let latest: readonly string[] = [];
  let sending: Promise<unknown> = Promise.resolve();
  /** The places of tasks as the cloud has them, while others are shown. */
  let inCloud: ReadonlyMap<string, number> | null = null;
  let isSameAccount = () => false;

  const send = async (ids: readonly string[], isOurs: () => boolean): Promise<void> => {
    if (latest !== ids || !isOurs()) return;
    try {
      await tasksBackend.reorder(ids);
      inCloud = latest === ids ? null : new Map(ids.map((id, index) => [id, index + 1]));
    } catch (failure) {
      if (latest === ids && isOurs()) {
        const back = (row: TaskRow) => ({ ...row, order_index: inCloud?.get(row.id) ?? row.order_index });
        set({ tasks: sortRows(get().tasks.map(back)) });
        inCloud = null;
      }
      throw failure;
    }
  };

  return (ids: readonly string[]): Promise<void> => {
    if (!isSameAccount()) inCloud = null;
    isSameAccount = followAccount();
    latest = ids;
    inCloud ??= new Map(get().tasks.map((row) => [row.id, row.order_index]));
    set({ tasks: reorderRows(get().tasks, ids, 1) });
    const isOurs = isSameAccount;
    const sent = sending.then(() => withStoreError('tasks.reorder', () => send(ids, isOurs)));
    sending = sent.catch(() => undefined);
    return sent;
  };
}
