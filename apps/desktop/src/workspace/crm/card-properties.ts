/**
 * The custom fields of a card, whoever made them. A flow's own list knows only those with which the flow began; once a field is added,
 * renamed or hidden, the backend's list of uses holds for all of them.
 */
import { fieldFromFlowList, isPropertyFieldKind, type PropertyField } from '@quenvarlis/api-client';
import { fieldsOf, finiteNumber, isRecord, listOf, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { stageEntityDraft } from '../entities/drafts/draft-staging';
import { syncEntityDraft } from '../entities/drafts/draft-sync';
import type { UnsentEdit } from '../entities/drafts/unsent-edits';
import type { CrmFlow } from './flow-records';
import { readOwnField } from './own-fields';

export interface CardFieldDefinition extends PropertyField {
  readonly id: string;
  readonly key: string;
  readonly label: string;
  readonly deletedAt: number | null;
}

interface CardFieldValue {
  readonly fieldId: string;
  readonly value: unknown;
  readonly removed: boolean;
  readonly issue: string | null;
}

interface CardFieldUse {
  readonly fieldId: string;
  readonly order: number;
  readonly pinned: boolean;
  readonly visibility: 'when_set' | 'always' | 'never';
  readonly required: boolean;
}

export interface CardProperties {
  readonly definitions: readonly CardFieldDefinition[];
  readonly values: readonly CardFieldValue[];
  readonly uses: readonly CardFieldUse[];
}

export const NO_PROPERTIES: CardProperties = { definitions: [], values: [], uses: [] };

const cardEntity = (id: string) => ({ type: 'lead', id });

/** Tells the card's fields now and after each change. Gives the function that ends it. */
export function watchCardProperties(
  cardId: string,
  onProperties: (properties: CardProperties) => void,
  onError: (failure: unknown) => void,
): () => void {
  const args = { entity: cardEntity(cardId), includeDeleted: false };
  return watchBackendQuery('properties:readEntity', args, (record) => onProperties(readProperties(record)), onError);
}

function readProperties(record: unknown): CardProperties {
  const { definitions, values, uses } = fieldsOf(record);
  return {
    definitions: listOf(definitions).filter(isRecord).map(readDefinition),
    values: listOf(values)
      .filter(isRecord)
      .map(({ fieldId, value, removed, issue }) => ({
        fieldId: String(fieldId),
        value,
        removed: removed === true,
        issue: textOrNull(issue),
      })),
    uses: listOf(uses).filter(isRecord).map(readUse),
  };
}

function readDefinition({ id, key, label, kind, options, config, deletedAt }: UnknownRecord): CardFieldDefinition {
  const known = String(key);
  return {
    id: String(id),
    key: known,
    label: textOrNull(label) ?? known,
    kind: isPropertyFieldKind(kind) ? kind : 'text',
    options: listOf(options).map((option) => {
      const { id: optionId, label: optionLabel, ...others } = fieldsOf(option);
      return { ...others, id: String(optionId), label: String(optionLabel) };
    }),
    config: fieldsOf(config),
    deletedAt: finiteNumber(deletedAt) ?? null,
  };
}

function readUse({ fieldId, order, pinned, visibility, required }: UnknownRecord): CardFieldUse {
  return {
    fieldId: String(fieldId),
    order: finiteNumber(order) ?? Infinity,
    pinned: pinned === true,
    visibility: visibility === 'always' || visibility === 'never' ? visibility : 'when_set',
    required: required === true,
  };
}

/** With the fields of the flow's own list, as long as only that says how they are used. */
export function withFlowFields(properties: CardProperties, { id, fields }: CrmFlow): CardProperties {
  if (properties.uses.length > 0) return properties;
  const byKey = new Map(properties.definitions.map((definition) => [definition.key, definition]));
  const listed = fields
    .filter(({ custom }) => custom)
    .map((field) => {
      const made = fieldFromFlowList(id, field);
      return { field, definition: byKey.get(made.key) ?? made };
    });
  const keys = new Set(listed.map(({ definition }) => definition.key));
  return {
    definitions: [
      ...listed.map(({ definition }) => definition),
      ...properties.definitions.filter(({ key }) => !keys.has(key)),
    ],
    values: properties.values,
    uses: listed.map(({ field: { order, enabled, required }, definition }) => ({
      fieldId: definition.id,
      order,
      pinned: false,
      visibility: enabled ? 'always' : 'never',
      required,
    })),
  };
}

/** With what the person wants and the cloud doesn't have yet. */
export function withUnsentValues(properties: CardProperties, edits: readonly UnsentEdit[] = []): CardProperties {
  const values = new Map(properties.values.map((value) => [value.fieldId, value]));
  for (const { name, desired } of edits) {
    const field = properties.definitions.find(({ key }) => name === `property:${key}`);
    if (!field || !('value' in desired)) continue;
    values.set(field.id, { fieldId: field.id, value: desired['value'], removed: false, issue: null });
  }
  return { ...properties, values: [...values.values()] };
}

// Editing

interface ValuesBefore {
  /** As the cloud has it. */
  readonly cloud: unknown;
  /** As the writer had it before them. */
  readonly known: unknown;
}

/** Ends once the cloud has the value. It waits on this device from the start. Throws what is wrong with a text. */
export async function updateCardField(
  cardId: string,
  definition: CardFieldDefinition,
  written: unknown,
  before: ValuesBefore,
): Promise<void> {
  const { name, edit } = cardFieldEdit(cardId, definition, written, before);
  await stageEntityDraft(cardEntity(cardId), name, edit);
  await syncEntityDraft(cardEntity(cardId));
}

export function cardFieldEdit(
  cardId: string,
  { key, label, kind, options, config, legacyType }: Omit<CardFieldDefinition, 'id' | 'deletedAt'>,
  written: unknown,
  { cloud, known }: ValuesBefore,
) {
  const definition = { key, label, kind, options, config, ...(legacyType && { legacyType }) };
  return {
    name: `property:${key}`,
    edit: {
      patch: { value: readOwnField(definition, written), removed: false },
      // With a revision, whichever it is, what the card shows counts as the start of the edit.
      snapshot: { fields: { value: cloud, removed: false }, revision: 0 },
      basis: { value: [known] },
      meta: [{ entity: cardEntity(cardId), definition, removed: false }],
    },
  };
}
