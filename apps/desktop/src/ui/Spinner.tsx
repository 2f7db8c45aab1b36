/** A turning ring for work that runs; its colour tells how the work stands. */
export type SpinnerTone =
  | 'current'
  | 'idle'
  | 'queued'
  | 'starting'
  | 'running'
  | 'recording'
  | 'paused'
  | 'finishing'
  | 'completed'
  | 'failed'
  | 'canceled';

export interface SpinnerProps {
  readonly size?: 'xs' | 'sm' | 'md' | 'lg';
  /** "current" takes the colour of the text around it. */
  readonly tone?: SpinnerTone;
  readonly label?: string;
  readonly className?: string;
  readonly testId?: string;
}

export function Spinner({ size = 'md', tone = 'running', label = 'Loading', className = '', testId }: SpinnerProps) {
  return (
    <span
      className={`qv-spinner ${className}`.trim()}
      data-size={size}
      data-tone={tone}
      role="status"
      aria-live="polite"
      aria-busy="true"
      data-testid={testId}
    >
      <span className="qv-visually-hidden">{label}</span>
    </span>
  );
}
