/** The keys of a shortcut, as they are written on the keyboard. */
import type { ReactNode } from 'react';

export interface ShortcutKeysProps {
  readonly children: ReactNode;
  readonly size?: 'sm' | 'md';
  /** "inverse" is for the dark bubble of a tooltip; "error" shows in the larger size alone. */
  readonly tone?: 'default' | 'error' | 'inverse';
}

export function ShortcutKeys({ children, size = 'sm', tone = 'default' }: ShortcutKeysProps) {
  return (
    <kbd className="qv-shortcut-keys" data-size={size} data-tone={tone}>
      {children}
    </kbd>
  );
}
