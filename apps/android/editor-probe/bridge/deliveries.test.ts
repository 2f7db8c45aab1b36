import { expect, test } from 'vitest';
import { clearDeliveryReports, deliveries, withDeliveryReports } from './deliveries';

test('a change that comes while a report is on its way is reported by the next one', () => {
  const { pending, undelivered } = deliveries;
  pending.add('a').add('b');
  const sent = withDeliveryReports({ txSeq: 1 });
  expect(sent).toEqual({ txSeq: 1, deliveries: ['a', 'b'] });
  pending.delete('a');
  undelivered.add('a');
  pending.add('c');
  clearDeliveryReports(sent);
  expect(withDeliveryReports({})).toEqual({ deliveries: ['c'], undeliveries: ['a'] });
});
