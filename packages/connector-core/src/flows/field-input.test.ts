/*
 * Checks `coerceFieldInput` against a table of things a person might say for a field. Where a row
 * expects a value, the stored form is sent on through `presentFieldValue`, so writing and showing
 * are tested as a pair. Where it expects a pattern, the input must be refused with words that
 * match. The same table proves that no kind of field was forgotten, and the last test follows the
 * ids of a checklist through a second write. Fields are built with `readDefinition` from a plain
 * row, so no backend is needed.
 */
import { PROPERTY_FIELD_KINDS, type PropertyFieldKind } from '@quenvarlis/api-client';
import { expect, test } from 'vitest';
import { coerceFieldInput } from './field-input';
import { readDefinition } from './field-rows';
import { presentFieldValue } from './shown-values';

/**
 * `me` is what " Me " resolves to. `tagNames` leads from id to name, which lets the rows below
 * name a tag either as "rain" or as "t2".
 */
const context = {
  me: 'ana',
  tagNames: new Map([
    ['t1', 'Rain'],
    ['t2', 'Snow'],
  ]),
};
/**
 * "Old" is there to be refused as retired. "Twin" and "twin" differ in case alone: either one is
 * found when written exactly, while "TWIN" fits both and must be refused.
 */
const options = [
  { id: 'a', label: 'High' },
  { id: 'b', label: 'Low' },
  { id: 'c', label: 'Old', retired: true },
  { id: 'd', label: 'Twin' },
  { id: 'e', label: 'twin' },
];

/**
 * The options are given to kinds without choices as well, which keeps one builder enough for the
 * whole table.
 */
function fieldOf(kind: PropertyFieldKind, config: object = {}) {
  return readDefinition({ _id: 'f', key: 'f', label: 'It', kind, options, config, revision: 1, deletedAt: null });
}

const DAY = '2027-01-31';
/**
 * The same day with a time. Rows with `dateMode: 'instant'` accept this one and refuse the bare
 * day.
 */
const NOON = `${DAY}T12:00:00.000Z`;

/** What a person would say of a field of each kind, and what then stands there; or how the answer shows to write it. */
const SAID: readonly (readonly [PropertyFieldKind, unknown, unknown, object?])[] = [
  ['text', 'Blue', 'Blue'],
  ['text', 42, '42'],
  ['textarea', true, 'true'],
  ['tel', 600112233, '600112233'],
  ['tel', 'my mobile', /^"It" \(tel\) does not accept that value: El teléfono no es válido\. Send a text such as/],
  ['email', 'ana@example.org', 'ana@example.org'],
  ['email', 'ana', /\(email\) does not accept/],
  ['date', DAY, DAY],
  ['date', 'next Friday', /takes a date as YYYY-MM-DD\.$/],
  ['date', NOON, NOON, { dateMode: 'instant' }],
  ['date', DAY, /such as 2026-01-31T15:00:00Z\.$/, { dateMode: 'instant' }],
  ['tags', 'rain', ['Rain']],
  ['tags', ['Rain', 't2', ' RAIN '], ['Rain', 'Snow']],
  ['tags', ['Rain', 'Hail', 5], /Not found: Hail, 5\. Create them with/],
  ['number', 1_500, 1_500],
  ['number', '1,500', /Send 1500, not "1,500"/],
  ['percent', 45, 45],
  ['percent', 140, /\(percent\) does not accept/],
  ['currency', 1_500, { amount: 1_500, currency: 'MXN' }, { currency: 'MXN' }],
  ['currency', { amount: 9, currency: 'USD' }, { amount: 9, currency: 'USD' }, { currency: 'MXN' }],
  ['currency', { amount: '1,500' }, /Send 1500, not/],
  ['currency', { amount: 9, currency: 'pesos' }, /\(currency\) does not accept/],
  ['person', ' Me ', 'me'],
  ['person', 'Laura Gómez', 'Laura Gómez'],
  ['person', 'Another account', /already holds another account\. Leave it out/],
  ['person', { userId: 'ben' }, /takes "me" for the user's own account/],
  ['select', 'high', 'High'],
  ['select', 'Twin', 'Twin'],
  ['select', 'TWIN', /has 2 choices named "Twin"/],
  ['select', 'Old', /no such choice\. Its choices are: High, Low, Twin, twin\./],
  ['multi', 'High', ['High']],
  ['multi', ['low', 'High'], ['Low', 'High']],
  ['multi', ['Middle'], /no such choice/],
  [
    'checklist',
    ['Call', { text: 'Pay', checked: true }],
    [
      { text: 'Call', checked: false },
      { text: 'Pay', checked: true },
    ],
  ],
  ['checklist', 'Call', /takes an array of items/],
  ['file', 'plan.pdf', /The user attaches them on the card/],
  ['boolean', 'sí', true],
  ['boolean', 'perhaps', /\(boolean\) does not accept/],
  ['relation', [{ type: 'note', id: 'n1' }], [{ type: 'note', id: 'n1' }]],
  ['relation', 'the plan', /\(relation\) does not accept/],
];

// Turned into objects so that `$kind` and `$said` can fill in the title of each test.
test.each(SAID.map(([kind, said, expected, config]) => ({ kind, said, expected, config })))('$kind: $said', (one) => {
  const { kind, said, expected, config } = one;
  const field = fieldOf(kind, config);
  // Wrapped in a function because `toThrow` has to make the call itself. The card holds null here,
  // so no retired choice is let through for being held.
  const take = () => coerceFieldInput(field, said, context, null);
  if (expected instanceof RegExp) expect(take).toThrow(expected);
  else expect(presentFieldValue(field, take(), context)).toEqual(expected);
});

test('every kind of field is tried, and can be emptied', () => {
  // A kind that is added to the client without a row in the table makes this fail.
  expect(new Set(SAID.map(([kind]) => kind))).toEqual(new Set(PROPERTY_FIELD_KINDS));
  // This includes 'file', which refuses any other input: null has to be answered before the kind
  // is looked at.
  const emptied = PROPERTY_FIELD_KINDS.map((kind) => coerceFieldInput(fieldOf(kind), null, context, null));
  expect(new Set(emptied)).toEqual(new Set([null]));
});

test('a checklist that is sent again keeps the ids of its ticks', () => {
  const field = fieldOf('checklist');
  // "Call" stands there twice on purpose: equal texts must still get ids of their own.
  const first = coerceFieldInput(field, ['Call', 'Pay', 'Call'], context, null) as readonly { id: string }[];
  const ids = first.map(({ id }) => id);
  const again = coerceFieldInput(field, ['New', 'Call', 'Call', { text: 'Pay', checked: true }], context, first);
  // The first write gave ids 0, 1 and 2 to Call, Pay and Call. The two calls get 0 and 2 back in
  // their old order, and Pay keeps 1 although it has moved and is now checked.
  expect(again).toMatchObject([{}, { id: ids[0] }, { id: ids[2] }, { id: ids[1], checked: true }]);
  // Four different ids also prove that "New" did not take over one that was in use.
  expect(new Set((again as typeof first).map(({ id }) => id)).size).toBe(4);
});
