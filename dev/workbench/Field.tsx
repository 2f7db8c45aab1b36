/**
 * A text that is saved when the field is left or goes, or its window hides or ends. The row shows it from then on; only what the cloud
 * refused stays here for the person to change.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { followAccount } from '@/foundation/account/account-action';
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

interface Edit {
  readonly text: string;
  /** On which it was written. */
  readonly basis: string;
  /** The person knows why it isn't saved, and has written nothing since. */
  readonly isTold: boolean;
}

export function Field({ label, value, isHeading = false, onSave }: FieldProps) {
  const [edit, setEdit] = useState<Edit | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const shown = useRef(value);
  useLayoutEffect(() => void (shown.current = value));
  const isUndecided = edit !== null && (edit.isTold || edit.basis !== value);
  const save = async () => {
    setProblem(null);
    setEdit(null);
    if (edit === null || edit.text === value) return;
    const { text, basis, isTold } = edit;
    if (!isTold && basis !== value) {
      setEdit({ text, basis, isTold: true });
      setProblem(`Another device wrote “${value}”. Leave the field again to keep yours.`);
      return;
    }
    try {
      await onSave(text, isTold ? undefined : basis);
    } catch (failure) {
      // What only waits for the network is in the row.
      if (shown.current === text) return;
      setEdit((now) => now ?? { text, basis, isTold: true });
      setProblem(personFacingMessage(failure));
    }
  };
  /** Nobody is there to choose between two texts. The store keeps both, and tells what fails. */
  const saveUnseen = () => {
    if (edit !== null && edit.text !== value) onSave(edit.text, edit.basis).catch(() => undefined);
  };
  const ends = useRef({ hide: save, go: saveUnseen });
  useLayoutEffect(() => {
    ends.current = { hide: async () => (isUndecided ? saveUnseen() : save()), go: saveUnseen };
  });
  const isWriting = edit !== null;
  useEffect(
    () => (isWriting ? registerDocumentsFlushHook(() => ends.current.hide(), 'at-once') : undefined),
    [isWriting],
  );
  useEffect(() => {
    const isOurs = followAccount();
    // The field goes without being left when somebody goes back in the browser, or another device removes the thing.
    return () => {
      if (isOurs()) ends.current.go();
    };
  }, []);
  return (
    <div className="field" data-heading={isHeading || undefined}>
      <label>
        <span className={isHeading ? 'qv-visually-hidden' : undefined}>{label}</span>
        <textarea
          rows={1}
          value={edit?.text ?? value}
          aria-invalid={problem !== null}
          onChange={({ target }) => {
            const basis = edit && !edit.isTold ? edit.basis : value;
            setEdit({ text: target.value, basis, isTold: false });
          }}
          onBlur={() => void save()}
        />
      </label>
      {problem !== null && <small role="alert">{problem}</small>}
    </div>
  );
}
