/**
 * A line in which something new is entered. What was typed stays there, selected, until it is stored, so that the next entry can be
 * typed at once. What couldn't be stored is said below, and can be sent again: it is the same request then.
 */
import { type ReactNode, useRef, useState } from 'react';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { Button } from '@/ui/Button';
import './field.css';

interface EntryFormProps {
  readonly label: string;
  readonly store: (text: string, requestId: string) => Promise<unknown>;
  readonly children?: ReactNode;
}

export function EntryForm({ label, store, children }: EntryFormProps) {
  const input = useRef<HTMLInputElement>(null);
  /** The requests of texts that aren't stored yet. */
  const requests = useRef(new Map<string, string>());
  const [text, setText] = useState('');
  const [problems, setProblems] = useState<ReadonlyMap<string, string>>(new Map());
  const tell = (entry: string, problem: string | null) =>
    setProblems((all) => {
      const others = [...all].filter(([of]) => of !== entry);
      return new Map(problem === null ? others : [...others, [entry, problem]]);
    });

  const send = async (entry: string) => {
    if (entry.trim() === '') return;
    const requestId = requests.current.get(entry) ?? crypto.randomUUID();
    requests.current.set(entry, requestId);
    tell(entry, null);
    try {
      await store(entry, requestId);
      requests.current.delete(entry);
      setText((now) => (now === entry ? '' : now));
    } catch (failure) {
      tell(entry, personFacingMessage(failure));
    }
  };
  return (
    <form
      className="entry-form"
      onSubmit={(event) => {
        event.preventDefault();
        input.current?.select();
        void send(text);
      }}
    >
      <div className="buttons">
        <input
          ref={input}
          aria-label={label}
          placeholder={label}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        {children}
      </div>
      {[...problems].map(([entry, problem]) => (
        <p key={entry} role="alert">
          “{entry}” isn’t stored yet. {problem}{' '}
          <Button variant="outline" size="xs" onClick={() => void send(entry)}>
            Store it
          </Button>
        </p>
      ))}
    </form>
  );
}
