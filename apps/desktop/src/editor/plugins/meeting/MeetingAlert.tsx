/** One line of the meeting's block about something that the person should know, with what can be done about it. */
import type { IconName } from '@quenvarlis/design-tokens';
import { type ComponentProps, type ReactNode, useLayoutEffect, useRef } from 'react';
import type { NoticeTone } from '@/recordings/audio/meeting-notices';
import { Button, type ButtonProps } from '@/ui/Button';
import { Icon } from '@/ui/Icon';

interface MeetingAlertProps extends ComponentProps<'div'> {
  readonly icon: IconName;
  readonly tone: NoticeTone;
  readonly text: string;
  readonly testId: string;
  /** The answers. */
  readonly children?: ReactNode;
}

export function MeetingAlert({ icon, tone, text, testId, children, ...attributes }: MeetingAlertProps) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const line = place.current;
    return () => {
      // Not to the next button, which a second press could end the meeting with.
      if (line?.contains(document.activeElement))
        line.closest<HTMLElement>('.ProseMirror')?.focus({ preventScroll: true });
    };
  }, []);
  return (
    <div
      {...attributes}
      ref={place}
      className="qv-meeting-alert"
      role={tone === 'info' ? 'status' : 'alert'}
      // Minutes that pass, and buttons that say what they do, are not read out again.
      aria-relevant="additions"
      data-tone={tone}
      data-testid={testId}
    >
      <Icon name={icon} />
      <span>{text}</span>
      <div className="qv-meeting-answers">{children}</div>
    </div>
  );
}

export function AlertButton(props: ButtonProps) {
  return <Button variant="ghost" size="sm" {...props} />;
}

export function CloseButton({ label, ...props }: ButtonProps & { readonly label: string }) {
  return <Button variant="ghost" size="icon" leftIcon="close" title={label} {...props} />;
}
