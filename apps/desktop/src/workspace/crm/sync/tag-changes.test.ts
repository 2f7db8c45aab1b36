/*
 * Checks that tags match whatever their case and outer spaces, that renaming onto a present tag
 * drops the old one, and that colour markers stay.
 */
import { expect, test } from 'vitest';
import { applyTagChanges } from './tag-changes';

const rename = { kind: 'rename', from: 'sales', to: 'Leads' };

test.each([
  [['Sales', 'color:red'], rename, ['Leads', 'color:red']],
  [['Sales', ' leads '], rename, [' leads ']],
  [['color:sales'], { kind: 'delete', from: 'color:sales' }, ['color:sales']],
  [['a', 'Sales', 'b'], { kind: 'delete', from: 'SALES ' }, ['a', 'b']],
])('%j after %j', (tags, change, expected) => expect(applyTagChanges(tags, [change])).toEqual(expected));

test('tags that a change doesn’t touch stay the same list', () => {
  const tags = ['Sales'];
  // A rename that differs only in case or spaces counts as none.
  expect(
    applyTagChanges(tags, [
      { kind: 'rename', from: 'sales', to: ' SALES' },
      { kind: 'delete', from: 'x' },
    ]),
  ).toBe(tags);
});
