/** The colour in which a status is shown, everywhere the same. */
import type { CSSProperties } from 'react';
import type { ProcessStatus } from '@/domain/processes/process-record';
import type { DockStatus } from './processes-state';

export interface StatusTone {
  readonly pill: CSSProperties;
  readonly bar: CSSProperties;
  readonly ring: CSSProperties;
  readonly text: CSSProperties;
}

function tone(name: 'idle' | 'run' | 'warn' | 'ok' | 'err'): StatusTone {
  const color = `var(--status-${name})`;
  return {
    pill: { color, backgroundColor: `color-mix(in srgb, ${color} 15%, transparent)` },
    bar: { backgroundColor: color },
    ring: { outlineColor: color },
    text: { color },
  };
}

const [idle, run, warn] = [tone('idle'), tone('run'), tone('warn')];

export const STATUS_TONES: Readonly<Record<ProcessStatus | DockStatus | 'idle' | 'recording', StatusTone>> = {
  idle,
  queued: idle,
  canceled: idle,
  starting: run,
  running: run,
  recording: run,
  paused: warn,
  finishing: warn,
  completed: tone('ok'),
  failed: tone('err'),
};
