/** Turns something on or off at once. It needs a name: an `aria-label`, or `aria-labelledby` for a text beside it. */
import type { ComponentProps } from 'react';

export interface SwitchProps extends Omit<ComponentProps<'button'>, 'onChange' | 'children'> {
  readonly checked: boolean;
  readonly onChange: (checked: boolean) => void;
}

export function Switch({ checked, onChange, className = '', ...attributes }: SwitchProps) {
  return (
    <button
      type="button"
      {...attributes}
      role="switch"
      aria-checked={checked}
      className={`qv-switch ${className}`.trim()}
      onClick={() => onChange(!checked)}
    />
  );
}
