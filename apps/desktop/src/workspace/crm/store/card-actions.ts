/** Makes, moves, archives and restores cards. Only archiving shows before the backend has answered. */
import { followAccount } from '@/foundation/account/account-action';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { translateNow } from '@/workspace/translate';
import { entityLinksBackend } from '../../entities/entity-links-backend';
import { type CrmWriteResult, snapshotResult } from '../crm-answers';
import { crmBackend, type LeadImport } from '../crm-backend';
import type { CrmLead } from '../flow-records';
import { sortByArchivedNewestFirst } from '../normalize-card';
import { crmErrorText } from './crm-error-text';
import { type CrmFields, type CrmPorts, crmRestores, findCard } from './crm-state';
import { byLatestChange } from './merge-rows';
import type { CrmWrites } from './writes';

type OptionalFields =
  | 'stage'
  | 'company'
  | 'phone'
  | 'country'
  | 'email'
  | 'address'
  | 'note'
  | 'expectedRevenue'
  | 'currency'
  | 'revenueKind'
  | 'billingCadence'
  | 'probability'
  | 'generatedAt'
  | 'expectedCloseDate'
  | 'tags'
  | 'source'
  | 'lostReason'
  | 'customFields';

export type NewCard = Pick<CrmLead, 'name' | 'flowId'> &
  Partial<Pick<CrmLead, OptionalFields>> & {
    /** Sent again, it makes no second card. The card keeps it. */
    readonly requestId?: string;
    /** The note that the card comes from. */
    readonly sourceNoteId?: string;
  };

interface ListOptions {
  /** By default a failure only stands in `error`. */
  readonly rethrow?: boolean;
}

export function cardActions({ get, set }: CrmPorts, { write, shown }: CrmWrites) {
  const listInto = async (
    name: 'archivedLeads' | 'trashedLeads',
    list: () => Promise<readonly CrmLead[]>,
    sort: (rows: readonly CrmLead[]) => readonly CrmLead[],
    { rethrow = false }: ListOptions = {},
  ): Promise<void> => {
    const isOurs = followAccount();
    const ticket = crmRestores.ticket();
    set({ error: null });
    try {
      const rows = crmRestores.fresh(await list(), ticket);
      if (isOurs()) set({ [name]: sort(rows), error: null });
    } catch (failure) {
      if (rethrow) throw failure;
      if (isOurs()) set({ error: crmErrorText(failure) });
    }
  };

  /** For a card that leaves the archive and the trash, back into its flow or for good. */
  const takeOut = async (cardId: string, send: () => Promise<CrmWriteResult>): Promise<void> => {
    await write(send, ({ archivedLeads, trashedLeads }) => {
      crmRestores.restored([cardId]);
      return { archivedLeads: without(archivedLeads, cardId), trashedLeads: without(trashedLeads, cardId) };
    });
  };

  /** The note that a card comes from shows it as a link. */
  const tellSource = ({ sourceNoteId }: NewCard): void => {
    if (sourceNoteId) entityLinksBackend.notifyChanged([{ entityType: 'note', entityId: sourceNoteId }]);
  };

  /** Looks for the new card in the answer, and then among all cards. */
  const createAndFind = async (input: NewCard) => {
    const known = new Set(get().leads.map(({ id }) => id));
    const { requestId } = input;
    const isMade = (card: CrmLead) => (requestId ? card.requestId === requestId : !known.has(card.id));
    let result = await crmBackend.createLead(input);
    let card = cardsOf(result).find(isMade);
    if (!card && requestId) {
      result = snapshotResult(await crmBackend.list());
      card = cardsOf(result).find(isMade);
    }
    if (!card) throw new Error(translateNow('crmText.createdCardMissing'));
    return { result, card };
  };

  return {
    async createLead(input: NewCard): Promise<void> {
      await write(() => crmBackend.createLead(input));
      tellSource(input);
    },
    /** With `appendTo`, the ids of a column, the card becomes the last one there. */
    async createLeadAndReturn(
      input: NewCard,
      { appendTo }: { readonly appendTo?: readonly string[] } = {},
    ): Promise<CrmLead> {
      const isOurs = followAccount();
      const orderWith = ({ id }: CrmLead) => appendTo && [...appendTo.filter((other) => other !== id), id];
      const { card } = await write(
        () => createAndFind(input),
        ({ leads }, made) => {
          const order = orderWith(made.card);
          return order ? { leads: inOrder(leads, order), saving: true } : {};
        },
      );
      tellSource(input);
      const order = orderWith(card);
      if (order && isOurs()) {
        // The card is there, whatever becomes of its place.
        await write(() => crmBackend.reorderLeads(order)).catch((failure: unknown) =>
          reportError('crm.quickAdd.order', failure),
        );
      }
      return card;
    },
    async importLeads(input: LeadImport) {
      const { summary } = await write(async () => {
        const answer = await crmBackend.importLeads(input);
        countUsageEvent('import', 'leads');
        return answer;
      });
      return summary;
    },

    // Archive and trash
    async archiveLead(cardId: string): Promise<void> {
      const isOurs = followAccount();
      const { leads, archivedLeads, archivingLeadIds } = get();
      const card = findCard(cardId, leads, archivedLeads);
      const archived = card && {
        ...card,
        archivedAt: card.archivedAt ?? new Date().toISOString(),
        deletedAt: null,
      };
      const intoArchive = (rows: readonly CrmLead[]) =>
        archived ? sortByArchivedNewestFirst([archived, ...without(rows, cardId)]) : without(rows, cardId);
      const ended = () => ({ archivingLeadIds: get().archivingLeadIds.filter((id) => id !== cardId), saving: false });
      set({
        saving: true,
        error: null,
        archivingLeadIds: [...new Set([...archivingLeadIds, cardId])],
        leads: without(leads, cardId),
        archivedLeads: archived ? intoArchive(archivedLeads) : archivedLeads,
      });
      try {
        const result = await crmBackend.archiveLead(cardId);
        if (isOurs()) set({ ...shown(result), archivedLeads: intoArchive(get().archivedLeads), ...ended() });
      } catch (failure) {
        const message = crmErrorText(failure);
        if (isOurs()) {
          const back = card && !card.archivedAt;
          set({
            ...(back && {
              leads: putBack(get().leads, card, leads),
              archivedLeads: without(get().archivedLeads, cardId),
            }),
            ...ended(),
            error: message,
          });
          reportError('crm.archiveLead', failure, { message });
        }
        throw new PersonFacingError(message, undefined, { cause: failure });
      }
    },
    async deleteLead(cardId: string, retentionDays = useSettingsStore.getState().archiveRetentionDays): Promise<void> {
      const before = get();
      await write(
        () => crmBackend.deleteLead(cardId, retentionDays),
        (after) => intoTrash([cardId], before, after),
      );
    },
    async deleteLeads(
      cardIds: readonly string[],
      retentionDays = useSettingsStore.getState().archiveRetentionDays,
    ): Promise<{ readonly deleted: readonly string[]; readonly failed: readonly string[] }> {
      if (cardIds.length === 0) return { deleted: [], failed: [] };
      const before = get();
      const { deleted, failed } = await write(
        () => crmBackend.deleteLeads(cardIds, retentionDays),
        (after, { deleted: gone, failed: left }) => ({
          ...intoTrash(gone, before, after),
          error: left.length > 0 ? translateNow('crm.bulkDeletePartial', { count: left.length }) : null,
        }),
      );
      return { deleted, failed };
    },
    fetchArchivedLeads: (options?: ListOptions): Promise<void> =>
      listInto('archivedLeads', crmBackend.listArchived, sortByArchivedNewestFirst, options),
    fetchTrashedLeads: (options?: ListOptions): Promise<void> =>
      listInto('trashedLeads', crmBackend.listDeleted, (rows) => rows.toSorted(byLatestChange), options),
    restoreLead: (cardId: string): Promise<void> => takeOut(cardId, () => crmBackend.restoreLead(cardId)),
    /** For good. */
    purgeLead: (cardId: string): Promise<void> => takeOut(cardId, () => crmBackend.purgeLead(cardId)),
  };
}

function cardsOf(result: CrmWriteResult): readonly CrmLead[] {
  return result.kind === 'snapshot' ? result.snapshot.leads : result.changed.leads;
}

function without(cards: readonly CrmLead[], cardId: string): readonly CrmLead[] {
  return cards.filter(({ id }) => id !== cardId);
}

/** The lists of what left the board, once these cards are deleted. */
function intoTrash(
  ids: readonly string[],
  before: CrmFields,
  { archivedLeads, trashedLeads }: CrmFields,
): Pick<CrmFields, 'archivedLeads' | 'trashedLeads'> {
  const now = new Date().toISOString();
  const trashed = [...before.leads, ...before.archivedLeads, ...before.trashedLeads]
    .filter(({ id }) => ids.includes(id))
    .map((card) => ({ ...card, deletedAt: card.deletedAt ?? now, archivedAt: null }));
  const isOther = ({ id }: CrmLead) => !ids.includes(id);
  return {
    archivedLeads: archivedLeads.filter(isOther),
    trashedLeads: [...trashed, ...trashedLeads.filter(isOther)].toSorted(byLatestChange),
  };
}

/** The card in front of those that stood behind it before. */
function putBack(cards: readonly CrmLead[], card: CrmLead, before: readonly CrmLead[]): readonly CrmLead[] {
  if (findCard(card.id, cards)) return cards;
  const behind = new Set(before.slice(before.indexOf(card) + 1).map(({ id }) => id));
  const place = cards.findIndex(({ id }) => behind.has(id));
  return cards.toSpliced(place < 0 ? cards.length : place, 0, card);
}

function inOrder(cards: readonly CrmLead[], order: readonly string[]): readonly CrmLead[] {
  const places = new Map(order.map((id, index) => [id, index + 1]));
  return cards.map((card) => ({ ...card, orderIndex: places.get(card.id) ?? card.orderIndex }));
}
