/** A key of the front matter as the person's own property: what kind of field shows it, and whether it may be changed. */
import type { PropertyFieldKind } from '@quenvarlis/api-client';
import { isScalar, isSeq } from 'yaml';
import { hasOptions, PROPERTY_SCHEMA_KEY, type PropertyDefinition, type PropertySchema } from './property-schema';
import { hasProtectedSyntax, isGuarded, type YamlPair } from './yaml-text';

const RESERVED: ReadonlySet<string> = new Set([
  'quenvarlis-id',
  'quenvarlis-icon',
  'quenvarlis-cover',
  'quenvarlis-width',
  PROPERTY_SCHEMA_KEY,
  'tags',
]);

/** Whether the program keeps something of its own under this key. */
export function isReservedName(name: string): boolean {
  return RESERVED.has(name);
}

export interface VaultPropertyField {
  /** Tied to the place of the key in the file. */
  readonly key: string;
  /** The name in the file. */
  readonly label: string;
  readonly type: PropertyFieldKind;
  readonly value: string;
  readonly options?: readonly string[];
  /** The value must stay as it is written. */
  readonly readOnly: boolean;
}

export type ValueKind = 'sequence' | 'complex' | 'null' | 'boolean' | 'number' | 'string';

export interface FrontmatterPropertyEntry {
  readonly field: VaultPropertyField;
  readonly kind: ValueKind;
  readonly pair: YamlPair;
}

/** Null for a key of the program's own, and for one without a value. */
export function propertyEntry(pair: YamlPair, yaml: string, schema: PropertySchema): FrontmatterPropertyEntry | null {
  const { name, index } = pair;
  if (isReservedName(name) || !pair.value) return null;
  const { kind, ...shown } = describeValue(pair, yaml);
  const definition = schema[name];
  const isFitting = definition && ACCEPTED[definition.type]?.includes(kind);
  const field = {
    key: `yaml:${index}:${encodeURIComponent(name)}`,
    label: name,
    ...shown,
    ...(isFitting && typeIn(definition)),
  };
  return { field, kind, pair };
}

function typeIn({ type, options }: PropertyDefinition): Partial<VaultPropertyField> {
  return { type, ...(hasOptions(type) && options && { options }) };
}

const TEXT: readonly ValueKind[] = ['string', 'null'];
/** Which values a field of a kind can show. */
const ACCEPTED: Readonly<Record<PropertyFieldKind, readonly ValueKind[]>> = {
  multi: ['sequence'],
  number: ['number', 'null'],
  percent: ['number', 'null'],
  currency: ['number', 'string', 'null'],
  boolean: ['boolean', 'null'],
  select: ['string', 'boolean', 'null'],
  text: TEXT,
  textarea: TEXT,
  tel: TEXT,
  email: TEXT,
  date: TEXT,
  tags: TEXT,
  person: TEXT,
  checklist: TEXT,
  file: TEXT,
  relation: TEXT,
};

type Described = Omit<VaultPropertyField, 'key' | 'label'> & { readonly kind: ValueKind };

function describeValue({ value: node, valueStart, valueEnd }: YamlPair, yaml: string): Described {
  const source = yaml.slice(valueStart, valueEnd).trim();
  const complex = { kind: 'complex', type: 'text', value: source, readOnly: true } as const;
  if (isSeq(node)) {
    const items = node.items.map((item) => (isScalar(item) ? textOf(item.value) : null));
    const texts = items.filter((item) => item !== null);
    const isPlain = texts.length === items.length && new Set(texts).size === texts.length && !hasProtectedSyntax(node);
    if (!isPlain) return complex;
    return { kind: 'sequence', type: 'multi', value: JSON.stringify(texts), options: texts, readOnly: false };
  }
  if (!isScalar(node)) return complex;

  const { value } = node;
  const readOnly = isGuarded(node);
  if (value === null) return { kind: 'null', type: 'text', value: '', readOnly };
  if (typeof value === 'boolean') {
    return { kind: 'boolean', type: 'select', value: String(value), options: ['true', 'false'], readOnly };
  }
  if (typeof value === 'number') {
    return { kind: 'number', type: 'number', value: String(value), readOnly: readOnly || !Number.isFinite(value) };
  }
  if (typeof value !== 'string') return complex;
  return { kind: 'string', type: /^\d{4}-\d\d-\d\d$/.test(value) ? 'date' : 'text', value, readOnly };
}

export function textOf(value: unknown): string | null {
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : null;
}
