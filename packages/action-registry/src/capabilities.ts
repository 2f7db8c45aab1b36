/**
 * Which action carries out "trash this note" or "move this task", and where it is offered. Rows of notes, tasks and
 * cards are written out; those of folders, projects and Flows follow from their families, one for each action.
 */
import type { Action } from './action';
import { flowActions } from './definitions/flows';
import { folderActions } from './definitions/folders';
import { taskProjectActions } from './definitions/task-projects';

export const ENTITY_KINDS = ['note', 'task', 'flow_card', 'folder', 'task_project', 'flow'] as const;
export const ACTION_CONTEXTS = ['editor', 'board', 'rail', 'aggregator'] as const;

export type EntityKind = (typeof ENTITY_KINDS)[number];
export type ActionContext = (typeof ACTION_CONTEXTS)[number];
/** A disabled operation is shown and can't be run; an absent one isn't offered. */
export type Availability = 'available' | 'disabled' | 'absent';

export interface EntityActionCapability {
  readonly entityKind: EntityKind;
  readonly verb: string;
  readonly actionId: string;
  readonly contexts: Readonly<Record<ActionContext, Availability>>;
  /** Whether the operation can be undone. */
  readonly undo: boolean;
}

const everywhere = { editor: 'available', board: 'available', rail: 'available', aggregator: 'available' } as const;
const notInEditor = { ...everywhere, editor: 'disabled' } as const;
const outsideEditor = { ...everywhere, editor: 'absent' } as const;
const onlyInLists = { ...outsideEditor, board: 'absent' } as const;
const whereNoteIsOpen = { ...everywhere, board: 'disabled', aggregator: 'absent' } as const;

type Row = readonly [EntityKind, string, string, EntityActionCapability['contexts'], 'undo'?];

const rows: readonly Row[] = [
  ['note', 'trash', 'notes.archive', everywhere, 'undo'],
  ['note', 'restore', 'notes.restore', outsideEditor, 'undo'],
  ['note', 'update', 'notes.update', whereNoteIsOpen, 'undo'],
  ['note', 'create', 'notes.create', notInEditor],
  ['note', 'move', 'notes.update', notInEditor, 'undo'],
  ['note', 'duplicate', 'notes.duplicate', everywhere, 'undo'],
  ['note', 'delete_permanently', 'notes.delete_permanently', notInEditor],
  ['task', 'trash', 'tasks.archive', everywhere, 'undo'],
  ['task', 'restore', 'tasks.restore', outsideEditor, 'undo'],
  ['task', 'update', 'tasks.update', everywhere, 'undo'],
  ['task', 'create', 'tasks.create', notInEditor],
  ['task', 'move', 'tasks.update', notInEditor, 'undo'],
  ['task', 'duplicate', 'tasks.duplicate', everywhere, 'undo'],
  ['task', 'delete_permanently', 'tasks.delete_permanently', notInEditor],
  ['flow_card', 'trash', 'flow_cards.archive', everywhere, 'undo'],
  ['flow_card', 'restore', 'flow_cards.restore', outsideEditor, 'undo'],
  ['flow_card', 'update', 'flow_cards.update', everywhere, 'undo'],
  ['flow_card', 'create', 'flow_cards.create', notInEditor],
  ['flow_card', 'move', 'flow_cards.move', notInEditor, 'undo'],
  ['flow_card', 'delete_permanently', 'flow_cards.delete_permanently', notInEditor],
];

/** Verbs that concern a whole list, so no single record's board offers them. */
const LIST_VERBS = [
  'list',
  'list_compact',
  'list_archived',
  'list_trashed',
  'get',
  'list_automation_events',
  'create',
  'reorder',
];
const UNDOABLE_VERBS = ['restore', 'duplicate', 'trash'];

export const ENTITY_ACTION_CAPABILITIES: readonly EntityActionCapability[] = [
  ...rows.map(([entityKind, verb, actionId, contexts, undo]) => ({
    entityKind,
    verb,
    actionId,
    contexts,
    undo: undo === 'undo',
  })),
  ...folderActions.map((action) => derived('folder', action)),
  ...taskProjectActions.map((action) => derived('task_project', action)),
  ...flowActions.map((action) => derived('flow', action)),
];

function derived(entityKind: EntityKind, { id }: Action): EntityActionCapability {
  const name = id.slice(id.indexOf('.') + 1);
  // An action keeps its id when people come to call its operation something else.
  const verb = name === 'archive' ? 'trash' : name;
  return {
    entityKind,
    verb,
    actionId: id,
    contexts: LIST_VERBS.includes(verb) ? onlyInLists : outsideEditor,
    undo: entityKind !== 'task_project' && UNDOABLE_VERBS.includes(verb),
  };
}

/** The row of a verb, whatever its availability. */
export function capabilityForVerb(entityKind: EntityKind, verb: string): EntityActionCapability | null {
  return ENTITY_ACTION_CAPABILITIES.find((row) => row.entityKind === entityKind && row.verb === verb) ?? null;
}

/** The operations in the menu of such a record in this context, disabled ones too. */
export function listEntityActionCapabilities(entityKind: EntityKind, context: ActionContext): EntityActionCapability[] {
  return ENTITY_ACTION_CAPABILITIES.filter(
    (row) => row.entityKind === entityKind && availabilityIn(row, context) !== 'absent',
  );
}

/** Models choose the context too, so a word that is none finds nothing. */
export function availabilityIn({ contexts }: EntityActionCapability, context: ActionContext): Availability {
  return Object.hasOwn(contexts, context) ? contexts[context] : 'absent';
}
