/**
 * Where cards stand: in which stage, and in which order there. All moves are one line of edits on this device, which goes out move by
 * move, so that the cloud ends with the last one however quickly they follow each other. Of the moves of one card that wait, only
 * the last is sent.
 */
import { fieldsOf, textsOf } from '@/domain/unknown-value';
import { isRefusedCall } from '@/foundation/cloud/backend/backend-retry';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import type { EntityFields, EntitySnapshot } from '../../entities/drafts/draft-record';
import { withEntityDesiredState } from '../../entities/drafts/draft-state';
import type { UnsentEdit } from '../../entities/drafts/unsent-edits';
import { crmBackend } from '../crm-backend';
import type { CrmLead } from '../flow-records';
import { crmErrorText } from './crm-error-text';
import { type CrmPorts, findCard } from './crm-state';
import type { CrmWrites } from './writes';

/** The draft that holds them all. */
export const PLACES = { type: 'card-places', id: 'all' };

export type CardPlace = Pick<CrmLead, 'flowId' | 'stage' | 'orderIndex'>;

export interface CardMove {
  readonly leadId: string;
  readonly flowId: string;
  readonly stage: string;
}

/** The order of the cards in one stage. It names the stage, because drafts would merge a record of lists alone. */
interface ColumnOrder {
  readonly ids: readonly string[];
  readonly column: string;
}

/** The new places of cards in edits that aren't sent yet, by the cards' ids. */
export function placesOf(edits: readonly Pick<UnsentEdit, 'desired'>[]): ReadonlyMap<string, Partial<CardPlace>> {
  const places = new Map<string, Partial<CardPlace>>();
  const put = (id: string, place: Partial<CardPlace>) => places.set(id, { ...places.get(id), ...place });
  for (const { leadId, flowId, stage, ids } of edits.flatMap(({ desired }) => Object.values(desired).map(fieldsOf))) {
    if (typeof leadId === 'string') put(leadId, { flowId, stage } as CardPlace);
    textsOf(ids).forEach((id, index) => put(id, { orderIndex: index + 1 }));
  }
  return places;
}

/** `shown` gives a card as the person sees it. */
export function cardPlaces({ get, set }: CrmPorts, shown: (id: string) => CrmLead | undefined, { write }: CrmWrites) {
  /** Why the cloud wouldn't have a move, by the fields of the draft, for whoever asked for it. */
  const refusals = new Map<string, unknown>();

  const sendOne = async (field: string, ids: readonly string[], move: CardMove | undefined): Promise<void> => {
    const { leads, crmSyncReady } = get();
    // One that left the board elsewhere would keep the others from their places.
    const order = crmSyncReady ? ids.filter((id) => findCard(id, leads)) : ids;
    if (order.length === 0 && !move) return;
    refusals.delete(field);
    try {
      await write(() => crmBackend.reorderLeads(order, move));
      if (move) countUsageEvent('flow_card_moved');
    } catch (failure) {
      if (!isRefusedCall(failure)) throw failure;
      refusals.set(field, failure);
      const name = (move && shown(move.leadId)?.name) ?? '';
      const reason = crmErrorText(failure);
      reportError('crm.reorderLeads', failure, {
        message: name ? translateNow('crm.moveRefused', { name, reason }) : reason,
      });
    }
  };

  const send = async (_id: string, wanted: EntityFields): Promise<EntitySnapshot> => {
    const moves = Object.entries(wanted) as [string, CardMove | ColumnOrder][];
    const orders = new Map(moves.flatMap(([field, move]) => ('ids' in move ? [[field, move.ids]] : [])));
    for (const [field, move] of moves) {
      if ('ids' in move) continue;
      const column = columnField(move);
      const ids = orders.get(column)?.includes(move.leadId) ? orders.get(column) : undefined;
      if (ids) orders.delete(column);
      await sendOne(field, ids ?? [], move);
    }
    for (const [field, ids] of orders) await sendOne(field, ids, undefined);
    // Of those that were refused, the cloud has others.
    const unknownFields = Object.keys(wanted).filter((field) => refusals.has(field));
    return { fields: wanted, revision: null, unknownFields };
  };

  const save = withEntityDesiredState(PLACES.type, send, {
    current: () => ({ fields: {}, revision: null }),
    read: async () => ({ fields: {}, revision: null }),
    confirmed: (_, sent) => sent,
    take(_, { fields, unknownFields = [] }) {
      const taken = Object.entries(fields).filter(([field]) => !unknownFields.includes(field));
      const places = placesOf([{ desired: Object.fromEntries(taken) }]);
      if (places.size > 0) set({ leads: get().leads.map((card) => ({ ...card, ...places.get(card.id) })) });
    },
    isLatestRight: true,
  });

  return {
    /** The order of a column, a move into another stage, or both. */
    async reorderLeads(orderedIds: readonly string[], move?: CardMove): Promise<void> {
      const [first = ''] = orderedIds;
      const column = columnField(move ?? shown(first) ?? { flowId: '', stage: '' });
      const wanted: EntityFields = {
        ...(move && { [`card:${move.leadId}`]: move }),
        ...(orderedIds.length > 0 && { [column]: { ids: orderedIds, column } satisfies ColumnOrder }),
      };
      if (Object.keys(wanted).length === 0) return;
      for (const field of Object.keys(wanted)) refusals.delete(field);
      await save(PLACES.id, wanted);
      const refused = Object.keys(wanted).find((field) => refusals.has(field));
      if (refused !== undefined) throw refusals.get(refused);
    },
  };
}

const columnField = ({ flowId, stage }: Pick<CardPlace, 'flowId' | 'stage'>) => `column:${flowId}:${stage}`;
