/** All that a card says. A field is saved when it is left; what was typed stays there until the backend has it. */
import { useEffect, useState } from 'react';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { Button } from '@/ui/Button';
import { useCrmStore } from '@/workspace/crm/crm-store';
import type { CrmLead } from '@/workspace/crm/flow-records';
import type { CardPatch } from '@/workspace/crm/store/card-edits';

const crm = useCrmStore.getState;
const quietly = (step: Promise<unknown>) => void step.catch(() => undefined);

const TEXTS = {
  name: 'Name',
  company: 'Company',
  phone: 'Phone',
  email: 'Email',
  note: 'Note',
} as const satisfies Partial<Record<keyof CrmLead, string>>;

export function CardForm({ cardId, onClose }: { readonly cardId: string; readonly onClose: () => void }) {
  const card = useCrmStore(({ leads }) => leads.find(({ id }) => id === cardId));
  const flow = useCrmStore(({ flows }) => flows.find(({ id }) => id === card?.flowId));
  if (!card) return <p role="status">The card isn’t on the board any more.</p>;
  const save = (patch: CardPatch) => crm().updateLead(cardId, patch);
  const leave = (step: Promise<unknown>) => {
    quietly(step);
    onClose();
  };
  return (
    <section className="card-form" aria-label="Card">
      <div className="fields">
        {(Object.keys(TEXTS) as (keyof typeof TEXTS)[]).map((name) => (
          <Field key={name} label={TEXTS[name]} value={card[name]} onSave={(text) => save({ [name]: text })} />
        ))}
        <Field
          label="Tags"
          value={card.tags.join(', ')}
          onSave={(text) => save({ tags: text.split(',').map((tag) => tag.trim()) })}
        />
        {flow?.fields
          .filter(({ custom, enabled }) => custom && enabled)
          .map(({ key, label = key }) => (
            <Field
              key={key}
              label={label}
              value={String(card.customFields.find((field) => field.key === key)?.value ?? '')}
              onSave={(value) => save({ customFields: [{ key, value }] })}
            />
          ))}
      </div>
      <div className="buttons">
        <Button size="sm" variant="outline" onClick={() => leave(crm().archiveLead(cardId))}>
          Archive
        </Button>
        <Button size="sm" variant="outline" onClick={() => leave(crm().deleteLead(cardId))}>
          Delete
        </Button>
        <Button size="sm" variant="ghost" onClick={onClose}>
          Close
        </Button>
      </div>
      <History cardId={cardId} />
    </section>
  );
}

interface FieldProps {
  readonly label: string;
  readonly value: string;
  readonly onSave: (text: string) => Promise<unknown>;
}

function Field({ label, value, onSave }: FieldProps) {
  /** What the person writes, and over which value; null once they were told of another one. */
  const [edit, setEdit] = useState<{ readonly text: string; readonly over: string | null } | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const save = async () => {
    setProblem(null);
    if (edit === null || edit.text === value) return setEdit(null);
    if (edit.over !== null && edit.over !== value) {
      setEdit({ ...edit, over: null });
      return setProblem(`Another device wrote “${value}”. Leave the field again to keep yours.`);
    }
    try {
      await onSave(edit.text);
      setEdit((now) => (now === edit ? null : now));
    } catch (failure) {
      setEdit((now) => now && { ...now, over: null });
      setProblem(personFacingMessage(failure));
    }
    return undefined;
  };
  return (
    <div>
      <label>
        {label}
        <textarea
          rows={1}
          value={edit?.text ?? value}
          aria-invalid={problem !== null}
          onChange={({ target }) => setEdit({ text: target.value, over: edit ? edit.over : value })}
          onBlur={() => void save()}
        />
      </label>
      {problem !== null && <small role="alert">{problem}</small>}
    </div>
  );
}

function History({ cardId }: { readonly cardId: string }) {
  const events = useCrmStore((state) => state.events);
  const [note, setNote] = useState('');
  useEffect(() => void crm().syncChangedCards([cardId]), [cardId]);
  const add = () => {
    if (note.trim()) quietly(crm().addNote(cardId, note));
    setNote('');
  };
  return (
    <>
      <form
        className="add-note"
        onSubmit={(event) => {
          event.preventDefault();
          add();
        }}
      >
        <input aria-label="New note" value={note} onChange={({ target }) => setNote(target.value)} />
        <Button size="sm" variant="outline" type="submit">
          Add note
        </Button>
      </form>
      <ol aria-label="History">
        {events
          .filter(({ leadId }) => leadId === cardId)
          .map(({ id, type, note: text, occurredAt }) => (
            <li key={id}>
              <time dateTime={occurredAt}>{new Date(occurredAt).toLocaleTimeString()}</time> {text || type}
            </li>
          ))}
      </ol>
    </>
  );
}
