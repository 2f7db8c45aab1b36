/** A button of the editor's bar with a menu below it. */
import { useState } from 'react';
import { ContextMenu } from '@/ui/ContextMenu';
import type { ContextMenuItem } from '@/ui/context-menu-items';
import { ToolbarButton, type ToolbarButtonProps } from './ToolbarButton';

interface ToolbarMenuProps extends Omit<ToolbarButtonProps, 'onClick'> {
  readonly items: readonly ContextMenuItem[];
  readonly menuTestId: string;
}

const GAP = 4;

export function ToolbarMenu({ items, menuTestId, ...button }: ToolbarMenuProps) {
  // Null while the menu is closed, otherwise the point where it opens. `aria-expanded` comes from
  // the same value, so the button and the menu can't disagree.
  const [place, setPlace] = useState<{ readonly x: number; readonly y: number } | null>(null);
  return (
    <>
      <ToolbarButton
        {...button}
        aria-haspopup="menu"
        aria-expanded={place !== null}
        onClick={({ currentTarget }) => {
          // Measured at the press, since the button may have moved since the last one. A left edge
          // of 100 and a bottom of 40 put the menu at x 100, y 44.
          const { left, bottom } = currentTarget.getBoundingClientRect();
          setPlace({ x: left, y: bottom + GAP });
        }}
      />
      <ContextMenu
        testId={menuTestId}
        label={button.title}
        position={place}
        onClose={() => setPlace(null)}
        items={items}
      />
    </>
  );
}
