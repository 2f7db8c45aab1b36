/** Checkbox and radio button: the native input does the work, invisible above the mark that is drawn for it. */
import { type ComponentProps, type ReactNode, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { Icon } from './Icon';

/**
 * The three native props left out are set by the components themselves: `type` is fixed, `checked`
 * is required, and `onChange` gets a simpler form in each.
 */
interface ChoiceProps extends Omit<ComponentProps<'input'>, 'type' | 'checked' | 'onChange'> {
  readonly checked: boolean;
  readonly label?: ReactNode;
}

interface CheckboxProps extends ChoiceProps {
  readonly indeterminate?: boolean;
  readonly onChange?: (checked: boolean) => void;
}

export function Checkbox({ indeterminate = false, onChange, ref, ...props }: CheckboxProps) {
  const input = useRef<HTMLInputElement>(null);
  // The ref is needed here to reach the element, so the caller's ref is handed the same input.
  useImperativeHandle<HTMLInputElement | null, HTMLInputElement | null>(ref, () => input.current);
  // Every time, because a click makes Chromium forget it.
  useLayoutEffect(() => {
    // HTML has no attribute for this state; it can only be set on the element.
    if (input.current) input.current.indeterminate = indeterminate;
  });
  // The handler gets the state that the click asks for. The box shows it only once the owner
  // passes it back as `checked`.
  return (
    <ChoiceInput
      {...props}
      ref={input}
      type="checkbox"
      mark={<CheckboxMark checked={props.checked} indeterminate={indeterminate} />}
      onChange={({ target }) => onChange?.(target.checked)}
    />
  );
}

interface RadioProps extends ChoiceProps {
  readonly onChange?: () => void;
}

/**
 * No value is passed on, since a radio button reports a change only when it gets chosen. A `ref`
 * stays in the props and reaches the input.
 */
export function Radio({ onChange, ...props }: RadioProps) {
  return (
    <ChoiceInput {...props} type="radio" mark={<RadioMark checked={props.checked} />} onChange={() => onChange?.()} />
  );
}

interface ChoiceInputProps extends ComponentProps<'input'> {
  readonly type: 'checkbox' | 'radio';
  readonly mark: ReactNode;
  readonly label?: ReactNode;
}

function ChoiceInput({ mark, label, className = '', ...input }: ChoiceInputProps) {
  // The caller's class goes to the outermost element: this cell when there is no label, else the
  // label around it.
  const cell = (cellClass: string) => (
    <span className={`qv-choice-cell ${cellClass}`.trim()}>
      {mark}
      <input {...input} />
    </span>
  );
  // Only null and undefined mean no label. The label encloses the input, so a click on its text
  // counts without an `id`.
  if (label == null) return cell(className);
  return (
    <label className={`qv-choice ${className}`.trim()}>
      {cell('')}
      <span>{label}</span>
    </label>
  );
}

export function CheckboxMark({ checked, indeterminate = false }: { checked: boolean; indeterminate?: boolean }) {
  // When both are set, `indeterminate` decides the icon. The mark is hidden from screen readers
  // because the input already tells its state.
  const filled = checked || indeterminate;
  return (
    <span className="qv-checkbox-mark" data-checked={filled || undefined} aria-hidden="true">
      {filled && <Icon name={indeterminate ? 'remove' : 'check'} />}
    </span>
  );
}

export function RadioMark({ checked }: { checked: boolean }) {
  return <span className="qv-radio-mark" data-checked={checked || undefined} aria-hidden="true" />;
}
