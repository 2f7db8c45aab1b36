/**
 * What a block knows of itself, and how HTML says it: each attribute, its default and its name. The stored note and the
 * editor's own HTML say it alike, so a schema reads and writes both with one such table.
 */
import type { AttributeSpec, Attrs } from '@milkdown/kit/prose/model';

interface StoredAttribute {
  /** The name in HTML. */
  readonly stored: string;
  readonly fallback: unknown;
  /** Reads what the attribute holds; an absent one is read as empty. */
  read(text: string): unknown;
  /** Null leaves the attribute out. */
  write(value: unknown): string | null;
}

/** Written in this order. */
export type StoredAttributes = Readonly<Record<string, StoredAttribute>>;

export function attributeSpecs(attributes: StoredAttributes): Record<string, AttributeSpec> {
  return mapValues(attributes, ({ fallback }) => ({ default: fallback }));
}

/** `get` answers what HTML holds under a name. */
export function readStoredAttributes(
  attributes: StoredAttributes,
  get: (stored: string) => string | null | undefined,
): Attrs {
  return mapValues(attributes, ({ stored, read }) => read(get(stored) ?? ''));
}

export function writeStoredAttributes(attributes: StoredAttributes, values: Attrs): Record<string, string> {
  const written = Object.entries(attributes).map(([name, { stored, write }]) => [stored, write(values[name])]);
  return Object.fromEntries(written.filter(([, value]) => value !== null));
}

function mapValues<From, To>(record: Readonly<Record<string, From>>, change: (value: From) => To): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value)]));
}

// Kinds of attributes

export function text(stored: string, fallback: string): StoredAttribute {
  return { stored, fallback, read: (value) => value || fallback, write: String };
}

export function optionalText(stored: string, fallback: string | null = null): StoredAttribute {
  return {
    stored,
    fallback,
    read: (value) => value || fallback,
    write: (value) => (typeof value === 'string' && value ? value : null),
  };
}

/** Zero counts as the default, too: an ordinal or a revision begins with one. */
export function number(stored: string, fallback: number): StoredAttribute {
  return { stored, fallback, read: (value) => numberOf(value) || fallback, write: String };
}

export function optionalNumber(stored: string): StoredAttribute {
  return {
    stored,
    fallback: null,
    read: numberOf,
    write: (value) => (typeof value === 'number' ? String(value) : null),
  };
}

function numberOf(value: string): number | null {
  const found = Number(value);
  return value.trim() !== '' && Number.isFinite(found) ? found : null;
}

/** An attribute for yes or no. The default isn't written, and any unknown word reads as it. */
export function flag(stored: string, fallback: boolean): StoredAttribute {
  const opposite = String(!fallback);
  return {
    stored,
    fallback,
    read: (value) => (value.toLowerCase() === opposite ? !fallback : fallback),
    write: (value) => (value === fallback ? null : opposite),
  };
}

export function writtenAlways(attribute: StoredAttribute): StoredAttribute {
  return { ...attribute, write: String };
}

/** A record is stored as JSON text. One that doesn't pass its check counts as none. */
export function record(stored: string, parse: (value: unknown) => object | null): StoredAttribute {
  return {
    stored,
    fallback: null,
    read: (value) => (value ? parse(value) : null),
    write: (value) => {
      const checked = parse(value);
      return checked && JSON.stringify(checked);
    },
  };
}
