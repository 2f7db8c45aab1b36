import { expect, test } from 'vitest';
import { type PropertyField, PROPERTY_FIELD_KINDS, validatePropertyValue } from '@quenvarlis/api-client';
import { FIELD_ISSUE_KEYS } from './field-issue-texts';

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
