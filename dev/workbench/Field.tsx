/**
 * A text that is saved when the field is left, or its window hides or ends. The row shows it from then on; only what the cloud refused stays here for the person to
 * change.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { registerDocumentsFlushHook } from '@/foundation/storage/documents-flush';
import './field.css';

interface FieldProps {
  readonly label: string;
  readonly value: string;
  /** The name of what is open, in the size of one. Only who listens hears its label. */
  readonly isHeading?: boolean;
  /** `basis` is the text on which the person wrote; undefined once they know of a newer one. */
  readonly onSave: (text: string, basis: string | undefined) => Promise<unknown>;
}

export function Field({ label, value, isHeading = false, onSave }: FieldProps) {
  const [edit, setEdit] = useState<{ readonly text: string; readonly basis: string | undefined } | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const shown = useRef(value);
  useLayoutEffect(() => void (shown.current = value));
  const save = async () => {
    setProblem(null);
    setEdit(null);
    if (edit === null || edit.text === value) return;
    const { text, basis } = edit;
    if (basis !== undefined && basis !== value) {
      setEdit({ text, basis: undefined });
      setProblem(`Another device wrote “${value}”. Leave the field again to keep yours.`);
      return;
    }
    try {
      await onSave(text, basis);
    } catch (failure) {
      // What only waits for the network is in the row.
      if (shown.current === text) return;
      setEdit((now) => now ?? { text, basis: undefined });
      setProblem(personFacingMessage(failure));
    }
  };
  const leave = useRef(save);
  useLayoutEffect(() => void (leave.current = save));
  const isWriting = edit !== null;
  useEffect(() => (isWriting ? registerDocumentsFlushHook(() => leave.current(), 'at-once') : undefined), [isWriting]);
  return (
    <div className="field" data-heading={isHeading || undefined}>
      <label>
        <span className={isHeading ? 'qv-visually-hidden' : undefined}>{label}</span>
        <textarea
          rows={1}
          value={edit?.text ?? value}
          aria-invalid={problem !== null}
          onChange={({ target }) => setEdit({ text: target.value, basis: edit ? edit.basis : value })}
          onBlur={() => void save()}
        />
      </label>
      {problem !== null && <small role="alert">{problem}</small>}
    </div>
  );
}
