/**
 * A field for a number, with the decimal sign of its language. It keeps what is typed as it is typed, and brings it into form when
 * the person leaves.
 */
import { type ComponentProps, type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import { clamp } from '@/domain/numbers';
import { formatLocaleNumber, parseLocaleNumber } from '@/foundation/i18n/number-date-labels';
import { Icon } from './Icon';

/**
 * Left out is what the field sets or handles itself. The input is of type "text", so the native
 * `min`, `max` and `step` would have no effect.
 */
type InputProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange' | 'min' | 'max' | 'step'>;

export interface NumberFieldProps extends InputProps {
  /** Null while it is empty. */
  readonly value: number | null;
  /**
   * Gets null when the field is emptied, and isn't called for text that is no number. While the
   * person types, the number may still lie outside `min` and `max`; the limits are applied on
   * leaving.
   */
  readonly onChange: (value: number | null) => void;
  readonly min?: number;
  readonly max?: number;
  /** That of the arrow keys. */
  readonly step?: number;
  readonly locale?: string;
  readonly label?: ReactNode;
  readonly help?: ReactNode;
  /** Takes the place of the help. */
  readonly error?: ReactNode;
}

export function NumberField(props: NumberFieldProps) {
  const {
    value,
    onChange,
    min,
    max,
    step = 1,
    locale = 'es',
    label,
    help,
    error,
    className = '',
    ...attributes
  } = props;
  const ownId = useId();
  const { id = ownId, disabled } = attributes;
  const messageId = `${id}-message`;
  // A null or undefined error lets the help through.
  const message = error ?? help;

  const written = (number: number | null) => (number === null ? '' : formatLocaleNumber(number, locale));
  const limited = (number: number) => clamp(number, min ?? -Infinity, max ?? Infinity);
  // The text is state of its own, because half-typed input has no number that could stand for it.
  const [text, setText] = useState(() => written(value));
  const [known, setKnown] = useState(value);
  // Follows a value that changed from outside, during rendering, so that the old text is never
  // shown with it. Text that already parses to the new value stays: whoever types a trailing zero
  // doesn't lose it when the owner hands the number back.
  if (known !== value) {
    setKnown(value);
    if (parseLocaleNumber(text) !== value) setText(written(value));
  }

  const take = (number: number | null) => {
    if (number !== value) onChange(number);
  };
  const type = (typed: string) => {
    setText(typed);
    const number = parseLocaleNumber(typed);
    // Unreadable text stays in sight, but the owner keeps the last good number. Blank text is let
    // through so that the field can be emptied.
    if (number !== null || typed.trim() === '') take(number);
  };
  // Writes the text even where the number is unchanged, which is what replaces unreadable input on
  // leaving.
  const settle = (number: number | null) => {
    setText(written(number));
    take(number);
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // The caller's handler goes first and can keep the arrow keys from stepping by calling
    // `preventDefault`.
    props.onKeyDown?.(event);
    const steps = STEPS.get(event.key);
    if (event.defaultPrevented || steps === undefined) return;
    event.preventDefault();
    // An empty field counts from `min`, or from 0 without one: with `min` 5 and `step` 1, ArrowUp
    // gives 6.
    const next = limited((value ?? min ?? 0) + steps * step);
    // Rounds off floating-point remains to the finer of step and value. From 0.1 with step 0.2 the
    // sum is 0.30000000000000004; both have one decimal, so it becomes 0.3.
    settle(Number(next.toFixed(Math.max(decimalsOf(step), decimalsOf(value ?? 0)))));
  };

  return (
    <div className={`qv-number-field ${className}`.trim()} data-disabled={disabled || undefined}>
      {label && <label htmlFor={id}>{label}</label>}
      <input
        aria-invalid={error ? true : undefined}
        aria-describedby={message ? messageId : undefined}
        aria-valuemin={min}
        aria-valuemax={max}
        inputMode="decimal"
        {...attributes}
        type="text"
        role="spinbutton"
        id={id}
        autoComplete="off"
        aria-valuenow={value ?? undefined}
        value={text}
        onChange={({ target }) => type(target.value)}
        onKeyDown={onKeyDown}
        onBlur={(event) => {
          props.onBlur?.(event);
          // Starts from the value, not from the text, so unreadable text gives way to the last
          // good number.
          settle(value === null ? null : limited(value));
        }}
      />
      {message && (
        <p id={messageId} data-error={error ? true : undefined}>
          {error && <Icon name="error" />}
          {message}
        </p>
      )}
    </div>
  );
}

const STEPS = new Map([
  ['ArrowUp', 1],
  ['ArrowDown', -1],
]);

/**
 * Counts the digits after the point: 2 for 0.25, 0 for 3.
 */
function decimalsOf(number: number): number {
  return String(number).split('.')[1]?.length ?? 0;
}
