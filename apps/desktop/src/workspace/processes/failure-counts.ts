/** Counts how often recordings and transcriptions fail, and at which step, without a word of what was in them. */
import { classifyProcessFailure } from '@/domain/processes/process-failure';
import type { CanonicalProcess, ProcessType } from '@/domain/processes/process-record';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';

const AREAS: Partial<Record<ProcessType, string>> = {
  transcribe_file: 'file',
  batch_transcribe_files: 'file',
  note_retranscribe: 'file',
  dictation: 'dictation',
  live_recording: 'meeting',
};

/** The first that matches the stage wins. */
const STEPS: readonly (readonly [RegExp, string])[] = [
  [/upload|sending/i, 'upload'],
  [/stageServer|processing|queued|waitingNetwork|reconnecting/i, 'server'],
  [/saving|finaliz|delivery|pasting/i, 'save'],
  [/listening|recording|requestingMic|micro/i, 'record'],
];

const MOST_REMEMBERED = 300;
const counted = new Set<string>();

/** `stageBefore` is the stage in which the process was when it failed. */
export function reportProcessFailure({ id, type, error }: CanonicalProcess, stageBefore: string): void {
  const area = AREAS[type];
  if (!area) return;
  const isDelivery = classifyProcessFailure(error) === 'delivery';
  const step = isDelivery ? 'save' : (STEPS.find(([words]) => words.test(stageBefore))?.[1] ?? 'prepare');
  countClientFailure(area, step, error, `process:${id}`);
}

/** With a key, at most once for it. */
export function countClientFailure(area: string, step: string, failure: unknown, key?: string): void {
  if (key !== undefined) {
    if (counted.has(key)) return;
    counted.add(key);
    const [oldest] = counted;
    if (counted.size > MOST_REMEMBERED && oldest !== undefined) counted.delete(oldest);
  }
  countUsageEvent('client_failure', `${area}_${step}_${classifyProcessFailure(failure)}`);
}
