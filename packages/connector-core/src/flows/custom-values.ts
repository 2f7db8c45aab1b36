/**
 * Beside the fields of its flow, a card holds values of its own: `customFields`. Who names a field of the flow there means that one. It
 * would stay as it is, or get a second one of its name beside it, so this is refused.
 */
import { fieldsOf, keyInFlowList } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { entityRowId, recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { canonicalJson } from '../results/canonical-json';
import { ToolRefusal } from '../results/tool-refusal';
import { type FieldDefinition, fieldNameKey } from './field-rows';
import { flowFields } from './flow-templates';

type Backend = Pick<BackendEntities, 'crm' | 'properties'>;

/** What is written to a card. */
interface CardFields {
  readonly flowId?: string | undefined;
  readonly customFields?: readonly { readonly key: string }[] | undefined;
}

export async function requireOwnValues(backend: Backend, { flowId, customFields = [] }: CardFields): Promise<void> {
  if (customFields.length > 0) refuseFields(await fieldsOfFlow(backend, flowId), customFields, isNamed);
}

/** The same for cards that are there. What they hold already may be sent back. */
export async function requireOwnChanges(
  backend: Backend,
  changes: readonly { readonly id: string; readonly patch: CardFields }[],
): Promise<void> {
  const known = new Map<string, readonly FieldDefinition[]>();
  for (const { id, patch } of changes) {
    if (!patch.customFields?.length) continue;
    const card = fieldsOf(await backend.crm.getCard(id));
    const held = new Set(recordsOf(card['customFields']).map(canonicalJson));
    const changed = patch.customFields.filter((value) => !held.has(canonicalJson(value)));
    const flowId = patch.flowId ?? textOf(card['flowId']);
    if (changed.length === 0 || !flowId) continue;
    const fields = known.get(flowId) ?? (await fieldsOfFlow(backend, flowId));
    known.set(flowId, fields);
    refuseFields(fields, changed, (field, key) => isNamed(field, key) || isKept(field, key));
  }
}

const isNamed = ({ label }: FieldDefinition, key: string) => fieldNameKey(label) === fieldNameKey(key);
/** A new card takes a value under the key that the flow's list has for the field. Afterwards only a copy of it would change. */
const isKept = (field: FieldDefinition, key: string) => keyInFlowList(field.key) === key;

function refuseFields(
  fields: readonly FieldDefinition[],
  values: readonly { readonly key: string }[],
  isMeant: (field: FieldDefinition, key: string) => boolean,
): void {
  const meant = fields.find((field) => values.some(({ key }) => isMeant(field, key)));
  if (!meant) return;
  throw new ToolRefusal(
    `"${meant.label}" is a field of this Flow, which customFields does not change. Nothing was changed. Leave it out there, and set it on the card with quenvarlis_set_flow_card_fields.`,
  );
}

/** Cards may call the default flow so, or name none. */
async function fieldsOfFlow(backend: Backend, flowId = 'default'): Promise<readonly FieldDefinition[]> {
  const flows = flowId === 'default' ? recordsOf(fieldsOf(await backend.crm.snapshot())['flows']) : [];
  const id = flowId === 'default' ? entityRowId(flows.find(({ isDefault }) => isDefault === true)) : flowId;
  return id ? (await flowFields(backend, id)).map(({ field }) => field) : [];
}
