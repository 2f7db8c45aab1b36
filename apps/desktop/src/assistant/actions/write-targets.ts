/** What a write of the assistant changes, as far as its input says: nobody may be writing there, nor another action. */
import type { ActionDefinition } from '@quenvarlis/action-registry';
import { isVaultId } from '@host-shared/vault-ids';
import { fieldsOf, listOf, nonEmptyTextOr, textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { type EntityTarget, entityKey, noteTarget } from '@/workspace/open-editors/open-editors';

type Action = Pick<ActionDefinition, 'id' | 'domain' | 'risk'>;

export function registryWriteTargets(action: Action, input: UnknownRecord): readonly EntityTarget[] {
  if (action.risk === 'read') return [];
  const targets = targetsOf(action, input).filter(({ id }) => id !== '');
  return [...new Map(targets.map((target) => [entityKey(target), target])).values()];
}

function targetsOf({ id: actionId, domain }: Action, input: UnknownRecord): readonly EntityTarget[] {
  const one = (kind: string, name: string): EntityTarget => ({ kind, id: nonEmptyTextOr(input[name], '') });
  const each = (kind: string, name: string): EntityTarget[] => textsOf(input[name]).map((id) => ({ kind, id }));

  if (actionId === 'notes.insert_image') return [noteTarget(one('note', 'id').id)];
  if (actionId === 'note_versions.restore') return [one('note', 'document_id')];
  switch (domain) {
    case 'notes':
      return [
        one('note', 'id'),
        ...(actionId === 'notes.combine' ? each('note', 'sourceIds') : []),
        ...(actionId === 'notes.extract' ? [one('note', 'targetId')] : []),
      ];
    case 'vault_documents':
      return [one('vault_document', 'id')];
    case 'tasks':
      return [one('task', 'id'), ...each('task', 'orderedIds')];
    case 'flow_cards': {
      const holdsTask = actionId === 'flow_cards.attach_task' || actionId === 'flow_cards.detach_task';
      const items = listOf(input['items']).map((item) => nonEmptyTextOr(fieldsOf(item)['id'], ''));
      const moved = nonEmptyTextOr(fieldsOf(input['move'])['leadId'], '');
      return [
        one('flow_card', 'id'),
        one('flow_card', 'cardId'),
        ...each('flow_card', 'ids'),
        ...[...items, moved].map((card) => ({ kind: 'flow_card', id: card })),
        ...each('flow_card', 'orderedIds'),
        ...(holdsTask ? [one('task', 'taskId')] : []),
      ];
    }
    case 'assistant_chats':
      return [one('assistant_chat', 'chatId'), ...each('assistant_chat', 'chatIds')];
    default:
      return [];
  }
}

/** The new title of a cloud note of which nothing else changes; it can't touch the words that somebody writes there. */
export function titleOnlyRename({ id: actionId }: Pick<Action, 'id'>, input: UnknownRecord): string | undefined {
  const { id, title, request_id: _, ...others } = input;
  const isAlone = Object.values(others).every((value) => value === undefined);
  const isRename = actionId === 'notes.update' && !isVaultId(id) && isAlone;
  return isRename ? trimmedText(title) || undefined : undefined;
}
