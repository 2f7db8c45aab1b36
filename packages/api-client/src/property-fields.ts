/** The fields that people add to notes, tasks and cards: their kinds, their limits, and what a value of each looks like. */
import { isRecord, parseJson } from './json';

export const PROPERTY_FIELD_KINDS = [
  'text',
  'textarea',
  'tel',
  'email',
  'date',
  'tags',
  'number',
  'percent',
  'currency',
  'person',
  'select',
  'multi',
  'checklist',
  'file',
  'boolean',
  'relation',
] as const;

export type PropertyFieldKind = (typeof PROPERTY_FIELD_KINDS)[number];

export function isPropertyFieldKind(value: unknown): value is PropertyFieldKind {
  return PROPERTY_FIELD_KINDS.some((kind) => kind === value);
}

/** Fields and pins count for a folder, project or flow; the options for a field; the items for a value. */
export const PROPERTY_LIMITS = {
  fields: 64,
  options: 100,
  label: 120,
  key: 256,
  text: 16_384,
  items: 100,
  pins: 3,
} as const;

export interface PropertyField {
  readonly kind: PropertyFieldKind;
  readonly options: readonly PropertyOption[];
  readonly config: PropertyConfig;
  /** The type of a field from another version, where that knows more kinds. */
  readonly legacyType?: string | undefined;
  readonly label?: string | undefined;
}

export interface PropertyOption {
  readonly id: string;
  readonly label: string;
  readonly aliases?: readonly string[] | undefined;
}

export interface PropertyConfig {
  /** The highest percentage; 100 by default. */
  readonly percentScale?: number | undefined;
  readonly currency?: string | null | undefined;
  readonly timeZone?: string | undefined;
  /** Both are allowed by default. */
  readonly dateMode?: 'date' | 'instant' | undefined;
}

export type PropertyValue =
  | string
  | number
  | boolean
  | readonly string[]
  | { readonly amount: number; readonly currency: string | null }
  | { readonly date: string }
  | { readonly instant: string; readonly timeZone: string }
  | { readonly userId: string }
  | { readonly text: string }
  | { readonly ids: readonly string[]; readonly unresolved: readonly string[] }
  | readonly { readonly id: string; readonly text: string; readonly checked: boolean }[]
  | readonly PropertyFile[]
  | readonly { readonly type: 'note' | 'task' | 'lead'; readonly id: string }[];

export interface PropertyFile {
  readonly name: string;
  readonly storageId?: string;
  readonly url?: string;
  readonly size?: number;
}

export function hasPropertyValue(value: unknown): boolean {
  if (value == null || value === '') return false;
  if (Array.isArray(value)) return value.length > 0;
  if (!isRecord(value) || !Array.isArray(value['ids'])) return true;
  return value['ids'].length > 0 || hasPropertyValue(value['unresolved'] ?? []);
}

export interface LegacyProperty {
  readonly key: string;
  readonly label?: string | undefined;
  readonly type?: string | undefined;
  readonly options?: readonly string[] | undefined;
}

/** The definition of a field that was made before fields had definitions. */
export function fieldFromLegacyProperty(ownerKind: string, ownerId: string, legacy: LegacyProperty, ordinal = 0) {
  const { key, label, type, options = [] } = legacy;
  const id = propertyValueKey(ownerKind, ownerId, key, ordinal);
  return {
    id,
    key: id,
    label: label || key,
    kind: isPropertyFieldKind(type) ? type : 'text',
    options: options.map((option, index) => ({ id: `option:${index}`, label: option })),
    config: {},
    revision: 0,
    deletedAt: null,
    ...(type && !isPropertyFieldKind(type) && { legacyType: type }),
  };
}

/** A field out of the list that a flow itself keeps. */
export function fieldFromFlowList(flowId: string, legacy: LegacyProperty, ordinal = 0) {
  return fieldFromLegacyProperty(FLOW_LISTS, flowId, legacy, ordinal);
}

/** The key that a field has in its flow's own list; undefined for one that was never there. */
export function keyInFlowList(definitionKey: unknown): string | undefined {
  const parts = typeof definitionKey === 'string' ? parseJson(definitionKey) : undefined;
  return Array.isArray(parts) && parts[0] === FLOW_LISTS ? String(parts[2]) : undefined;
}

const FLOW_LISTS = 'crmFlows';

export function propertyValueKey(ownerKind: string, ownerId: string, key: string, ordinal = 0): string {
  return JSON.stringify([ownerKind, ownerId, key, ordinal]);
}
