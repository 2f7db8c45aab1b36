/*
 * Pins down how field values are read, checked and refused. Each row of a table goes through the
 * lenient `validatePropertyValue`, which reads typed text first and then checks the result. The
 * later tests cover the strict `requireValidPropertyValue`, the length limits, definitions made
 * from older fields, and which values count as empty. Expected issues are the very words people
 * read, so rewording one in the source means changing it here as well.
 */
import { expect, test } from 'vitest';
import { requireValidPropertyValue, validatePropertyValue } from './properties';
import {
  fieldFromLegacyProperty,
  hasPropertyValue,
  type PropertyConfig,
  type PropertyField,
  type PropertyFieldKind,
} from './property-fields';

/**
 * Two options share the label "Green", so that name is ambiguous while the id "g1" still picks
 * one. "Red, dark" holds the comma that also separates several values, so splitting has to know
 * the labels.
 */
const options = [
  { id: 'r', label: 'Red, dark', aliases: ['Rojo'] },
  { id: 'b', label: 'Blue' },
  { id: 'g1', label: 'Green' },
  { id: 'g2', label: 'Green' },
];
const field = (kind: PropertyFieldKind, config: PropertyConfig = {}) => ({ kind, options, config });

const NUMBER = 'Escribe un número finito';
const DATE = 'La fecha no es válida';
const MONEY = 'El importe o la moneda no son válidos';
const CHOICE = 'La opción guardada no está en el catálogo';
const LIST = 'La lista necesita revisión';
const FILE = 'El archivo necesita revisión';
const TOO_LONG = 'El valor supera el límite del campo';
const DEFAULT = 'Revisa el valor de este campo';

/**
 * Has just the three properties that a stored checklist item keeps, so it serves both as input and
 * as the expected result.
 */
const item = { id: 'a', text: 'Pan', checked: false };
const long = (length: number) => 'a'.repeat(length);
const onDay = field('date', { dateMode: 'date' });
const atTime = field('date', { dateMode: 'instant', timeZone: 'Europe/Madrid' });
/**
 * The stored form of 10:00 at +02:00: 08:00 in UTC, with milliseconds. UTC is also the zone a date
 * gets when its field names none.
 */
const noon = { instant: '2024-02-29T08:00:00.000Z', timeZone: 'UTC' };

/**
 * Rows with an issue give undefined as the canonical value; the defaults in the loop below turn
 * that into the null that a refusal returns.
 */
const CASES: readonly [PropertyField, given: unknown, canonical: unknown, issue?: string][] = [
  [field('text'), '', ''],
  [field('email'), 'ana@example.org', 'ana@example.org'],
  [field('tel'), '+34 (600) 10-20 x5', '+34 (600) 10-20 x5'],
  [field('number'), '', null],
  [field('number'), ' 3,5 ', 3.5],
  [field('number'), '1e3', 1_000],
  [field('percent'), '-0.5e0', undefined, 'El porcentaje está fuera de su escala'],
  [field('percent', { percentScale: 1 }), 0.5, 0.5],
  [field('boolean'), 'Sí', true],
  [field('boolean'), 0, false],
  [field('currency', { currency: 'EUR' }), '12,5', { amount: 12.5, currency: 'EUR' }],
  [field('currency'), '{"amount":2,"currency":"USD","x":1}', { amount: 2, currency: 'USD' }],
  [field('date'), '2024-02-29', { date: '2024-02-29' }],
  [field('date'), '2024-02-29T10:00:00+02:00', noon],
  [atTime, '2024-02-29T08:00Z', { ...noon, timeZone: 'Europe/Madrid' }],
  [field('person'), 'Ana', { text: 'Ana' }],
  [field('person'), '{"userId":"u1"}', { userId: 'u1' }],
  [field('person'), '{Ana}', { text: '{Ana}' }],
  [field('select'), 'Rojo', 'r'],
  [field('select'), 'g1', 'g1'],
  [field('multi'), 'Red, dark, Blue, b', ['r', 'b']],
  [field('tags'), 'sol, mar', { ids: [], unresolved: ['sol', 'mar'] }],
  [field('tags'), { ids: ['t', 't'], unresolved: [] }, { ids: ['t'], unresolved: [] }],
  [field('checklist'), [{ ...item, extra: 1 }], [item]],
  [field('file'), { name: 'a', url: 'blob:x' }, [{ name: 'a', url: 'blob:x' }]],
  [field('relation'), '[{"type":"note","id":"n"}]', [{ type: 'note', id: 'n' }]],

  [field('text'), 5, undefined, DEFAULT],
  [field('text'), long(16_385), undefined, TOO_LONG],
  [field('email'), 'ana@example.', undefined, 'El correo no es válido'],
  [field('email'), '@.'.repeat(8_000) + ' ', undefined, 'El correo no es válido'],
  [field('tel'), '12', undefined, 'El teléfono no es válido'],
  [field('number'), '3.5.1', undefined, NUMBER],
  [field('number'), '1e999', undefined, NUMBER],
  [field('percent'), 120, undefined, 'El porcentaje está fuera de su escala'],
  [field('boolean'), 'yes', undefined, 'Elige Sí o No'],
  [field('currency'), 'doce', undefined, NUMBER],
  [field('currency'), { amount: 1, currency: 'eur' }, undefined, MONEY],
  [field('date'), '2024-02-30', undefined, DATE],
  [field('date'), '2024-02-29T10:00:00', undefined, DATE],
  [onDay, '2024-02-29T10:00:00+02:00', undefined, DATE],
  [atTime, '2024-02-29', undefined, DATE],
  [field('date'), { ...noon, timeZone: 'Marte' }, undefined, 'La zona horaria no es válida'],
  [field('select'), 'Green', undefined, CHOICE],
  [field('multi'), [5], undefined, 'La selección no es válida'],
  [field('tags'), [''], undefined, 'Las etiquetas necesitan revisión'],
  [field('checklist'), '[{', undefined, 'El formato guardado necesita revisión'],
  [field('checklist'), [{ id: 'a' }], undefined, LIST],
  [field('checklist'), [item, item], undefined, 'La lista repite identificadores'],
  [field('file'), [{ name: 'a', url: 'javascript:x' }], undefined, FILE],
  [field('file'), [{ name: 'a', storageId: 's', size: -1 }], undefined, FILE],
  [field('relation'), [{ type: 'folder', id: 'n' }], undefined, 'El vínculo no es válido'],
  [{ ...field('text'), legacyType: 'rating' }, '5', undefined, 'Tipo de campo desconocido'],
];

for (const [given, value, canonical = null, issue = null] of CASES) {
  // The title is cut because some rows hold values of more than 16,000 characters.
  test(`a field "${given.kind}" reads ${JSON.stringify(value).slice(0, 60)}`, () => {
    expect(validatePropertyValue(given, value)).toEqual({ value: canonical, issue, raw: value });
  });
}

// Nothing is read from typed text here: "3.5" is refused for a number although the lenient check
// accepts it.
test('what is stored needs the form of its kind, and has a longest length', () => {
  expect(requireValidPropertyValue(field('number'), 3.5)).toBe(3.5);
  // Undefined passes as null for a field of any known kind, because that is settled before the
  // kind's own check.
  expect(requireValidPropertyValue(field('number'), undefined)).toBe(null);
  // "Blue" is a label and not the id "b", and "sol" is not a record of two lists. Each checklist
  // text of 16,000 characters fits the limit of 16,384, but the three together exceed the 32,768
  // allowed for a whole value.
  const refused = [
    [field('number'), '3.5', NUMBER],
    [field('select'), 'Blue', CHOICE],
    [field('tags'), 'sol', DEFAULT],
    [
      field('checklist'),
      Array.from({ length: 3 }, (_, id) => ({ ...item, id: `${id}`, text: long(16_000) })),
      TOO_LONG,
    ],
  ] as const;
  for (const [given, value, issue] of refused) expect(() => requireValidPropertyValue(given, value)).toThrow(issue);
});

test('only a kind that is stored as JSON may be longer than a text', () => {
  // About 20,000 characters as JSON: over the limit for one text, under the doubled limit for a
  // stored value.
  const list = Array.from({ length: 2 }, (_, id) => ({ ...item, id: `${id}`, text: long(10_000) }));
  const text = JSON.stringify(list);
  expect(validatePropertyValue(field('checklist'), text).value).toEqual(list);
  const broken = text.slice(0, -1);
  // A textarea never gets the doubled limit. JSON that breaks off is reported as too long, not as
  // a bad format, since a long text counts only if it parses and passes. The added blanks bring
  // the text itself above 32,768, though the list in it would fit.
  for (const [kind, value] of [
    ['textarea', text],
    ['checklist', broken],
    ['checklist', text + ' '.repeat(16_000)],
  ] as const) {
    expect(validatePropertyValue(field(kind), value)).toEqual({ value: null, issue: TOO_LONG, raw: value });
  }
});

test('a field of an older note becomes one with a definition', () => {
  const legacy = { key: 'color', type: 'select', options: ['Rojo', 'Azul'] };
  const made = fieldFromLegacyProperty('folder', 'f1', legacy, 2);
  // The id is the JSON of owner kind, owner id, key and ordinal. No label was given, so the key
  // stands in for it.
  expect(made).toMatchObject({ id: '["folder","f1","color",2]', label: 'color', kind: 'select' });
  // Option ids come from positions counted from 0, so the second option is "option:1".
  expect(validatePropertyValue(made, 'Azul').value).toBe('option:1');
  const unknown = fieldFromLegacyProperty('folder', 'f1', { key: 'stars', type: 'rating' });
  // The made field has the kind "text", which would accept "5"; the type kept beside it is what
  // causes the refusal.
  expect(validatePropertyValue(unknown, '5').issue).toBe('Tipo de campo desconocido');
});

test('an empty value is none, and 0 is one', () => {
  // A value of tags is empty only when both of its lists are.
  const empty = [null, undefined, '', [], { ids: [], unresolved: [] }];
  // `{ text: '' }` counts as a value although a bare empty string does not: records without `ids`
  // are not looked into.
  const full = [0, false, ['a'], { ids: [], unresolved: ['x'] }, { text: '' }];
  expect(empty.filter(hasPropertyValue)).toEqual([]);
  expect(full.filter(hasPropertyValue)).toEqual(full);
});
