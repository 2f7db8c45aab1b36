/** Checks a value in the one form in which its kind is stored. What is wrong with it is said in the words people read. */
import { fieldsOf, isRecord } from './json';
import { PROPERTY_LIMITS, type PropertyField, type PropertyValue } from './property-fields';
import { isTimeZone } from './time-zone';

/**
 * Tell success by `issue`, not by `value`: an empty field passes with a null value and a null
 * issue.
 */
export type Checked<Value = PropertyValue> =
  | { readonly value: Value | null; readonly issue: null }
  | { readonly value: null; readonly issue: string };

export const valid = <Value>(value: Value) => ({ value, issue: null });
export const invalid = (issue = 'Revisa el valor de este campo') => ({ value: null, issue });

/**
 * Expects the stored form already; typed text goes through `readTyped` first. Records are built
 * anew from the properties they need, so extra ones are dropped, except for files, which are
 * passed on as given.
 */
export function checkCanonical(field: PropertyField, value: unknown): Checked {
  switch (field.kind) {
    case 'text':
    case 'textarea':
      return typeof value === 'string' ? valid(value) : invalid();
    case 'email':
      return checkText(value, isEmail, 'El correo no es válido');
    case 'tel':
      return checkText(value, (text) => /^[\d\s+().#x-]{3,80}$/i.test(text), 'El teléfono no es válido');
    case 'number':
      return checkNumber(value);
    case 'percent':
      // The scale is the upper bound, not a factor: with a scale of 1, 0.5 stays 0.5.
      return checkPercent(value, field.config.percentScale ?? 100);
    case 'boolean':
      return typeof value === 'boolean' ? valid(value) : invalid('Elige Sí o No');
    case 'currency':
      return checkCurrency(fieldsOf(value));
    case 'date':
      return checkDate(fieldsOf(value), field.config.dateMode);
    case 'person':
      return checkPerson(fieldsOf(value));
    case 'select':
      // The single id is wrapped in a list to share the check of "multi". The list has been
      // checked by the time the callback runs, so the default '' is never what gets stored.
      return checkChoice([value], field, ([id = '']) => id);
    case 'multi':
      return checkChoice(value, field, (ids) => ids);
    case 'tags':
      return checkTags(fieldsOf(value));
    case 'checklist':
      return checkChecklist(value);
    case 'file':
      return isListOf(value, isFile) ? valid(value) : invalid('El archivo necesita revisión');
    case 'relation':
      return isListOf(value, isRelation)
        ? valid(value.map(({ type, id }) => ({ type, id })))
        : invalid('El vínculo no es válido');
    default:
      return invalid();
  }
}

/** Whether this can be a key: not empty, and short enough for an id. */
export function isKey(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && value.length <= PROPERTY_LIMITS.key;
}

/**
 * An empty list passes, so kinds that are lists can be stored with nothing in them.
 */
export function isListOf<Item>(value: unknown, isItem: (item: unknown) => item is Item): value is readonly Item[] {
  return Array.isArray(value) && value.length <= PROPERTY_LIMITS.items && value.every(isItem);
}

/**
 * Infinity has to be refused here, since a typed "1e999" matches the number pattern and turns into
 * it.
 */
export function checkNumber(value: unknown): Checked<number> {
  return typeof value === 'number' && Number.isFinite(value) ? valid(value) : invalid('Escribe un número finito');
}

/** A day that the calendar has: "2024-02-29", never "2024-02-30". */
export function isCalendarDate(value: unknown): value is string {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return false;
  const day = new Date(`${value}T00:00:00Z`);
  // An engine may roll "2024-02-30" over to 1 March instead of refusing it; printed back, the day
  // is then "2024-03-01" and no longer matches. The NaN check comes first because `toISOString`
  // throws on an invalid date.
  return !Number.isNaN(day.getTime()) && day.toISOString().startsWith(value);
}

/** A moment that says its offset, so that it is the same everywhere. */
export function isInstant(value: unknown): value is string {
  if (typeof value !== 'string' || !isCalendarDate(value.slice(0, 10))) return false;
  // Without an offset, `Date.parse` would take the time as local and give a different moment on
  // each machine, so "2024-02-29T10:00:00" is refused.
  return /^.{10}T.*(?:Z|[+-]\d{2}:\d{2})$/.test(value) && !Number.isNaN(Date.parse(value));
}

function checkText(value: unknown, isMeant: (text: string) => boolean, issue: string): Checked {
  if (typeof value !== 'string') return invalid();
  // An empty email or phone number passes and stays '', whatever the pattern asks for.
  return value === '' || isMeant(value) ? valid(value) : invalid(issue);
}

/** Something, "@", something, ".", something. A pattern would take minutes over a long text of "@" and ".". */
function isEmail(text: string): boolean {
  const at = text.indexOf('@', 1);
  // The search for the last "." starts one place before the end, so something must follow it. In
  // "ana@example." the only "." is the last character, so none is found and the text is refused.
  return at > 0 && text.lastIndexOf('.', text.length - 2) > at + 1 && !/\s/.test(text);
}

function checkPercent(value: unknown, scale: number): Checked {
  const number = checkNumber(value);
  if (number.value === null) return number;
  // Both ends are included: with a scale of 100, 0 and 100 pass and 120 does not.
  return number.value >= 0 && number.value <= scale ? number : invalid('El porcentaje está fuera de su escala');
}

function checkCurrency({ amount, currency }: Readonly<Record<string, unknown>>): Checked {
  // The currency must be there, if only as null; undefined is refused, and so is "eur" in small
  // letters.
  const isCode = currency === null || (typeof currency === 'string' && /^[A-Z]{3}$/.test(currency));
  const number = checkNumber(amount).value;
  return isCode && number !== null
    ? valid({ amount: number, currency })
    : invalid('El importe o la moneda no son válidos');
}

function checkDate(
  { date, instant, timeZone }: Readonly<Record<string, unknown>>,
  mode: PropertyField['config']['dateMode'],
): Checked {
  // A plain date wins when a record holds both forms. In the mode "instant" it is passed over, and
  // the record then needs a moment and a zone.
  if (isCalendarDate(date) && mode !== 'instant') return valid({ date });
  if (!isInstant(instant) || !isKey(timeZone) || mode === 'date') return invalid('La fecha no es válida');
  if (!isTimeZone(timeZone)) return invalid('La zona horaria no es válida');
  // Moments are stored in UTC whatever offset they came with: "2024-02-29T10:00:00+02:00" becomes
  // "2024-02-29T08:00:00.000Z". The zone is kept beside it, unconverted.
  return valid({ instant: new Date(instant).toISOString(), timeZone });
}

function checkPerson({ userId, text }: Readonly<Record<string, unknown>>): Checked {
  // A user id wins over a text, which is then dropped.
  if (isKey(userId)) return valid({ userId });
  return typeof text === 'string' && text.length <= PROPERTY_LIMITS.text ? valid({ text }) : invalid();
}

function checkChoice(
  ids: unknown,
  { options }: PropertyField,
  valueOf: (ids: readonly string[]) => PropertyValue,
): Checked {
  if (!isListOf(ids, isKey)) return invalid('La selección no es válida');
  const isKnown = ids.every((id) => options.some((option) => option.id === id));
  // Repeated ids are dropped and the first of each keeps its place: r, b, b becomes r, b.
  return isKnown ? valid(valueOf([...new Set(ids)])) : invalid('La opción guardada no está en el catálogo');
}

function checkTags({ ids, unresolved }: Readonly<Record<string, unknown>>): Checked {
  const areLists = isListOf(ids, isKey) && isListOf(unresolved, isKey);
  // Repeats are dropped from `ids` only, and the ids are not compared with the field's options.
  return areLists ? valid({ ids: [...new Set(ids)], unresolved }) : invalid();
}

function checkChecklist(value: unknown): Checked {
  if (!isListOf(value, isChecklistItem)) return invalid('La lista necesita revisión');
  // A repeated id makes the set smaller than the list. Unlike repeated choices, repeated items are
  // refused, as their texts may differ.
  if (new Set(value.map(({ id }) => id)).size < value.length) return invalid('La lista repite identificadores');
  return valid(value.map(({ id, text, checked }) => ({ id, text, checked })));
}

function isChecklistItem(item: unknown): item is { id: string; text: string; checked: boolean } {
  const { id, text, checked } = fieldsOf(item);
  const isText = typeof text === 'string' && text.length <= PROPERTY_LIMITS.text;
  return isKey(id) && isText && typeof checked === 'boolean';
}

function isFile(item: unknown): item is { name: string } {
  if (!isRecord(item)) return false;
  const { name, storageId, url, size } = item;
  const isStored = isKey(storageId) || (typeof url === 'string' && /^(?:https?|blob|file):/.test(url));
  // The size may be left out, but must otherwise be a finite number from 0 up. Anything that is no
  // number counts as -1 and fails.
  return isKey(name) && isStored && (size === undefined || (checkNumber(size).value ?? -1) >= 0);
}

function isRelation(item: unknown): item is { type: 'note' | 'task' | 'lead'; id: string } {
  const { type, id } = fieldsOf(item);
  return (type === 'note' || type === 'task' || type === 'lead') && isKey(id);
}
