/** Opens the menu of all that can be done with a thing. In a list it shows with the pointer or the keyboard's focus on its line. */
import type { MouseEvent } from 'react';
import { Button } from './Button';

interface EntityMoreButtonProps {
  readonly label: string;
  readonly onOpen: (event: MouseEvent<HTMLButtonElement>) => void;
  readonly testId?: string;
  readonly className?: string;
  /** "hover" is for an element with `data-more-group`, which may be marked with `data-selected`. */
  readonly visibility?: 'hover' | 'always';
  readonly disabled?: boolean;
}

export function EntityMoreButton({
  label,
  onOpen,
  testId,
  className = '',
  visibility = 'hover',
  disabled,
}: EntityMoreButtonProps) {
  return (
    <Button
      variant="ghost"
      size="icon"
      leftIcon="more_horiz"
      title={label}
      aria-label={label}
      aria-haspopup="menu"
      data-testid={testId}
      data-visibility={visibility}
      className={`qv-entity-more ${className}`.trim()}
      disabled={disabled}
      onClick={(event) => {
        event.stopPropagation();
        event.preventDefault();
        onOpen(event);
      }}
      onDoubleClick={(event) => event.stopPropagation()}
    />
  );
}
