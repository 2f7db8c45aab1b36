/** Tells in the activity log what happens to processes. What went wrong asks for attention, too. */
import type { LocalProcess } from '@/domain/processes/process-record';
import type { NotificationTone } from '@/foundation/failures/notification-items';
import { useNotificationsStore } from '@/foundation/failures/notifications';

const DETAIL_LIMIT = 1_200;

export function logProcessEvent(
  process: LocalProcess,
  text: string,
  tone: NotificationTone = 'info',
  detail?: string,
): void {
  const { type, title } = process;
  const input = {
    message: `[${type}] ${title}: ${text}`,
    context: `process.${type}`,
    source: 'renderer',
    detail: [...factsOf(process), ...(detail ? [shortened(detail)] : [])].join('\n'),
  };
  useNotificationsStore.getState().pushLog(input, tone, { notify: tone === 'error' || tone === 'warning' });
}

function factsOf({ id, type, status, stageLabelKey, done, total, pct, documentId, error }: LocalProcess): string[] {
  return [
    `id=${id}`,
    `type=${type}`,
    `status=${status}`,
    `stage=${stageLabelKey}`,
    `progress=${done}/${total} (${pct}%)`,
    ...(documentId ? [`document=${documentId}`] : []),
    ...(error ? [`error=${error}`] : []),
  ];
}

function shortened(detail: string): string {
  return detail.length > DETAIL_LIMIT ? `${detail.slice(0, DETAIL_LIMIT)}\n...truncated` : detail;
}

/** Whether a step is worth a line: a new stage, the end of the work, or another quarter of it. */
export function isNotableProgress(before: LocalProcess, after: LocalProcess): boolean {
  return before.stageLabelKey !== after.stageLabelKey || quarterOf(before) !== quarterOf(after);
}

/** 100 % is a quarter of its own. */
function quarterOf({ pct }: LocalProcess): number {
  return Math.floor(pct / 25);
}
