/** The board of a flow, with a line for the next card. */
import { useCrmStore } from '@/workspace/crm/crm-store';
import { EntryForm } from '../EntryForm';
import { Field } from '../Field';
import { Board } from '../pages/flows/Board';
import { columnsOf } from '../pages/flows/columns';
import { goTo } from './address';
import '../pages/flows/flows.css';

/**
 * Shows one flow as a board and adds cards to it. The component subscribes to the flows only to
 * find its own by id, while what is done on the page reads the store through this getter at that
 * moment, so a new card is placed by the leads as they are then. Opening a card changes the place,
 * and the middle of the desk follows.
 */
const crm = useCrmStore.getState;

export function Flow({ id }: { readonly id: string }) {
  const flow = useCrmStore(({ flows }) => flows.find((each) => each.id === id));
  if (!flow) return <p className="desk-hint">This flow isn’t in the list.</p>;
  const addCard = (name: string, requestId: string) => {
    // A new card goes below those of the first column. If that holds a and b, appendTo is [a, b],
    // and with no column at all it is empty.
    const [column = []] = columnsOf(flow, crm().leads);
    return crm().createLeadAndReturn({ name, flowId: id, requestId }, { appendTo: column.map((card) => card.id) });
  };
  return (
    <section className="desk-page" aria-label="Flow">
      <h2 className="qv-visually-hidden">{flow.name}</h2>
      <Field isHeading label="Name of the flow" value={flow.name} onSave={(name) => crm().updateFlow(id, { name })} />
      <EntryForm label="New card" store={addCard} />
      <Board key={id} flow={flow} openId={null} onOpen={(card) => goTo({ kind: 'card', id: card })} />
      <p className="desk-hint">Drag a card, or move the focused one with the arrow keys. Enter opens it.</p>
    </section>
  );
}
