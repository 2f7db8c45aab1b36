/** Actions on flows and their cards. */
import { textOrNull, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { translateNow } from '@/workspace/translate';
import { type DirectActions, idOf, onOne, undoneBy } from './direct-action';

const flows = useCrmStore.getState;

const archiveCard = (id: string) => flows().archiveLead(id);
const restoreCard = (id: string) => flows().restoreLead(id);
const archiveFlow = (id: string) => flows().archiveFlow(id);
const restoreFlow = (id: string) => flows().restoreFlow(id);

function noticeOf(
  kind: string,
  key: TextKey,
  rows: readonly { readonly id: string; readonly name: string }[],
  input: UnknownRecord,
) {
  const row = rows.find(({ id }) => id === idOf(input));
  return row ? { id: `${kind}:${row.id}`, label: translateNow(key), title: row.name } : null;
}

export const flowActions: DirectActions = {
  'flow_cards.archive': {
    ...undoneBy(archiveCard, restoreCard),
    notice: (input) => noticeOf('flow-card', 'crm.undo.cardDeleted', flows().leads, input),
  },
  'flow_cards.restore': undoneBy(restoreCard, archiveCard),
  'flow_cards.delete_permanently': onOne((id) => flows().purgeLead(id)),
  'flows.create': {
    async run(input) {
      const made = await flows().createFlow({ ...input, name: textOrNull(input['name']) ?? '' });
      // Another change was on its way.
      if (made === null) throw new PersonFacingError(translateNow('crm.flowNotCreated'));
    },
  },
  'flows.update': { run: (input) => flows().updateFlow(idOf(input), input) },
  'flows.archive': {
    ...undoneBy(archiveFlow, restoreFlow),
    notice: (input) => noticeOf('flow', 'crm.undo.flowDeleted', flows().flows, input),
  },
  'flows.restore': undoneBy(restoreFlow, archiveFlow),
  'flows.delete_permanently': onOne((id) => flows().deleteFlow(id)),
  'flows.reorder': { run: (input) => flows().reorderFlows(textsOf(input['orderedIds'])) },
};
