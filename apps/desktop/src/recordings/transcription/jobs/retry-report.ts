/** Tells in the list of processes that a job waits for the line, and how often it has tried. */
import type { RetryOptions } from '@/foundation/failures/transient-retry';
import { describeError } from '@/foundation/failures/technical-text';
import { processById } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { translateNow } from '../../translate';

const RECONNECTING = 'transcribe.stageReconnecting';

/** Null once the line is back; then the stage shows again that `stageLabelKey` gives. */
export function reportTranscriptionRetry(
  processId: string,
  report: Parameters<NonNullable<RetryOptions['onRetry']>>[0],
  stageLabelKey: () => string,
): void {
  const { setStatus, appendEvent, ...processes } = useProcessesStore.getState();
  const process = processById(processes, processId);
  if (!process) return;
  const isRunning = process.status === 'running';
  if (!report) {
    if (isRunning && process.stageLabelKey === RECONNECTING) setStatus(processId, 'running', stageLabelKey());
    return;
  }
  if (isRunning) setStatus(processId, 'running', RECONNECTING);
  const seconds = Math.max(1, Math.round(report.delayMs / 1_000));
  const message = translateNow('transcribe.retryEvent', { n: report.retry, total: report.retries, seconds });
  appendEvent(processId, { tone: 'info', message, detail: describeError(report.error) });
}
