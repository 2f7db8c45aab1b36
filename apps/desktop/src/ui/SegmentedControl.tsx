/** A choice of one among a few, all of them in sight. Tab reaches the chosen one, and the arrow keys the others. */
import type { IconName } from '@quenvarlis/design-tokens';
import type { KeyboardEvent } from 'react';
import { focusedElement, indexInRowAfterKey } from './focus';
import { Tooltip } from './floating/Tooltip';
import { Icon } from './Icon';

interface Segment<Value extends string> {
  readonly value: Value;
  readonly label: string;
  readonly icon?: IconName;
  readonly disabled?: boolean;
}

export interface SegmentedControlProps<Value extends string> {
  readonly items: readonly Segment<Value>[];
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  /** What the choice is about. */
  readonly label: string;
  readonly size?: 'sm' | 'md';
  /** Which items with an icon show their words, too. */
  readonly labels?: 'active' | 'all' | 'none';
  readonly appearance?: 'tonal' | 'track';
  /** Takes all the width that there is. */
  readonly fill?: boolean;
  /** For places where a tooltip of the kit can't show. */
  readonly nativeTitle?: boolean;
}

export function SegmentedControl<Value extends string>({
  items,
  value,
  onChange,
  label,
  size = 'md',
  labels = 'active',
  appearance = 'tonal',
  fill = false,
  nativeTitle = false,
}: SegmentedControlProps<Value>) {
  const enabled = items.filter(({ disabled }) => !disabled);
  const reached = enabled.find((item) => item.value === value) ?? enabled[0];
  return (
    <div
      role="group"
      className="qv-segments"
      aria-label={label}
      data-size={size}
      data-appearance={appearance}
      data-fill={fill || undefined}
      onKeyDown={moveFocus}
    >
      {items.map((item) => {
        const isChosen = item.value === value;
        const showsLabel = !item.icon || labels === 'all' || (labels === 'active' && isChosen);
        return (
          <Tooltip key={item.value} label={item.label} disabled={showsLabel || nativeTitle}>
            <button
              type="button"
              aria-pressed={isChosen}
              aria-label={showsLabel ? undefined : item.label}
              title={!showsLabel && nativeTitle ? item.label : undefined}
              disabled={item.disabled}
              tabIndex={item === reached ? 0 : -1}
              onClick={() => {
                if (!isChosen) onChange(item.value);
              }}
            >
              {item.icon && <Icon name={item.icon} />}
              {showsLabel && <span>{item.label}</span>}
            </button>
          </Tooltip>
        );
      })}
    </div>
  );
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const at = buttons.findIndex((button) => button === focusedElement());
  const next = indexInRowAfterKey(event.key, at, buttons.length);
  if (next === undefined) return;
  event.preventDefault();
  buttons[next]?.focus();
}
