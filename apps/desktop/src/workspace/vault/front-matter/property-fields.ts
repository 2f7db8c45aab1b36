/**
 * The person's own properties of a vault note, as the fields of a form. A change writes the one key that it is for, and the
 * kind that the person chose for it; one that could lose something is refused, and the file stays as it is.
 */
import { isPropertyFieldKind, parseMultiValues, type PropertyFieldKind } from '@quenvarlis/api-client';
import { isScalar, isSeq } from 'yaml';
import { fieldsOf, nonEmptyTextOr, trimmedText } from '@/domain/unknown-value';
import { type FrontmatterAnalysis, readFrontmatterProperties } from './analysis';
import { requireSafeFrontmatter, setFrontmatterPropertySchema } from './metadata';
import { type FrontmatterPropertyEntry, isReservedName, textOf, type VaultPropertyField } from './property-entries';
import { hasOptions, type PropertyDefinition, propertySchema, type PropertySchema } from './property-schema';
import {
  appendPair,
  changeYaml,
  keyText,
  removePair,
  replacePair,
  replaceValue,
  UnsafeFrontmatterMutationError,
} from './yaml-text';

/**
 * Fields may come along even when safeToMutate is false, namely when only the schema is malformed.
 * A form must look at that flag, not just at readOnly.
 */
export function describeFrontmatterFields(text: string) {
  const { entries, safeToMutate, error } = readFrontmatterProperties(text);
  return { fields: entries.map(({ field }) => field), safeToMutate, error };
}

interface FieldDescription {
  readonly label: string;
  readonly type: PropertyFieldKind;
  readonly options?: readonly string[];
}

/**
 * A fieldKey must come from the same text that is edited. It holds the place of the property, so
 * one from before another change may no longer fit.
 */
export type FrontmatterPropertyOperation =
  | ({ readonly kind: 'add' } & FieldDescription)
  | { readonly kind: 'remove'; readonly fieldKey: string }
  | { readonly kind: 'set'; readonly fieldKey: string; readonly value: string }
  | ({ readonly kind: 'edit'; readonly fieldKey: string } & FieldDescription);

export function editFrontmatterProperty(text: string, operation: FrontmatterPropertyOperation): string {
  const state = requireSafeFrontmatter(text);
  if (operation.kind === 'add') return addField(state, operation);

  const entry = state.entries.find(({ field }) => field.key === operation.fieldKey);
  if (!entry) throw new UnsafeFrontmatterMutationError('The YAML property no longer exists');
  // Goes before the check for read-only fields, because setValue makes that check itself, with a
  // message of its own.
  if (operation.kind === 'set') return setValue(state, entry, operation.value);
  if (entry.field.readOnly) throw new UnsafeFrontmatterMutationError();
  if (operation.kind === 'edit') return editField(state, entry, operation);
  // The kind goes with the property. Otherwise a later property of the same name would take it
  // over.
  return withDefinition(removePair(state, entry.pair), state.propertySchema, entry.field.label, null);
}

function addField(state: FrontmatterAnalysis, description: FieldDescription): string {
  const name = checkedName(state, description.label);
  const added = appendPair(state, name, defaultValue(description));
  // The offsets in the state belong to the old text, so the schema is written by parsing the new
  // one. The old schema can still be handed on, since it is plain data without places.
  return withDefinition(added, state.propertySchema, null, [name, definitionOf(description)]);
}

/** Edits a property's name and kind. Only another kind gives it a new value. */
function editField(state: FrontmatterAnalysis, entry: FrontmatterPropertyEntry, description: FieldDescription): string {
  const { field, pair, kind } = entry;
  const name = checkedName(state, description.label, entry);
  const { type, options } = description;
  let edited: string;
  // A value of one kind may mean nothing in another, so it is replaced by the default. Turning the
  // number 3 into a text field leaves an empty text, under the new name if there is one.
  if (type !== field.type) {
    edited = replacePair(state, pair, defaultValue(description), name);
  } else {
    // The options of a list are its own items, so new options are written as its value. For a
    // choice they live in the schema alone, and the YAML stays as it is until the definition is
    // written.
    const isNewList = kind === 'sequence' && options;
    const valued = isNewList ? setValue(state, entry, JSON.stringify(options)) : state.rebuild(state.yaml);
    // Renaming comes last and parses again, because setting the list may have moved the key.
    edited = name === pair.name ? valued : renameKey(valued, pair.name, name);
  }
  return withDefinition(edited, state.propertySchema, pair.name, [name, definitionOf(description)]);
}

function renameKey(text: string, from: string, to: string): string {
  const state = requireSafeFrontmatter(text);
  const pair = state.pairs.find(({ name }) => name === from);
  if (!pair) throw new UnsafeFrontmatterMutationError();
  // Only the key itself is replaced, so the value keeps its quotes and its comment.
  return changeYaml(state, { from: pair.keyStart, to: pair.keyEnd, text: keyText(to), names: [from, to] });
}

/** Notes with the kind of a property taken away, or given. */
function withDefinition(
  text: string,
  schema: PropertySchema,
  removed: string | null,
  added: readonly [string, PropertyDefinition] | null,
): string {
  // Drops the old name and also what the schema already had for the new one. When Status becomes
  // Stage, an old definition of Stage must not stay beside the new one.
  const others = Object.entries(schema).filter(([name]) => name !== removed && name !== added?.[0]);
  return setFrontmatterPropertySchema(text, propertySchema(added ? [...others, added] : others));
}

function definitionOf({ type, options }: FieldDescription): PropertyDefinition {
  return { type, ...(hasOptions(type) && options && { options }) };
}

/**
 * What a new property starts with. A choice of open and won starts as open, a number as 0, and a
 * boolean as null, which is neither yes nor no.
 */
function defaultValue({ type, options = [] }: FieldDescription): unknown {
  if (type === 'multi') return options;
  if (type === 'select') return options[0] ?? '';
  if (type === 'boolean') return null;
  return isNumeric(type) ? 0 : '';
}

function isNumeric(type: PropertyFieldKind): boolean {
  return type === 'number' || type === 'percent' || type === 'currency';
}

/**
 * Gives the trimmed name, and callers must use that one. Passing the edited entry as own lets a
 * property keep its name; without it, a mere change of kind would count as a duplicate.
 */
function checkedName(state: FrontmatterAnalysis, label: string, own?: FrontmatterPropertyEntry): string {
  const name = label.trim();
  if (name === '' || /[\r\n]/.test(name) || isReservedName(name)) {
    throw new UnsafeFrontmatterMutationError('Invalid YAML property name');
  }
  if (state.entries.some((entry) => entry !== own && entry.field.label === name)) {
    throw new UnsafeFrontmatterMutationError('A YAML property with that name already exists');
  }
  return name;
}

// Values

function setValue(state: FrontmatterAnalysis, entry: FrontmatterPropertyEntry, text: string): string {
  const { field, kind, pair } = entry;
  if (field.readOnly || kind === 'complex') {
    throw new UnsafeFrontmatterMutationError('This YAML property uses syntax that must remain unchanged');
  }
  return replaceValue(state, pair, yamlValue(entry, text));
}

/**
 * Turns the text of a form back into a YAML value. The type of the field decides, and the kind in
 * the file matters only for what is left at the end.
 */
function yamlValue({ field: { type }, kind, pair }: FrontmatterPropertyEntry, text: string): unknown {
  const trimmed = text.trim();
  if (type === 'multi') {
    // Numbers and words like "true" keep their kind.
    const left = isSeq(pair.value) ? pair.value.items.map((item) => (isScalar(item) ? item.value : null)) : [];
    return parseMultiValues(text).map((item) => {
      const known = left.findIndex((old) => textOf(old) === item);
      // An old item is used up once it is matched, so it can't serve twice. With 2 and x in the
      // file, the texts x, 2 and 3 become the string x, the number 2 and the string 3.
      return known < 0 ? item : left.splice(known, 1)[0];
    });
  }
  // Such a text stays a string, exactly as given. As a number it would be refused.
  if (type === 'currency' && trimmed.startsWith('{')) return text;
  if (isNumeric(type)) {
    // Needed before the conversion, because Number gives 0 for an empty text, and a cleared field
    // would turn into a zero.
    if (trimmed === '') return null;
    const number = Number(trimmed);
    if (!Number.isFinite(number)) throw new UnsafeFrontmatterMutationError('Invalid numeric property value');
    return number;
  }
  if (type === 'boolean') {
    if (trimmed === '') return null;
    if (trimmed !== 'true' && trimmed !== 'false') {
      throw new UnsafeFrontmatterMutationError('Invalid boolean property value');
    }
    return trimmed === 'true';
  }
  // A boolean without a fitting schema is shown as a choice of true and false. It goes back as a
  // boolean, not as the word in quotes.
  return kind === 'boolean' ? text === 'true' : text;
}

// Whole lists of fields

/** A field as a note carries it between the cloud and a vault. */
export interface StoredPropertyField extends Omit<VaultPropertyField, 'readOnly'> {
  /** The program's own, not the person's. */
  readonly system: boolean;
}

/** Reads stored fields, without those that are none. */
export function parseFrontmatterPropertyFields(value: unknown): StoredPropertyField[] {
  // Stored data may have any shape. What isn't a list gives no fields, and an element without a
  // key is left out. The rest is repaired: a missing label becomes the key, an unknown type
  // becomes text, and options that aren't strings are dropped.
  if (!Array.isArray(value)) return [];
  return value.flatMap((element: unknown): StoredPropertyField[] => {
    const { key: writtenKey, label, type, value: text, options, system } = fieldsOf(element);
    const key = trimmedText(writtenKey);
    if (key === '') return [];
    return [
      {
        key,
        label: nonEmptyTextOr(label, key),
        type: isPropertyFieldKind(type) ? type : 'text',
        value: typeof text === 'string' ? text : '',
        ...(Array.isArray(options) && { options: options.filter((option) => typeof option === 'string') }),
        system: system === true,
      },
    ];
  });
}

interface ApplyOptions {
  readonly removedLabels?: readonly string[];
  /** Also takes away what the note has a kind for and the fields don't name. */
  readonly replaceSchema?: boolean;
}

/**
 * Removes first, then writes field by field, each step on the text that the last one gave. Any
 * refusal throws, so the caller gets the whole result or none of it.
 */
export function applyFrontmatterProperties(
  text: string,
  fields: readonly Pick<StoredPropertyField, 'label' | 'type' | 'value' | 'options'>[],
  { removedLabels = [], replaceSchema = false }: ApplyOptions = {},
): string {
  const wanted = fields.map((field) => ({ ...field, label: field.label.trim() })).filter(({ label }) => label !== '');
  const names = new Set(wanted.map(({ label }) => label));
  // Compared after trimming, so "Stage" and " Stage " collide. Without this, the second would
  // silently overwrite the first.
  if (names.size < wanted.length) {
    throw new UnsafeFrontmatterMutationError('Duplicate property names cannot be represented safely in YAML');
  }
  const defined = replaceSchema ? Object.keys(requireSafeFrontmatter(text).propertySchema) : [];
  // A name that is also wanted isn't removed. It is edited in place, and so keeps its position in
  // the file.
  const removed = [...removedLabels.map((label) => label.trim()), ...defined].filter((name) => !names.has(name));

  const remove = (changed: string, name: string) => {
    const fieldKey = fieldKeyOf(changed, name);
    // A name may be listed twice, or be gone already; then the text passes through unchanged.
    return fieldKey === undefined ? changed : editFrontmatterProperty(changed, { kind: 'remove', fieldKey });
  };
  const write = (changed: string, { label, type, value, options }: (typeof wanted)[number]) => {
    const description = { label, type, ...(options && { options }) };
    const known = fieldKeyOf(changed, label);
    // First the name and the kind, then the value. A new Stage with the options open and won is
    // added as open, and set to won below.
    const described = editFrontmatterProperty(
      changed,
      known === undefined ? { kind: 'add', ...description } : { kind: 'edit', fieldKey: known, ...description },
    );
    // Asked again, because the edit gave a new text. The value is then read by the kind that was
    // just written, not by the old one.
    const fieldKey = fieldKeyOf(described, label);
    if (fieldKey === undefined) throw new UnsafeFrontmatterMutationError('The YAML property could not be materialized');
    return editFrontmatterProperty(described, { kind: 'set', fieldKey, value });
  };
  return wanted.reduce(write, removed.reduce(remove, text));
}

/**
 * Also undefined when the front matter can't be parsed. Removing then does nothing, but writing
 * tries to add the field and is refused.
 */
function fieldKeyOf(text: string, name: string): string | undefined {
  return readFrontmatterProperties(text).entries.find(({ field }) => field.label === name)?.field.key;
}
