/** The largest input that an action takes: an import of 200 Flow cards with every field. */
import { type ActionInput, actionBindingForId } from '@quenvarlis/action-registry';
import { bench } from 'vitest';
import { parseRegisteredActionInput } from './action-input';

/**
 * The note alone is 22 × 500 = 11,000 characters, so 200 cards carry 2.2 million characters of
 * notes.
 */
const card: ActionInput<'flow_cards.import'>['cards'][number] = {
  name: 'Acme Corp',
  flowId: 'flow_123',
  stage: 'stage_new',
  company: 'Acme Corporation',
  phone: '+52 55 1234 5678',
  country: 'MX',
  email: 'hello@example.com',
  address: 'Av. Reforma 100',
  note: 'First call went well. '.repeat(500),
  expectedRevenue: 12_000,
  currency: 'MXN',
  revenueKind: 'recurring',
  billingCadence: 'monthly',
  probability: 40,
  generatedAt: null,
  expectedCloseDate: '2030-01-31',
  tags: Array.from({ length: 12 }, (_, index) => `tag ${index}`),
  source: 'website',
  lostReason: '',
  nextActivity: { type: 'call', summary: 'Call back', note: '', dueAt: '2030-01-02T10:00:00Z' },
};
/**
 * The copies are shallow: the cards share one `tags` array and one `nextActivity`.
 */
const input = { cards: Array.from({ length: 200 }, () => ({ ...card })) };
const { action } = actionBindingForId('flow_cards.import')!;

// The validator is compiled in the first run and kept for the schema, so later runs time the check
// alone. A refused input would throw.
bench('check 200 imported cards', () => {
  parseRegisteredActionInput(action, input);
});
