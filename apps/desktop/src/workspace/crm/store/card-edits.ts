/**
 * Edits of a card become drafts on this device before anything is sent. A flow's own fields are edits by themselves: in one list,
 * what two devices write into two of them at once would be one change against the other.
 */
import { validatePropertyValue } from '@quenvarlis/api-client';
import { isRefusedCall } from '@/foundation/cloud/backend/backend-retry';
import { translateNow } from '@/workspace/translate';
import { withEntityDesiredState } from '../../entities/drafts/draft-state';
import { stageEntityDraft } from '../../entities/drafts/draft-staging';
import { syncEntityDraft } from '../../entities/drafts/draft-sync';
import type { EntityFields, EntitySnapshot } from '../../entities/drafts/draft-record';
import type { CrmWriteResult } from '../crm-answers';
import { crmBackend } from '../crm-backend';
import type { CustomFieldValue } from '../field-configs';
import type { CrmFlow, CrmLead } from '../flow-records';
import { normalizeCrmLead } from '../normalize-card';
import { cardFieldEdit } from '../card-properties';
import { ownFieldOf, withOwnField } from '../own-fields';
import { type CrmPorts, findCard } from './crm-state';
import type { CrmWrites } from './writes';

export type CardPatch = Partial<Omit<CrmLead, 'id'>>;

export interface CardUpdateOptions {
  /** The texts that the writer had before them, where they aren't what the board shows now: a form may have been open for long. */
  readonly basis?: CardPatch | undefined;
}

interface CardWrite extends CardUpdateOptions {
  readonly expectedUpdatedAt?: number;
  readonly operationId?: string;
}

interface CardEditPorts extends CrmPorts {
  /** A card as the person sees it. The others are as the cloud has them. */
  readonly shown: (id: string) => CrmLead | undefined;
  /** Asks the backend for what changed on it. */
  readonly loadChanges: () => Promise<unknown>;
}

export function cardEdits({ get, set, shown, loadChanges }: CardEditPorts, { write }: CrmWrites) {
  const cloudCard = (id: string): CrmLead | undefined => findCard(id, get().leads, get().archivedLeads);
  const replace = (id: string, change: (card: CrmLead) => CrmLead) => {
    const changed = (cards: readonly CrmLead[]) => cards.map((card) => (card.id === id ? change(card) : card));
    const { leads, archivedLeads } = get();
    set({ leads: changed(leads), archivedLeads: changed(archivedLeads) });
  };

  const send = (id: string, patch: EntityFields, { expectedUpdatedAt, operationId }: CardWrite = {}) =>
    write(() => crmBackend.updateLead(id, patch, expectedUpdatedAt, operationId));

  const save = withEntityDesiredState('lead', send, {
    patch: (id, [patch]) => storedForm(patch, shown(id)),
    basis: (id, [, options]) => ({ ...shown(id), ...options?.basis }),
    arguments: (patch, _, { revision }, operationId) => [
      patch,
      { operationId, ...(revision !== null && { expectedUpdatedAt: revision }) },
    ],
    current: (id) => snapshotOf(cloudCard(id)),
    async read(id) {
      const card = await crmBackend.getLead(id);
      // Nobody would find in the trash what is written there.
      if (!card || card.deletedAt) throw new Error(translateNow('crmText.cardGone'));
      return snapshotOf(card);
    },
    async acknowledge(id, operationId) {
      const card = await crmBackend.editReceipt(id, operationId);
      return card && snapshotOf(card);
    },
    take: (id, { fields }) => replace(id, (card) => ({ ...card, ...fields })),
    takeField: (id, { definition }, { value }) =>
      replace(id, (card) => ({ ...card, customFields: withOwnField(card.customFields, definition, value) })),
    isRefusal: isRefusedCall,
  });

  return {
    /**
     * Ends once the backend has the edit, with what it answered, or with the card's fields when nothing had to be sent. Of the
     * flow's own fields those that `customFields` names are written, and the others stay. A text in a field for a number or an amount
     * is read as people type it.
     */
    async updateLead(
      cardId: string,
      patch: CardPatch,
      options: CardUpdateOptions = {},
    ): Promise<CrmWriteResult | EntityFields> {
      const { customFields = [], ...fields } = patch;
      if (customFields.length === 0) return save(cardId, fields, options);
      const card = shown(cardId);
      if (!card) throw new Error(translateNow('crmText.cardGone'));
      const flow = get().flows.find(({ id }) => id === card.flowId);
      const known = { ...card, ...options.basis };
      const edits = customFields.map((written) => ownFieldEdit(written, cloudCard(cardId) ?? card, known, flow));
      const entity = { type: 'lead', id: cardId };
      const staged = Promise.all(edits.map(({ name, edit }) => stageEntityDraft(entity, name, edit)));
      const hasMore = Object.keys(storedForm(fields, card)).length > 0;
      // All of it shows at once, and goes out together.
      await (hasMore
        ? Promise.all([staged, save(cardId, fields, options)])
        : staged.then(() => syncEntityDraft(entity)));
      await loadChanges();
      return { ...shown(cardId) };
    },
  };
}

function snapshotOf(card: CrmLead | undefined): EntitySnapshot {
  return { fields: { ...card }, revision: card ? Date.parse(card.updatedAt) : null };
}

/**
 * The changed fields as the card will come back: any other form would look like somebody else's change. A blank name is
 * left out.
 */
function storedForm(patch: EntityFields, card: CrmLead | undefined): EntityFields {
  const stored: EntityFields = { ...normalizeCrmLead({ ...card, ...patch }, { allowBlankName: true }) };
  const names = Object.keys(patch).filter((name) => name !== 'name' || stored['name'] !== '');
  return Object.fromEntries(names.map((name) => [name, stored[name]]));
}

/** An edit of a flow's own field. `cloud` is the card as the cloud has it, `known` as the writer had it before them. */
function ownFieldEdit({ key, value: written }: CustomFieldValue, cloud: CrmLead, known: CrmLead, flow?: CrmFlow) {
  const definition = ownFieldOf(cloud, flow, key);
  const valueOn = ({ customFields }: CrmLead) =>
    validatePropertyValue(definition, customFields.find((field) => field.key === key)?.value).value;
  return cardFieldEdit(cloud.id, definition, written, { cloud: valueOn(cloud), known: valueOn(known) });
}
