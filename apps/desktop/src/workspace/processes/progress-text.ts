/** How far a process is, in the words that its block in a note shows. */
import type { LocalProcess } from '@/domain/processes/process-record';

type Progress = Pick<LocalProcess, 'stageLabelKey' | 'done' | 'total' | 'pct'>;

interface ProgressText {
  readonly text: string;
  /** Null where the share that is done says nothing. */
  readonly pct: number | null;
}

/** A batch counts its files; all else shows its share. `translate` gets the key of the stage, which comes as data. */
export function processingProgressText(
  { stageLabelKey, done, total, pct }: Progress,
  { isBatch, usual }: { readonly isBatch: boolean; readonly usual: string },
  translate: (key: string) => string,
): ProgressText {
  const label = stageLabelKey ? translate(stageLabelKey) : usual;
  // Only the end of the work is the end.
  const shown = total > 1 && pct > 0 ? Math.min(pct, 99) : null;
  if (shown === null || stageLabelKey === 'transcribe.stageReconnecting') return { text: label, pct: shown };
  const share = isBatch ? `${done} / ${total} ${translate('editor.processing.ready')}` : `${Math.round(shown)}%`;
  return { text: `${label} · ${share}`, pct: shown };
}
