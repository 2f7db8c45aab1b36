import { expect, test } from 'vitest';
import { visibleEntityProperties } from './visible-properties';

const definitions = ['note', 'empty', 'gone', 'pin', 'must', 'hidden', 'zeta'].map((id) => ({ id, deletedAt: null }));
const values = [
  { fieldId: 'note', value: 'x', removed: false },
  { fieldId: 'empty', value: '', removed: false },
  { fieldId: 'gone', value: 'x', removed: true },
  { fieldId: 'hidden', value: 'x', removed: false },
  { fieldId: 'zeta', value: 'x', removed: false },
];
const use = { pinned: false, visibility: 'when_set' } as const;
const uses = [
  { ...use, fieldId: 'pin', order: 2, pinned: true },
  { ...use, fieldId: 'must', order: 1, required: true },
  { ...use, fieldId: 'hidden', order: 3, pinned: true, visibility: 'never' } as const,
];

test.each([
  [{}, ['must', 'note', 'zeta'], []],
  [{ showPinned: true }, ['must', 'pin', 'note', 'zeta'], ['pin']],
  [{ showHidden: true, maxPins: 5 }, ['must', 'pin', 'hidden', 'empty', 'note', 'zeta'], ['pin', 'hidden']],
  [{ showHidden: true, maxPins: -1 }, ['must', 'pin', 'hidden', 'empty', 'note', 'zeta'], []],
])('with %j these fields are shown', (options, fields, pinned) => {
  const shown = visibleEntityProperties({ definitions, values, uses }, options);
  const ids = (rows: typeof shown.fields) => rows.map(({ definition }) => definition.id);
  expect([ids(shown.fields), ids(shown.pinned), shown.total]).toEqual([fields, pinned, 4]);
});
