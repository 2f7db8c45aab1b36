/**
 * Says whether a value fits its field, and gives it in the one form in which that kind is stored. Nothing here throws but
 * `requireValidPropertyValue`.
 */
import { parseJson } from './json';
import { checkCanonical, type Checked, invalid, valid } from './property-canonical';
import { isPropertyFieldKind, PROPERTY_LIMITS, type PropertyField, type PropertyValue } from './property-fields';
import { readTyped } from './property-typed';

export interface PropertyValidation {
  readonly value: PropertyValue | null;
  /** What is wrong, in the words people read. */
  readonly issue: string | null;
  /** The value as it was given. */
  readonly raw: unknown;
}

/** Unless `lenient` is false, also reads what people typed, and what was stored as text. */
export function validatePropertyValue(field: PropertyField, value: unknown, lenient = true): PropertyValidation {
  return { ...check(field, value, lenient), raw: value ?? null };
}

/** Throws what is wrong with a value that is about to be stored. For the form of a field. */
export function requireValidPropertyValue(field: PropertyField, value: unknown): PropertyValue | null {
  const { value: canonical, issue } = checkStored(field, value);
  if (issue !== null) throw new Error(issue);
  return canonical;
}

const LONGEST_STORED = 2 * PROPERTY_LIMITS.text;
const TOO_LONG = 'El valor supera el límite del campo';

/** Their values may be longer as text than any single text in them. */
const STORED_AS_JSON = new Set(['currency', 'date', 'person', 'tags', 'checklist', 'file', 'relation']);

function check(field: PropertyField, value: unknown, lenient: boolean): Checked {
  const { kind, legacyType } = field;
  if (legacyType !== undefined && !isPropertyFieldKind(legacyType)) return invalid('Tipo de campo desconocido');
  if (value == null) return valid(null);
  if (typeof value === 'string' && value.length > PROPERTY_LIMITS.text) {
    const mayBeStored = lenient && STORED_AS_JSON.has(kind) && value.length <= LONGEST_STORED;
    const stored = mayBeStored ? checkStored(field, parseJson(value) ?? value) : invalid();
    return stored.issue === null ? stored : invalid(TOO_LONG);
  }
  if (!lenient) return checkCanonical(field, value);
  const isText = kind === 'text' || kind === 'textarea' || kind === 'tel' || kind === 'email';
  if (value === '' && !isText) return valid(null);
  const typed = readTyped(field, value);
  return typed.issue === null ? checkCanonical(field, typed.value) : typed;
}

function checkStored(field: PropertyField, value: unknown): Checked {
  const checked = check(field, value, false);
  return JSON.stringify(checked.value).length > LONGEST_STORED ? invalid(TOO_LONG) : checked;
}
