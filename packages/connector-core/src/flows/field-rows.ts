/**
 * The fields of a flow's cards, as models name and see them. A field that only stands in the flow's own list gets a definition with
 * the first change of any field; the id under which it was shown before goes on naming it.
 */
import {
  fieldFromFlowList,
  fieldsOf,
  isPropertyFieldKind,
  type PropertyConfig,
  type PropertyField,
  type PropertyFieldKind,
  type PropertyOption,
} from '@quenvarlis/api-client';
import { entityRowId, recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { ToolRefusal } from '../results/tool-refusal';

type Fields = Readonly<Record<string, unknown>>;

export interface FieldChoice extends PropertyOption {
  /** Cards that had it still hold it. Nothing new can be set to it. */
  readonly retired?: boolean | undefined;
}

export interface FieldDefinition extends PropertyField {
  readonly id: string;
  readonly key: string;
  readonly label: string;
  readonly options: readonly FieldChoice[];
  readonly revision: number;
  readonly isInTrash: boolean;
}

/** How the cards of a flow show a field. */
export interface FieldUse {
  readonly fieldId: string;
  readonly order: number;
  readonly pinned: boolean;
  readonly visibility: 'always' | 'when_set' | 'never';
  readonly required: boolean;
}

export interface FieldRow {
  readonly field: FieldDefinition;
  /** Undefined for a value that a card keeps from another flow. */
  readonly use: FieldUse | undefined;
}

export interface FieldRowInUse extends FieldRow {
  readonly use: FieldUse;
}

// What the backend sends. What it doesn't say here goes back to it with a change, so it is kept.

export function readDefinition(row: Fields): FieldDefinition {
  const { key, label, kind, options, config, revision, deletedAt, legacyType } = row;
  return {
    id: entityRowId(row),
    key: textOf(key),
    label: textOf(label) || textOf(key),
    kind: isPropertyFieldKind(kind) ? kind : 'text',
    options: recordsOf(options).map((choice) => ({
      ...choice,
      id: textOf(choice['id']),
      label: textOf(choice['label']),
    })),
    config: fieldsOf(config) satisfies PropertyConfig,
    revision: typeof revision === 'number' ? revision : 0,
    isInTrash: deletedAt != null,
    ...(typeof legacyType === 'string' && { legacyType }),
  };
}

export function readUse(entry: Fields): FieldUse {
  const { fieldId, order, pinned, visibility, required } = entry;
  return {
    ...entry,
    fieldId: textOf(fieldId),
    order: typeof order === 'number' ? order : Number.MAX_SAFE_INTEGER,
    pinned: pinned === true,
    visibility: visibility === 'always' || visibility === 'never' ? visibility : 'when_set',
    required: required === true,
  };
}

const PINNED_AT_FIRST = 2;

/** The fields of a flow that keeps them in its own list alone. */
export function rowsOfFlowList(flowId: string, list: unknown): readonly FieldRowInUse[] {
  const own = recordsOf(list).filter(({ custom, system }) => custom === true || system === true);
  const rows: FieldRowInUse[] = [];
  for (const [place, { key, label, type, options, enabled, order, required }] of own.entries()) {
    const ordinal = own.slice(0, place).filter((earlier) => earlier['key'] === key).length;
    const legacy = {
      key: textOf(key),
      label: textOf(label),
      type: textOf(type),
      options: Array.isArray(options) ? options.map(textOf) : [],
    };
    const { deletedAt: _, ...field } = fieldFromFlowList(flowId, legacy, ordinal);
    const isShown = enabled === true;
    const use: FieldUse = {
      fieldId: field.id,
      order: typeof order === 'number' ? order : rows.length,
      pinned: isShown && rows.filter((row) => row.use.pinned).length < PINNED_AT_FIRST,
      visibility: isShown ? 'when_set' : 'never',
      required: required === true,
    };
    rows.push({ field: { ...field, isInTrash: false }, use });
  }
  return rows.toSorted((a, b) => a.use.order - b.use.order);
}

/** The fields of one card, in the order in which it shows them. */
export function rowsOfCard({ definitions, uses }: Fields): readonly FieldRow[] {
  const useOf = new Map(recordsOf(uses).map((entry) => [textOf(entry['fieldId']), readUse(entry)]));
  const orderOf = ({ use }: FieldRow) => use?.order ?? Number.MAX_SAFE_INTEGER;
  return recordsOf(definitions)
    .map(readDefinition)
    .filter(({ isInTrash }) => !isInTrash)
    .map((field) => ({ field, use: useOf.get(field.id) }))
    .toSorted((a, b) => orderOf(a) - orderOf(b) || a.field.id.localeCompare(b.field.id));
}

// What models see

export function flowFieldView({ field, use }: FieldRow) {
  const { label, kind, config } = field;
  return {
    id: publicFieldId(field),
    label,
    kind,
    ...(hasChoices(kind) && { options: labelsOfChoices(field) }),
    ...(config.currency && { currency: config.currency }),
    visibility: use?.visibility ?? 'when_set',
    pinned: use?.pinned ?? false,
    required: use?.required ?? false,
  };
}

export const hasChoices = (kind: PropertyFieldKind) => kind === 'select' || kind === 'multi';

/** Those that can be set. */
export function choicesOf({ options }: FieldDefinition): readonly FieldChoice[] {
  return options.filter(({ retired }) => retired !== true);
}

export const labelsOfChoices = (field: FieldDefinition) => choicesOf(field).map(({ label }) => label);

function publicFieldId({ id, key, revision }: FieldDefinition): string {
  return revision === 0 && id === key ? legacyFieldId(key) : id;
}

/** A short id for a key that holds brackets and quotes, which models copy wrongly. */
function legacyFieldId(key: string): string {
  let [first, second] = [2_166_136_261, 2_654_435_769];
  for (let index = 0; index < key.length; index += 1) {
    const unit = key.charCodeAt(index);
    first = Math.imul(first ^ unit, 16_777_619);
    second = Math.imul(second ^ unit, 2_246_822_507) ^ (second >>> 15);
  }
  return `field_${[first, second].map((hash) => (hash >>> 0).toString(16).padStart(8, '0')).join('')}`;
}

// How models name them

/** Equal for names that people take for the same. */
export function fieldNameKey(name: string): string {
  return name.trim().normalize('NFC').toLocaleLowerCase();
}

/** Finds a field by its id, by the id that it had before it was first changed, or by its name. */
export function findFieldRow<Row extends FieldRow>(
  rows: readonly Row[],
  given: string,
  owner: 'This card' | 'This Flow',
): Row {
  const reference = given.trim();
  const byId =
    rows.find(({ field }) => field.id === reference) ??
    rows.find(({ field: { key } }) => key === reference || legacyFieldId(key) === reference);
  if (byId) return byId;
  const named = rows.filter(({ field }) => fieldNameKey(field.label) === fieldNameKey(reference));
  const [row] = named;
  if (named.length > 1) {
    throw new ToolRefusal(`${owner} has ${named.length} fields named "${reference}". Use the field ID instead.`);
  }
  if (row) return row;
  throw new ToolRefusal(
    `${owner} has no field "${reference}". Its fields are: ${labelsOf(rows)}. Create a new one with quenvarlis_create_flow_field.`,
  );
}

export function labelsOf(rows: readonly FieldRow[]): string {
  return rows.map(({ field }) => field.label).join(', ') || 'none';
}
