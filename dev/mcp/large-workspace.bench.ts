/** How long an assistant waits in a workspace of 10,000 notes and as many cards, without the time of the network. */
import { createInjectedConnectorDispatch } from '@quenvarlis/connector-core';
import { bench } from 'vitest';
import { cardsOf, flowsOf } from '../cloud/backend/crm/stored-crm';
import { notesOf } from '../cloud/backend/notes/stored-notes';
import { startCloud } from '../cloud/server';
import { backendCaller } from '../testing/backend-caller';

const cloud = await startCloud();
const account = cloud.accounts.add('ana@example.org');
const db = cloud.databaseOf(account);
const common = { userId: '', createdAt: 1 };
const flow = { stages: [{ id: 'new', name: 'New', kind: 'open' }], order: 1, createdAt: 1 } as const;
/**
 * Fifty flows share the cards evenly, 200 each: card 123 goes to flow 23.
 */
const flowIds = Array.from({ length: 50 }, (_, index) => flowsOf(db).insert({ ...flow, name: `Flow ${index}` })._id);
for (let index = 0; index < 10_000; index += 1) {
  // The text is the same in all notes but for the number, which makes some words common and a
  // number rare.
  const content = `La lluvia del día ${index} cae sobre el jardín. `.repeat(20);
  notesOf(db).insert({ ...common, title: `Nota ${index}`, content, contentHash: '' });
  cardsOf(db).insert({ ...common, name: `Cliente ${index}`, flowId: flowIds[index % 50] ?? '', stage: 'new' });
}

const caller = backendCaller(cloud, account);
/** Of an older version, which has the long list alone. */
const older = {
  ...caller,
  // Asks for a function that doesn't exist whenever the name contains CompactPage, and passes
  // other names through. The connector then has to fall back to the long list.
  query: (name: string, args: object) => caller.query(name.replace('CompactPage', 'ThatIsMissing'), args),
};
const { dispatchTool } = createInjectedConnectorDispatch({ caller, api: {} });
const { dispatchTool: dispatchToOlder } = createInjectedConnectorDispatch({ caller: older, api: {} });

// The number singles out few of the 10,000 notes.
bench('a search for a rare word', async () => {
  await dispatchTool('quenvarlis_search_workspace', { query: 'nota 4321' });
});
// The first two words are in every note and the third is in none, so there is much to weigh and no
// full match.
bench('a search for words that are everywhere', async () => {
  await dispatchTool('quenvarlis_search_workspace', { query: 'lluvia jardín perdido' });
});
bench('a page of flows', async () => {
  await dispatchTool('quenvarlis_list_flows_compact', {});
});
// The same tool and input as in the bench before, so the difference is the price of the fallback.
bench('a page of flows from the long list', async () => {
  await dispatchToOlder('quenvarlis_list_flows_compact', {});
});
