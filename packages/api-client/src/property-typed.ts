/** Brings what people typed, or what was stored as text, into the form of its kind. What it can't read, it leaves. */
import { isRecord, parseJson } from './json';
import { parseMultiValues } from './multi-values';
import {
  checkCanonical,
  type Checked,
  checkNumber,
  invalid,
  isCalendarDate,
  isInstant,
  isKey,
  isListOf,
  valid,
} from './property-canonical';
import type { PropertyField } from './property-fields';

/**
 * A value that can't be read usually comes back valid and unchanged, and `checkCanonical` then
 * refuses it in the words of its kind. An issue is given here only where reading itself fails, so
 * a result without one is not yet fit to store.
 */
export function readTyped(field: PropertyField, value: unknown): Checked<unknown> {
  switch (field.kind) {
    case 'number':
    case 'percent':
      return valid(numberFrom(value));
    case 'boolean':
      return valid(booleanFrom(value));
    case 'person':
      return valid(storedRecord(field, value) ?? (typeof value === 'string' ? { text: value } : value));
    case 'tags':
      return readTags(storedRecord(field, value) ?? value);
    case 'select':
      return readChoices(field, [value], ([id]) => id);
    case 'multi':
      // A list is taken as it is; only a text is split.
      return readChoices(field, typeof value === 'string' ? splitAtLabels(field, value) : value, (ids) => ids);
    case 'currency':
    case 'date':
    case 'checklist':
    case 'file':
    case 'relation':
      return readStored(field, value);
    default:
      return valid(value);
  }
}

function numberFrom(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  // Allows one decimal sign, "." or ",", and an exponent, but no grouping of thousands. "3.5.1"
  // doesn't match and stays a text, which the number check refuses.
  const isNumber = /^[+-]?(?:\d+(?:[.,]\d*)?|[.,]\d+)(?:e[+-]?\d+)?$/i.test(value.trim());
  // Replacing one comma is enough, as the pattern lets through no more. `Number` ignores the
  // blanks around it, so " 3,5 " gives 3.5.
  return isNumber ? Number(value.replace(',', '.')) : value;
}

function booleanFrom(value: unknown): unknown {
  if (typeof value !== 'string' && typeof value !== 'number') return value;
  // Numbers go through the same words, so 0 becomes "0" and then false. Other numbers and words
  // are returned as they came.
  const word = String(value).toLowerCase();
  if (['true', '1', 'sí', 'si'].includes(word)) return true;
  return ['false', '0', 'no'].includes(word) ? false : value;
}

/** Names of people and tags may begin with "{", too: only a text that holds a whole value is read as one. */
function storedRecord(field: PropertyField, value: unknown): unknown {
  if (typeof value !== 'string' || !value.trimStart().startsWith('{')) return undefined;
  const stored = parseJson(value);
  // Undefined makes the caller treat the text as a plain name: "{Ana}" becomes a person with that
  // text, while '{"userId":"u1"}' is read as a record.
  return checkCanonical(field, stored).issue === null ? stored : undefined;
}

function readTags(value: unknown): Checked<unknown> {
  const names = typeof value === 'string' ? parseMultiValues(value) : value;
  // A record with both lists is no array, so it goes on to the canonical check unchanged.
  if (!Array.isArray(names)) return valid(value);
  // Names are not matched with anything here; they all land in `unresolved`.
  return isListOf(names, isKey) ? valid({ ids: [], unresolved: names }) : invalid('Las etiquetas necesitan revisión');
}

function splitAtLabels({ options }: PropertyField, text: string): string[] {
  const labels = options.map(({ label }) => label);
  // Knowing the labels keeps "Red, dark" whole: "Red, dark, Blue, b" gives three names, which lead
  // to r, b and b. The canonical check drops the repeat.
  return parseMultiValues(text, labels);
}

function readChoices(
  field: PropertyField,
  names: unknown,
  valueOf: (ids: readonly string[]) => unknown,
): Checked<unknown> {
  if (!isListOf(names, isText)) return invalid('La selección no es válida');
  const ids = names.map((name) => optionId(field, name));
  // One name without a clear option refuses the whole selection, rather than storing the rest.
  return ids.every(isText) ? valid(valueOf(ids)) : invalid('La opción guardada no está en el catálogo');
}

const isText = (value: unknown): value is string => typeof value === 'string';

/** Undefined for a name that no option has, or that several have. */
function optionId({ options }: PropertyField, name: string): string | undefined {
  const named = options.filter(({ label, aliases }) => label === name || aliases?.includes(name));
  // Labels and aliases go before ids. "Green" fits two options and is given up without trying the
  // ids; "g1" is nobody's label, so it is found by id.
  if (named.length > 0) return named.length === 1 ? named[0]?.id : undefined;
  return options.find(({ id }) => id === name)?.id;
}

function readStored(field: PropertyField, value: unknown): Checked<unknown> {
  // Only a text that begins like a JSON list or record is parsed, so "12,5" and "2024-02-29" are
  // left for the readers of their kinds.
  const isStored = typeof value === 'string' && /^\s*[[{]/.test(value);
  const given = isStored ? parseJson(value) : value;
  if (given === undefined) return invalid('El formato guardado necesita revisión');
  if (field.kind === 'currency') return readAmount(field, given);
  if (field.kind === 'date') return valid(dateFrom(field, given));
  // A single file is wrapped, since files are stored as a list.
  return valid(field.kind === 'file' && isRecord(given) ? [given] : given);
}

function readAmount({ config }: PropertyField, value: unknown): Checked<unknown> {
  if (typeof value === 'object') return valid(value);
  const { value: amount, issue } = checkNumber(numberFrom(value));
  // A bare amount takes the field's currency, or null if it has none: "12,5" in a EUR field gives
  // 12.5 and "EUR". A text such as "doce" is refused as a number, not as money.
  return issue === null ? valid({ amount, currency: config.currency ?? null }) : invalid(issue);
}

function dateFrom({ config }: PropertyField, value: unknown): unknown {
  if (isCalendarDate(value)) return { date: value };
  // The field's zone is only put beside the moment; the change to UTC happens in the canonical
  // check.
  return isInstant(value) ? { instant: value, timeZone: config.timeZone ?? 'UTC' } : value;
}
