/** What can be wrong with the value of a field. The Spanish texts are the words in which the check itself says it. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each entry holds the English text first and the Spanish one second. The second is more than a
 * translation: `FIELD_ISSUE_KEYS` uses it as its lookup key, so "Escribe un número finito" leads
 * to `fieldIssue.number`. Rewording a Spanish text here without the same change in the check makes
 * the lookup miss. Two entries must not share a Spanish text either, since the later one would
 * replace the earlier in the map.
 */
export const fieldIssueTexts = {
  'fieldIssue.unclear': ['Check the value of this field', 'Revisa el valor de este campo'],
  'fieldIssue.unknownKind': ['This kind of field isn’t known', 'Tipo de campo desconocido'],
  'fieldIssue.tooLong': ['The value is longer than this field allows', 'El valor supera el límite del campo'],
  'fieldIssue.email': ['This isn’t an email address', 'El correo no es válido'],
  'fieldIssue.tel': ['This isn’t a phone number', 'El teléfono no es válido'],
  'fieldIssue.number': ['Enter a number', 'Escribe un número finito'],
  'fieldIssue.percent': ['The percentage is out of range', 'El porcentaje está fuera de su escala'],
  'fieldIssue.boolean': ['Choose Yes or No', 'Elige Sí o No'],
  'fieldIssue.stored': ['The stored form needs a check', 'El formato guardado necesita revisión'],
  'fieldIssue.currency': ['The amount or the currency isn’t valid', 'El importe o la moneda no son válidos'],
  'fieldIssue.timeZone': ['The time zone isn’t valid', 'La zona horaria no es válida'],
  'fieldIssue.date': ['This isn’t a date', 'La fecha no es válida'],
  'fieldIssue.choice': ['This can’t be chosen', 'La selección no es válida'],
  'fieldIssue.option': ['There is no such option', 'La opción guardada no está en el catálogo'],
  'fieldIssue.tags': ['Check the tags', 'Las etiquetas necesitan revisión'],
  'fieldIssue.checklist': ['Check the list', 'La lista necesita revisión'],
  'fieldIssue.checklistIds': ['The list repeats an item', 'La lista repite identificadores'],
  'fieldIssue.file': ['Check the file', 'El archivo necesita revisión'],
  'fieldIssue.relation': ['The link isn’t valid', 'El vínculo no es válido'],
} as const satisfies TextTable;

/**
 * Taken from the table, so a new entry joins the type and the map without further work. `as const`
 * keeps the keys and texts literal, while `satisfies` checks their shape.
 */
type FieldIssueKey = keyof typeof fieldIssueTexts;

/** By the words of the check. */
export const FIELD_ISSUE_KEYS: ReadonlyMap<string, FieldIssueKey> = new Map(
  (Object.keys(fieldIssueTexts) as FieldIssueKey[]).map((key) => [fieldIssueTexts[key][1], key]),
);
