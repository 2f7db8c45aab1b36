/** A button of the editor's bar. A press leaves the focus in the note, where the selection is. */
import type { ComponentProps } from 'react';
import { Button, type ButtonProps } from '@/ui/Button';
import { Tooltip } from '@/ui/floating/Tooltip';

export interface ToolbarButtonProps extends Pick<
  ButtonProps,
  'leftIcon' | 'rightIcon' | 'children' | 'className' | 'onClick' | 'ref' | 'style' | 'aria-expanded' | 'aria-haspopup'
> {
  /** After "toolbar-". */
  readonly id: string;
  readonly title: string;
  /** Missing for a button that only does something. */
  readonly isOn?: boolean;
  readonly hides?: 'narrow' | 'tight';
}

export function ToolbarButton({ id, title, isOn, hides, children, ...props }: ToolbarButtonProps) {
  return (
    <Tooltip label={title}>
      <Button
        variant="ghost"
        size={children ? 'xs' : 'icon-xs'}
        active={isOn}
        aria-pressed={isOn}
        aria-label={title}
        data-testid={`toolbar-${id}`}
        data-hides={hides}
        tabIndex={-1}
        onMouseDown={keepFocus}
        {...props}
      >
        {children}
      </Button>
    </Tooltip>
  );
}

const keepFocus: ComponentProps<'button'>['onMouseDown'] = (event) => event.preventDefault();
