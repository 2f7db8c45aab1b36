/**
 * Edits of a card become drafts on this device before anything is sent. A flow's own fields are edits by themselves: in one list,
 * what two devices write into two of them at once would be one change against the other.
 */
import { fieldFromLegacyProperty, validatePropertyValue } from '@quenvarlis/api-client';
import { PersonFacingError } from '@/foundation/failures/person-facing';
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
import { type CrmPorts, findCard } from './crm-state';
import type { CrmWrites } from './writes';

export type CardPatch = Partial<Omit<CrmLead, 'id'>>;

/** `loadChanges` asks the backend for what changed on it. */
export function cardEdits({ get }: CrmPorts, { write }: CrmWrites, loadChanges: () => Promise<unknown>) {
  const shownCard = (id: string): CrmLead | undefined => findCard(id, get().leads, get().archivedLeads);

  const send = (id: string, patch: EntityFields, expectedUpdatedAt?: number, operationId?: string) =>
    write(() => crmBackend.updateLead(id, patch, expectedUpdatedAt, operationId));

  const save = withEntityDesiredState('lead', send, {
    patch: (id, [patch]) => storedForm(patch, shownCard(id)),
    arguments: (patch, _, { revision }, operationId) => [patch, revision ?? undefined, operationId],
    current: (id) => snapshotOf(shownCard(id)),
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
  });

  return {
    /**
     * Ends once the backend has the edit, with what it answered, or with the card's fields when nothing had to be sent. Of the
     * flow's own fields those that `customFields` names are written, and the others stay.
     */
    async updateLead(cardId: string, patch: CardPatch): Promise<CrmWriteResult | EntityFields> {
      const { customFields = [], ...fields } = patch;
      if (customFields.length === 0) return save(cardId, fields);
      const card = shownCard(cardId);
      if (!card) throw new Error(translateNow('crmText.cardGone'));
      const flow = get().flows.find(({ id }) => id === card.flowId);
      const edits = customFields.map((written) => ownFieldEdit(card, flow, written));
      const entity = { type: 'lead', id: cardId };
      await Promise.all(edits.map(({ name, edit }) => stageEntityDraft(entity, name, edit)));
      if (Object.keys(fields).length > 0) await save(cardId, fields);
      else await syncEntityDraft(entity);
      await loadChanges();
      return { ...shownCard(cardId) };
    },
  };
}

function snapshotOf(card: CrmLead | undefined): EntitySnapshot {
  return { fields: { ...card }, revision: card ? Date.parse(card.updatedAt) : null };
}

/** As the card will come back: any other form would look like a change by somebody else. */
function storedForm(patch: EntityFields, card: CrmLead | undefined): EntityFields {
  const stored: EntityFields = { ...normalizeCrmLead({ ...card, ...patch }, { allowBlankName: true }) };
  return Object.fromEntries(Object.keys(patch).map((name) => [name, stored[name]]));
}

// A flow's own fields

/** Throws what is wrong with the value. */
function ownFieldEdit(card: CrmLead, flow: CrmFlow | undefined, { key, value: written }: CustomFieldValue) {
  const isMeant = (field: { readonly key: string }) => field.key === key;
  const definition = fieldFromLegacyProperty('flow', card.flowId, flow?.fields.find(isMeant) ?? { key });
  const { value, issue } = validatePropertyValue(definition, written);
  if (issue !== null) throw new PersonFacingError(issue);
  const before = validatePropertyValue(definition, card.customFields.find(isMeant)?.value).value;
  const { id: _id, revision: _revision, deletedAt: _deletedAt, ...made } = definition;
  return {
    name: `property:${definition.key}`,
    edit: {
      patch: { value, removed: false },
      // With a revision, whichever it is, what the card shows counts as the start of the edit.
      snapshot: { fields: { value: before, removed: false }, revision: 0 },
      meta: [{ entity: { type: 'lead', id: card.id }, definition: made, removed: false }],
    },
  };
}
