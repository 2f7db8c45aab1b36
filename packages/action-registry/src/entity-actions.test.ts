/*
 * Checks the capability table against the entity catalog, then the answers drawn from both. A
 * question of kind, context and verb or action id goes through the resolver, which picks a row,
 * applies the refusals tied to the record and looks up the action; the assertion turns a refusal
 * into an error. The tests only read module-level tables, so their order doesn't matter, but
 * several expectations depend on the number and order of the table's rows.
 */
import { expect, test } from 'vitest';
import { ENTITY_ACTION_CAPABILITIES, listEntityActionCapabilities } from './capabilities';
import {
  assertEntityActionSupported,
  EntityActionUnsupportedError,
  entityKindForActionId,
  resolveEntityActionCapability,
} from './entity-actions';
import { entityCatalogBindingForId } from './entity-catalog';

test('each row of the table leads to an action', () => {
  expect(ENTITY_ACTION_CAPABILITIES).toHaveLength(52);
  // Comparing the leftover rows with an empty list makes a failure print the rows whose id has no
  // action.
  expect(ENTITY_ACTION_CAPABILITIES.filter(({ actionId }) => !entityCatalogBindingForId(actionId))).toEqual([]);
  // The rows of folders, projects and Flows; those above name some verbs as a menu does.
  const derived = ENTITY_ACTION_CAPABILITIES.slice(20);
  expect(derived.map(({ verb }) => verb)).toEqual(
    derived.map(({ actionId }) => entityCatalogBindingForId(actionId)?.action.verb),
  );
  expect(listEntityActionCapabilities('note', 'editor').map(({ verb }) => verb)).toEqual([
    'trash',
    'update',
    'create',
    'move',
    'duplicate',
    'delete_permanently',
  ]);
  expect(
    ENTITY_ACTION_CAPABILITIES.filter(({ undo }) => undo)
      .map(({ actionId }) => actionId)
      .slice(-6),
  ).toEqual([
    'folders.duplicate',
    'folders.archive',
    'folders.restore',
    'flows.duplicate',
    'flows.archive',
    'flows.restore',
  ]);
});

type Question = Parameters<typeof resolveEntityActionCapability>;

// Leaving out the third column means that no reason is expected. A linked task can't move, but an
// empty `leadId` counts as unlinked. "list" is not among the known verbs, so it is looked up as an
// action id and finds no row, while "folders.list" does.
test.each<[Question, string, string?]>([
  [['note', 'editor', 'trash'], 'available notes.archive'],
  [['note', 'editor', 'trash', { id: 'vault:a.md' }], 'disabled notes.archive', 'NOTE_VAULT_NATIVE_ONLY'],
  [['note', 'board', 'update'], 'disabled notes.update', 'ENTITY_ACTION_UNSUPPORTED'],
  [['note', 'aggregator', 'update', { id: 'vault:a.md' }], 'disabled notes.update', 'NOTE_VAULT_NATIVE_ONLY'],
  [['note', 'rail', 'move', { id: 'vault:a.md' }], 'available notes.update'],
  // Two rows carry this action; the board allows the second, the move.
  [['note', 'board', 'notes.update'], 'available notes.update'],
  [['task', 'rail', 'move', { leadId: 'card' }], 'disabled tasks.update', 'TASK_MOVE_LEAD_LINKED'],
  [['task', 'rail', 'move', { leadId: '' }], 'available tasks.update'],
  [['task', 'rail', 'archive'], 'absent undefined', 'ENTITY_ACTION_UNSUPPORTED'],
  [['folder', 'rail', 'folders.list'], 'available folders.list'],
  [['folder', 'rail', 'list'], 'absent undefined', 'ENTITY_ACTION_UNSUPPORTED'],
  [['folder', 'rail', 'constructor'], 'absent undefined', 'ENTITY_ACTION_UNSUPPORTED'],
  [['flow_card', 'editor', 'duplicate'], 'absent undefined', 'ENTITY_ACTION_UNSUPPORTED'],
])('%j is %s', (question, expected, reason) => {
  // An absent row has no action, so the joined text reads "absent undefined".
  const { available, availability, action, ...resolution } = resolveEntityActionCapability(...question);
  expect(`${availability} ${action?.id}`).toBe(expected);
  expect(resolution.reason).toBe(reason);
  expect(available).toBe(reason === undefined);
  expect(resolution.confirmation).toBe(action?.confirmation ?? null);
});

test('an unsupported operation is thrown with its place', () => {
  const question = ['task', 'editor', 'create'] as const;
  expect(() => assertEntityActionSupported(...question)).toThrow(
    new EntityActionUnsupportedError('task', 'editor', 'tasks.create'),
  );
  expect(() => assertEntityActionSupported(...question)).toThrow('ENTITY_ACTION_UNSUPPORTED:task:editor:tasks.create');
  // No row matches here, so the message falls back to the verb as given; above, "create" became
  // "tasks.create" from its row.
  expect(() => assertEntityActionSupported('flow_card', 'board', 'archive')).toThrow(
    'ENTITY_ACTION_UNSUPPORTED:flow_card:board:archive',
  );
  expect(assertEntityActionSupported('task', 'rail', 'create').action.id).toBe('tasks.create');
});

test('an action id tells the kind of its records', () => {
  // The prefixes include the dot, so a bare "notes" has no kind.
  expect(['vault_documents.update', 'flow_cards.get', 'links.create', 'notes'].map(entityKindForActionId)).toEqual([
    'note',
    'flow_card',
    null,
    null,
  ]);
});
