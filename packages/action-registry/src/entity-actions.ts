/**
 * Whether an operation may run on a given record in a given context. Whoever runs one asks here first: beyond the table
 * of capabilities, notes of a local vault and tasks linked to a Flow card refuse some operations.
 */
import {
  type ActionContext,
  type Availability,
  type EntityActionCapability,
  type EntityKind,
  ENTITY_ACTION_CAPABILITIES,
  availabilityIn,
  capabilityForVerb,
} from './capabilities';
import type { ActionConfirmation, ActionDefinition } from './define';
import { entityCatalogBindingForId } from './entity-catalog';

/** Any other word is taken as the id of an action. */
export const ENTITY_ACTION_VERBS: readonly string[] = [
  'archive',
  'restore',
  'update',
  'create',
  'move',
  'delete_permanently',
  'duplicate',
  'trash',
];
/** What the menu of a record offers. */
export const ENTITY_MENU_VERBS = ['duplicate', 'move', 'trash', 'restore', 'delete_permanently'] as const;

export const ENTITY_ACTION_UNSUPPORTED_CODE = 'ENTITY_ACTION_UNSUPPORTED';
export const NOTE_VAULT_NATIVE_ONLY_CODE = 'NOTE_VAULT_NATIVE_ONLY';
export const TASK_MOVE_LEAD_LINKED_CODE = 'TASK_MOVE_LEAD_LINKED';

type ReasonCode =
  | typeof ENTITY_ACTION_UNSUPPORTED_CODE
  | typeof NOTE_VAULT_NATIVE_ONLY_CODE
  | typeof TASK_MOVE_LEAD_LINKED_CODE;

interface Supported {
  readonly available: true;
  readonly availability: 'available';
  readonly reason?: undefined;
  readonly capability: EntityActionCapability;
  readonly action: ActionDefinition;
  readonly confirmation: ActionConfirmation;
  readonly undo: boolean;
}

interface Refused {
  readonly available: false;
  readonly availability: Availability;
  readonly reason: ReasonCode;
  readonly capability: EntityActionCapability | null;
  readonly action: ActionDefinition | null;
  readonly confirmation: ActionConfirmation | null;
  readonly undo: boolean;
}

export type EntityCapabilityResolution = Supported | Refused;

/** What is known of the record: callers usually hand over the action's input. */
interface EntityOptions {
  readonly id?: unknown;
  /** The Flow card that a task is linked to. */
  readonly leadId?: unknown;
}

/** Never throws: a refusal is a result with its reason. */
export function resolveEntityActionCapability(
  entityKind: EntityKind,
  context: ActionContext,
  verbOrActionId: string,
  options: EntityOptions = {},
): EntityCapabilityResolution {
  const capability = findCapability(entityKind, context, verbOrActionId);
  if (!capability) {
    return {
      available: false,
      availability: 'absent',
      reason: ENTITY_ACTION_UNSUPPORTED_CODE,
      capability: null,
      action: null,
      confirmation: null,
      undo: false,
    };
  }
  const refusal = refusalOfRecord(capability, options);
  const availability = refusal ? 'disabled' : availabilityIn(capability, context);
  const action = entityCatalogBindingForId(capability.actionId)?.action ?? null;
  const { undo } = capability;
  if (availability === 'available' && action) {
    return { available: true, availability, capability, action, confirmation: action.confirmation, undo };
  }
  return {
    available: false,
    availability,
    reason: refusal ?? ENTITY_ACTION_UNSUPPORTED_CODE,
    capability,
    action,
    confirmation: action?.confirmation ?? null,
    undo,
  };
}

export function assertEntityActionSupported(
  entityKind: EntityKind,
  context: ActionContext,
  verbOrActionId: string,
  options?: EntityOptions,
): Supported {
  const resolution = resolveEntityActionCapability(entityKind, context, verbOrActionId, options);
  if (resolution.available) return resolution;
  throw new EntityActionUnsupportedError(entityKind, context, resolution.capability?.actionId ?? verbOrActionId);
}

export class EntityActionUnsupportedError extends Error {
  override readonly name = 'EntityActionUnsupportedError';
  readonly code = ENTITY_ACTION_UNSUPPORTED_CODE;

  constructor(
    readonly entityKind: EntityKind,
    readonly context: ActionContext,
    readonly actionId: string,
  ) {
    super([ENTITY_ACTION_UNSUPPORTED_CODE, entityKind, context, actionId].join(':'));
  }
}

export function entityKindForActionId(actionId: string): EntityKind | null {
  return KIND_BY_PREFIX.find(([prefix]) => actionId.startsWith(prefix))?.[1] ?? null;
}

const KIND_BY_PREFIX: readonly (readonly [string, EntityKind])[] = [
  ['notes.', 'note'],
  ['vault_documents.', 'note'],
  ['tasks.', 'task'],
  ['flow_cards.', 'flow_card'],
  ['folders.', 'folder'],
  ['task_projects.', 'task_project'],
  ['flows.', 'flow'],
];

/** One action can stand in two rows: the row that the context allows wins. */
function findCapability(
  entityKind: EntityKind,
  context: ActionContext,
  verbOrActionId: string,
): EntityActionCapability | null {
  const byVerb = ENTITY_ACTION_VERBS.includes(verbOrActionId) && capabilityForVerb(entityKind, verbOrActionId);
  if (byVerb) return byVerb;
  const rows = ENTITY_ACTION_CAPABILITIES.filter(
    (row) => row.entityKind === entityKind && row.actionId === verbOrActionId,
  );
  return rows.find((row) => availabilityIn(row, context) === 'available') ?? rows[0] ?? null;
}

function refusalOfRecord(
  { entityKind, verb, actionId }: EntityActionCapability,
  { id, leadId }: EntityOptions,
): ReasonCode | null {
  if (entityKind === 'task' && verb === 'move' && typeof leadId === 'string' && leadId !== '') {
    return TASK_MOVE_LEAD_LINKED_CODE;
  }
  const keptInVault =
    actionId === 'notes.archive' ||
    actionId === 'notes.delete_permanently' ||
    (actionId === 'notes.update' && verb !== 'move');
  return keptInVault && typeof id === 'string' && id.startsWith('vault:') ? NOTE_VAULT_NATIVE_ONLY_CODE : null;
}
