/** Says on the drawing screen what has happened, and offers what helps. */
import type { IconName } from '@quenvarlis/design-tokens';
import type { ReactNode } from 'react';
import { Icon } from '@/ui/Icon';

interface DrawingNoticeProps {
  readonly icon: IconName;
  readonly title: string;
  readonly details: string;
  readonly isError?: boolean;
  /** Buttons. */
  readonly children?: ReactNode;
}

/**
 * The role decides how a screen reader tells of it: an alert interrupts, a status waits. Nothing
 * here hides the notice again; whoever renders it does so by a condition and passes the buttons
 * that help.
 */
export function DrawingNotice({ icon, title, details, isError = false, children }: DrawingNoticeProps) {
  return (
    <div className={isError ? 'qv-drawing-notice error' : 'qv-drawing-notice'} role={isError ? 'alert' : 'status'}>
      <Icon name={icon} />
      <p>
        {title}
        <small>{details}</small>
      </p>
      {children}
    </div>
  );
}
