/** Describes to a model what it needs most often for the note that is open, so that it needn't look these actions up. */
import type { JsonSchema } from '@quenvarlis/action-registry';
import { findAssistantRegistryAction } from '../actions/registry-runtime';

/** With the fields to show; all of them where none are named. */
const OPEN_NOTE_ACTIONS: readonly (readonly [actionId: string, fields?: readonly string[]])[] = [
  ['notes.update', ['id', 'title', 'folderId']],
  ['folders.list'],
  ['tags.list'],
  ['tags.create'],
  ['tags.assign'],
];

const INTRODUCTION =
  'ACTIONS ALREADY DESCRIBED FOR THE OPEN NOTE. Call run_registry_action with these action ids and input fields directly, without list_registry_actions or describe_registry_action. The note id is the canonicalActionId in the subject identity data. Describe an action only when you need another action or another field.';

/** Empty where none of them can be had. */
export function openNoteActionsBlock(): string {
  const lines = OPEN_NOTE_ACTIONS.flatMap(([actionId, fields]) => {
    const action = findAssistantRegistryAction(actionId);
    if (!action) return [];
    const { confirmation, description, inputSchema } = action;
    return [JSON.stringify({ actionId, confirmation, description, ...shownInput(inputSchema, fields) })];
  });
  return lines.length === 0 ? '' : [INTRODUCTION, ...lines].join('\n');
}

function shownInput(
  { properties = {}, required = [] }: JsonSchema,
  fields: readonly string[] = Object.keys(properties),
) {
  const shown = fields.filter((name) => name !== 'request_id' && Object.hasOwn(properties, name));
  return {
    input: Object.fromEntries(shown.map((name) => [name, properties[name]])),
    required: required.filter((name) => shown.includes(name)),
  };
}
