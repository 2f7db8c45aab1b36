import { expect, test } from 'vitest';
import { type PropertyField, PROPERTY_FIELD_KINDS, validatePropertyValue } from '@quenvarlis/api-client';
import { FIELD_ISSUE_KEYS } from './field-issue-texts';
import { fieldText } from './own-fields';

const BAD_VALUES = [
  'x'.repeat(20_000),
  '{',
  '[',
  '140',
  'ana',
  '2024-02-30',
  5,
  [1],
  ['Ash'],
  [{}],
  { amount: 1, currency: 'euro' },
  { instant: '2024-02-28T10:00:00Z', timeZone: 'Mars' },
  [
    { id: 'a', text: '', checked: true },
    { id: 'a', text: '', checked: true },
  ],
];

test('whatever is wrong with the value of a field is said in every language', () => {
  const fields: PropertyField[] = [
    ...PROPERTY_FIELD_KINDS.map((kind) => ({ kind, options: [], config: {} })),
    { kind: 'text', legacyType: 'smell', options: [], config: {} },
  ];
  const issues = fields.flatMap((field) => BAD_VALUES.map((value) => validatePropertyValue(field, value).issue));
  const found = new Set(issues.filter((issue) => issue !== null));
  expect([...found].filter((issue) => !FIELD_ISSUE_KEYS.has(issue))).toEqual([]);
  expect(found.size).toBe(FIELD_ISSUE_KEYS.size);
});

test.each([
  ['date', '2027-02-03', '2027-02-03'],
  ['tags', 'one, two', 'one, two'],
  ['person', 'Bo', 'Bo'],
  ['currency', '1234.5', '1234.5'],
  ['select', 'Ash, grey', 'Ash, grey'],
  ['multi', ['Elm', 'Oak'], 'Elm, Oak'],
  ['multi', ['Ash, grey', 'Oak'], 'Ash, grey, Oak'],
  ['text', '{"text":"x"}', '{"text":"x"}'],
] as const)('a value of the kind %s shows as it can be typed: %j', (kind, written, shown) => {
  const options = ['Ash, grey', 'Elm', 'Oak'].map((label, index) => ({ id: `option:${index}`, label }));
  const field = { kind, options, config: {} };
  const { value } = validatePropertyValue(field, written);
  expect(fieldText(field, value, 'en')).toBe(shown);
  expect(validatePropertyValue(field, shown).value).toEqual(value);
});
