/** What people call the things that an action names by their ids, for the card on which they agree to it. */
import type { ActionDefinition } from '@quenvarlis/action-registry';
import { fieldsOf, listOf, textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import type { ActionNames } from '@/workspace/entity-actions/action-preview';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { appearanceChangeLines } from './appearance-changes';
import { askName, isNamedKind, type NamedKind } from './entity-names';
import { changedFieldNames, type FieldNames } from './field-names';

export interface ProposalNames extends ActionNames, FieldNames {
  readonly project?: string | null;
  /** Where the cards of each stage go. */
  readonly moves?: readonly StageMove[];
}

interface StageMove {
  readonly from: string;
  readonly to: string;
}

/** The input was checked. What has no name that is known is missing. */
export async function proposalNames(
  { id: actionId, domain }: Pick<ActionDefinition, 'id' | 'domain'>,
  input: UnknownRecord,
): Promise<ProposalNames> {
  switch (actionId) {
    case 'preferences.set_appearance':
      return { changes: appearanceChangeLines(input) };
    case 'preferences.set_favorite':
      return entityName(favoriteKind(input['kind']), input['id']);
    case 'tags.merge':
      return tagNames(input);
    case 'flow_cards.set_fields':
      return changedFieldNames(actionId, input);
  }
  switch (domain) {
    case 'tasks':
      return taskNames(input);
    case 'flows':
      return flowNames(input);
    case 'flow_fields':
      return changedFieldNames(actionId, input);
    case 'notes':
    case 'note_transcriptions':
      return noteNames(actionId, input);
    default: {
      const [kind, ...idNames] = SUBJECTS.get(domain) ?? [];
      const id = idNames.map((name) => input[name]).find(Boolean);
      return kind ? entityName(kind, id) : {};
    }
  }
}

/** By the domain: what its actions are about, and how their inputs name it. */
const SUBJECTS = new Map<string, readonly [kind: NamedKind, ...ids: string[]]>([
  ['flow_activities', ['flow_card', 'cardId', 'leadId']],
  ['flow_cards', ['flow_card', 'cardId', 'id']],
  ['folders', ['folder', 'id']],
  ['note_bookmarks', ['note', 'id']],
  ['note_versions', ['note', 'document_id']],
  ['tags', ['tag', 'id', 'tagId']],
  ['task_projects', ['project', 'id']],
  ['task_sessions', ['task', 'task_id']],
  ['vault_documents', ['vault_document', 'id']],
]);

async function entityName(kind: NamedKind, id: unknown): Promise<ProposalNames> {
  const entity = await askName(kind, id);
  return entity === null ? {} : { entity };
}

const FAVORITE_KINDS = new Map<unknown, NamedKind>([['task_project', 'project']]);

function favoriteKind(kind: unknown): NamedKind {
  const named = FAVORITE_KINDS.get(kind) ?? kind;
  return typeof named === 'string' && isNamedKind(named) ? named : 'flow_card';
}

async function tagNames({ sourceId, targetId }: UnknownRecord): Promise<ProposalNames> {
  const entity = await askName('tag', sourceId);
  return { entity, into: await askName('tag', targetId) };
}

async function taskNames({ id, projectId }: UnknownRecord): Promise<ProposalNames> {
  const [entity, project] = await Promise.all([askName('task', id), askName('project', projectId)]);
  return { ...(entity !== null && { entity }), ...(project !== null && { project }) };
}

/** Where these name further notes, all of which are shown. */
const OTHER_NOTES = new Map([
  ['notes.combine', 'sourceIds'],
  ['notes.link_notes', 'targetIds'],
]);

async function noteNames(actionId: string, input: UnknownRecord): Promise<ProposalNames> {
  const { id, documentId, folderId } = input;
  const [entity, folder] = await Promise.all([askName('note', id ?? documentId), askName('folder', folderId)]);
  const others = OTHER_NOTES.get(actionId);
  const named = await Promise.all(textsOf(others && input[others]).map((other) => askName('note', other)));
  const sources = named.filter((name) => name !== null);
  return {
    ...(entity !== null && { entity }),
    ...(folder !== null && { folder }),
    ...(sources.length > 0 && sources.length === named.length && { sources }),
  };
}

async function flowNames(input: UnknownRecord): Promise<ProposalNames> {
  const flowId = input['flowId'] ?? input['id'];
  const names = await entityName('flow', flowId);
  const known = useCrmStore.getState().flows.find(({ id }) => id === flowId)?.stages ?? [];
  const stageName = (stages: readonly unknown[], wanted: unknown) =>
    trimmedText(stages.map(fieldsOf).find(({ id }) => id === wanted)?.['name']);
  const moves = listOf(input['stageMoves']).flatMap((move) => {
    const { from: fromId, to: toId } = fieldsOf(move);
    const from = stageName(known, fromId);
    const to = stageName(listOf(input['stages']), toId) || stageName(known, toId);
    return from && to ? [{ from, to }] : [];
  });
  return { ...names, ...(moves.length > 0 && { moves }) };
}
