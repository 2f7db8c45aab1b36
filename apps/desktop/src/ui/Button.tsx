/** The kit's button. One that shows only an icon still needs a name: an `aria-label` or a `title`. */
import type { IconName } from '@quenvarlis/design-tokens';
import type { ComponentProps } from 'react';
import { useSharedRef } from './floating/assign-ref';
import { Icon } from './Icon';
import './one-press';
import { Spinner } from './Spinner';
import { useKeptFocus } from './use-kept-focus';

export interface ButtonProps extends ComponentProps<'button'> {
  readonly variant?: 'primary' | 'pill' | 'outline' | 'ghost' | 'subtle' | 'danger' | 'chip' | 'ai';
  readonly size?: 'xs' | 'sm' | 'md' | 'lg' | 'icon' | 'icon-xs';
  readonly leftIcon?: IconName;
  readonly rightIcon?: IconName;
  /** Shows that what the button stands for is on; only outline, ghost, subtle and chip have a look for it. */
  readonly active?: boolean;
  /**
   * Also disables the button, and puts a spinner where the left icon would be; the right icon
   * stays.
   */
  readonly loading?: boolean;
}

/**
 * What isn't named here goes to the native button as it came. `disabled` and `className` are taken
 * out because they have to be joined with `loading` and the button's own class.
 */
export function Button({
  variant = 'primary',
  size = 'md',
  leftIcon,
  rightIcon,
  active = false,
  loading = false,
  disabled = false,
  className = '',
  children,
  ref,
  ...attributes
}: ButtonProps) {
  const [button, setButton] = useSharedRef(ref);
  useKeptFocus(button, disabled || loading);
  // Both `icon` and `icon-xs` count. An empty string or 0 as children is taken for content, so
  // such a button gets neither the warning nor the name from its title.
  const iconOnly = size.startsWith('icon') && (children == null || children === false);
  if (import.meta.env.DEV && iconOnly && !hasName(attributes)) {
    const icon = leftIcon ?? rightIcon ?? '?';
    console.warn(`[Button] icon-only button (leftIcon="${icon}") has no accessible name — pass aria-label or title.`);
  }
  // The attributes come last, so a caller's `type` or `aria-label` replaces the one set here.
  // Without `type="button"` a press inside a form would submit it.
  return (
    <button
      ref={setButton}
      type="button"
      className={`qv-button ${className}`.trim()}
      data-variant={variant}
      data-size={size}
      data-active={active || undefined}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      aria-label={iconOnly ? attributes.title : undefined}
      {...attributes}
    >
      {loading ? <Spinner size={size === 'lg' ? 'sm' : 'xs'} tone="current" /> : leftIcon && <Icon name={leftIcon} />}
      {children}
      {rightIcon && <Icon name={rightIcon} />}
    </button>
  );
}

/**
 * An empty string is no name either.
 */
function hasName(attributes: ComponentProps<'button'>): boolean {
  return Boolean(attributes['aria-label'] || attributes['aria-labelledby'] || attributes.title);
}
