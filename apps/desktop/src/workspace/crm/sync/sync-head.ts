/** What the backend tells of its latest changes, over a live line. */
import { fieldsOf, numberFrom } from '@/domain/unknown-value';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { reportError } from '@/foundation/failures/report-error';
import type { CrmCursors } from '../crm-answers';

export const SYNC_HEAD = 'crm:syncHead';

/** The times of the latest changes, on the backend's clock. */
export interface CrmSyncHead extends CrmCursors {
  readonly tags: number;
  readonly automations: number;
  readonly givesReceipts: boolean;
}

/** Undefined, once that is reported, when there can be no live line. */
export function watchSyncHead(
  onHead: (head: CrmSyncHead) => void,
  onError: () => void,
  context: string,
): (() => void) | undefined {
  try {
    return watchBackendQuery(SYNC_HEAD, {}, (value) => onHead(readSyncHead(value)), onError);
  } catch (failure) {
    reportError(context, failure);
    return undefined;
  }
}

export function readSyncHead(value: unknown): CrmSyncHead {
  const head = fieldsOf(value);
  const time = (name: string) => numberFrom(head[`${name}Watermark`]) ?? 0;
  return {
    leads: time('leads'),
    flows: time('flows'),
    activities: time('activities'),
    tasks: time('tasks'),
    tags: time('tags'),
    automations: time('automation'),
    givesReceipts: head['mutationReceipts'] === true,
  };
}
