/** A button of the drawing screen that shows only an icon. */
import type { IconName } from '@quenvarlis/design-tokens';
import type { ComponentProps } from 'react';
import { Icon } from '@/ui/Icon';

/**
 * The icon is the only content, so `children` is left out and `label` is required: it becomes both
 * the accessible name and the tooltip.
 */
interface ToolButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  readonly icon: IconName;
  readonly label: string;
}

/**
 * `attributes` is spread last, so a caller's `type`, `title` or `aria-label` wins over those set
 * here. `className` is taken out first and therefore adds to the base class.
 */
export function ToolButton({ icon, label, className = '', ...attributes }: ToolButtonProps) {
  return (
    <button
      type="button"
      className={`qv-drawing-tool ${className}`.trim()}
      aria-label={label}
      title={label}
      {...attributes}
    >
      <Icon name={icon} />
    </button>
  );
}
