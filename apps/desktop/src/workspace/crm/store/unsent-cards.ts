/** Cards as people want them: the cloud's, with edits, values of the flow's own fields and moves that it doesn't have yet. */
import { fieldsOf, isRecord } from '@/domain/unknown-value';
import { onUnsentEdits, type UnsentEdit, unsentEdits, withUnsent } from '../../entities/drafts/unsent-edits';
import { unsentRows } from '../../entities/drafts/unsent-rows';
import type { CrmLead } from '../flow-records';
import { withOwnField } from '../own-fields';
import { type CardPlace, placesOf, PLACES } from './card-places';
import type { CrmFields, SubscribedCrmPorts } from './crm-state';

interface CardEdit {
  readonly edits: readonly UnsentEdit[];
  readonly place: Partial<CardPlace> | undefined;
}

/**
 * The store as the cloud has it. What is set here is shown with all that people want beside, and what is read is without that:
 * whoever compares or merges with the cloud's rows goes this way.
 */
export function cloudCrm({ get, set, subscribe }: SubscribedCrmPorts): SubscribedCrmPorts {
  const rows = unsentRows(cardEdits(), withEdit);
  /** The same object while the store is the same: who waits for the cloud tells by it that nothing changed meanwhile. */
  const under = new WeakMap<CrmFields, CrmFields>();
  const cloud: SubscribedCrmPorts = {
    get() {
      const state = get();
      const known = under.get(state);
      if (known) return known;
      const { leads, archivedLeads } = state;
      const fields = { ...state, leads: rows.under(leads), archivedLeads: rows.under(archivedLeads) };
      under.set(state, fields);
      return fields;
    },
    set: ({ leads, archivedLeads, ...change }) =>
      set({
        ...change,
        ...(leads && { leads: rows.over(leads) }),
        ...(archivedLeads && { archivedLeads: rows.over(archivedLeads) }),
      }),
    subscribe,
  };
  const showAnew = () => {
    const { leads, archivedLeads } = cloud.get();
    cloud.set({ leads, archivedLeads });
  };
  onUnsentEdits('lead', showAnew);
  onUnsentEdits(PLACES.type, showAnew);
  return cloud;
}

/** Gives what is wanted of each card. The map and its entries stay the same while nothing changes. */
function cardEdits(): () => ReadonlyMap<string, CardEdit> {
  let [ofCards, ofPlaces] = [unsentEdits('lead'), unsentEdits(PLACES.type)];
  let all: ReadonlyMap<string, CardEdit> = new Map();
  return () => {
    const [edits, moves] = [unsentEdits('lead'), unsentEdits(PLACES.type)];
    if (edits === ofCards && moves === ofPlaces) return all;
    const places = placesOf(moves.get(PLACES.id) ?? []);
    const before = all;
    [ofCards, ofPlaces] = [edits, moves];
    all = new Map(
      [...new Set([...edits.keys(), ...places.keys()])].map((id) => {
        const edit = { edits: edits.get(id) ?? [], place: places.get(id) };
        const known = before.get(id);
        const isSame = known?.edits === edit.edits && JSON.stringify(known.place) === JSON.stringify(edit.place);
        return [id, isSame ? known : edit];
      }),
    );
    return all;
  };
}

function withEdit(card: CrmLead, { edits, place }: CardEdit): CrmLead {
  const customFields = edits
    .filter(({ name }) => name.startsWith('property:'))
    .reduce((fields, { desired, meta: [operation] }) => {
      const { definition } = fieldsOf(operation);
      return isRecord(definition) && 'value' in desired ? withOwnField(fields, definition, desired['value']) : fields;
    }, card.customFields);
  return { ...card, ...withUnsent({}, edits), customFields, ...place };
}
