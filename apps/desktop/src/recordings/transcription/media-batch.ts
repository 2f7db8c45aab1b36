/** Several recordings that are transcribed together: each has a process of its own, and all show how far the batch is. */
import { classifyProcessFailure, type ProcessFailureKind } from '@/domain/processes/process-failure';
import { isTerminalProcessStatus, type LocalProcess } from '@/domain/processes/process-record';
import type { Translate } from '@/foundation/i18n/use-t';

/** In the order in which they are listed. */
const REASONS = [
  'network',
  'timeout',
  'stalled',
  'too_large',
  'invalid_file',
  'auth',
  'rate_limit',
  'server',
  'delivery',
  'interrupted',
  'no_audio',
  'other',
] as const satisfies readonly ProcessFailureKind[];

type Batch = readonly string[];

/** By the id of each process of the batch. */
const batches = new Map<string, Batch>();

/** Joins processes to a batch. For the screen that takes several files at once. Gives the function that forgets it. */
export function registerMediaBatch(processIds: Batch): () => void {
  for (const id of processIds) batches.set(id, processIds);
  return () => {
    for (const id of processIds) if (batches.get(id) === processIds) batches.delete(id);
  };
}

export interface MediaBatchView {
  readonly total: number;
  /** Of those that ended, why or how. */
  readonly completed: number;
  readonly canceled: number;
  readonly failures: readonly ProcessFailureKind[];
  /** The ids of the processes that still run. */
  readonly pending: readonly string[];
}

/** Every block of a batch asks for the same view, each time that the list of processes changes. */
const views = new WeakMap<readonly LocalProcess[], Map<Batch, MediaBatchView>>();

/** Null for a process that belongs to no batch. */
export function mediaBatchView(processId: string, processes: readonly LocalProcess[]): MediaBatchView | null {
  const batch = batches.get(processId);
  if (!batch) return null;
  const known = views.get(processes) ?? new Map<Batch, MediaBatchView>();
  views.set(processes, known);
  const view = known.get(batch) ?? viewOf(batch, processes);
  known.set(batch, view);
  return view;
}

function viewOf(batch: Batch, processes: readonly LocalProcess[]): MediaBatchView {
  const own = processes.filter(({ id }) => batch.includes(id));
  const countOf = (wanted: LocalProcess['status']) => own.filter(({ status }) => status === wanted).length;
  return {
    total: batch.length,
    completed: countOf('completed'),
    canceled: countOf('canceled'),
    failures: own.filter(({ status }) => status === 'failed').map(({ error }) => classifyProcessFailure(error ?? '')),
    pending: batch.filter((id) => own.some((process) => process.id === id && !isTerminalProcessStatus(process.status))),
  };
}

export function mediaBatchLine({ total, completed, canceled, failures }: MediaBatchView, t: Translate): string {
  const failed = failures.filter((kind) => kind !== 'no_speech');
  const silent = failures.length - failed.length;
  const reasons = REASONS.flatMap((kind) => {
    const count = failed.filter((each) => each === kind).length;
    return count > 0 ? [`${t(`mediaBatch.reason.${kind}`)} ${count}`] : [];
  });
  const why = reasons.length > 0 ? ` (${reasons.join(', ')})` : '';
  return [
    t('mediaBatch.progress', { done: completed + canceled + failures.length, total }),
    ...(failed.length > 0 ? [t('mediaBatch.failed', { n: failed.length }) + why] : []),
    ...(silent > 0 ? [t('mediaBatch.noSpeechCount', { n: silent })] : []),
    ...(canceled > 0 ? [t('mediaBatch.canceledCount', { n: canceled })] : []),
  ].join(' · ');
}
