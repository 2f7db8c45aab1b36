/** All that a card says. */
import { useEffect } from 'react';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { formatLocaleNumber, parseLocaleNumber } from '@/foundation/i18n/number-date-labels';
import { useT } from '@/foundation/i18n/use-t';
import { currentUiLocale } from '@/foundation/i18n/translate';
import { Button } from '@/ui/Button';
import { useCrmStore } from '@/workspace/crm/crm-store';
import type { CrmLead } from '@/workspace/crm/flow-records';
import type { CardPatch } from '@/workspace/crm/store/card-edits';
import { EntryForm } from '../../EntryForm';
import { eventWords } from '../../event-words';
import { Field } from '../../Field';
import { trashWithUndo } from '../../undoable';
import { CardFields } from './CardFields';

const crm = useCrmStore.getState;

const TEXTS = {
  company: 'Company',
  phone: 'Phone',
  email: 'Email',
  note: 'Note',
} as const satisfies Partial<Record<keyof CrmLead, string>>;

export function CardForm({ cardId, onClose }: { readonly cardId: string; readonly onClose: () => void }) {
  const card = useCrmStore(({ leads }) => leads.find(({ id }) => id === cardId));
  const flow = useCrmStore(({ flows }) => flows.find(({ id }) => id === card?.flowId));
  const t = useT();
  if (!card) return <p role="status">The card isn’t on the board any more.</p>;
  const save = (patch: CardPatch, basis?: CardPatch) => crm().updateLead(cardId, patch, { basis });
  const saveAmount = async (text: string) => {
    const expectedRevenue = text.trim() === '' ? 0 : parseLocaleNumber(text);
    if (expectedRevenue === null) throw new PersonFacingError(t('fieldIssue.number'));
    await save({ expectedRevenue });
  };
  const remove = (trash: () => Promise<unknown>) => {
    void trashWithUndo({ id: cardId, title: card.name, trash, restore: () => crm().restoreLead(cardId) });
    onClose();
  };
  return (
    <section className="card-form" aria-label="Card">
      <Field
        isHeading
        label="Name"
        value={card.name}
        onSave={(name, basis) => save({ name }, basis === undefined ? undefined : { name: basis })}
      />
      <div className="fields">
        {(Object.keys(TEXTS) as (keyof typeof TEXTS)[]).map((name) => (
          <Field
            key={name}
            label={TEXTS[name]}
            value={card[name]}
            onSave={(text, basis) => save({ [name]: text }, basis === undefined ? undefined : { [name]: basis })}
          />
        ))}
        <Field
          label="Value"
          value={card.expectedRevenue === 0 ? '' : formatLocaleNumber(card.expectedRevenue, currentUiLocale())}
          onSave={saveAmount}
        />
        <Field
          label="Tags"
          value={card.tags.join(', ')}
          onSave={(text) => save({ tags: text.split(',').map((tag) => tag.trim()) })}
        />
        {flow && <CardFields cardId={cardId} flow={flow} />}
      </div>
      <div className="buttons">
        <Button size="sm" variant="outline" onClick={() => remove(() => crm().archiveLead(cardId))}>
          Archive
        </Button>
        <Button size="sm" variant="outline" onClick={() => remove(() => crm().deleteLead(cardId))}>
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

function History({ cardId }: { readonly cardId: string }) {
  const events = useCrmStore((state) => state.events);
  useEffect(() => void crm().syncChangedCards([cardId]), [cardId]);
  return (
    <>
      <EntryForm label="New note" store={(text) => crm().addNote(cardId, text)}>
        <Button size="sm" variant="outline" type="submit">
          Add note
        </Button>
      </EntryForm>
      <ol aria-label="History">
        {events
          .filter(({ leadId }) => leadId === cardId)
          .map(({ id, type, note: text, occurredAt }) => (
            <li key={id}>
              <time dateTime={occurredAt}>{new Date(occurredAt).toLocaleTimeString()}</time> {text || eventWords(type)}
            </li>
          ))}
      </ol>
    </>
  );
}
