import { expect, test } from 'vitest';
import { setAccountSession } from '@/foundation/account/account-session';
import { useGraphViewStore } from './graph-view';

const graph = useGraphViewStore.getState;

test('each account finds the graph as it left it', async () => {
  const signIn = (ownerId: string) => setAccountSession({ ownerId, token: ownerId });
  await signIn('ana');
  graph().setSource('vault:trips');
  graph().setLayout('hierarchy');
  graph().setSourceCounts({ ...graph().sourceCounts, notes: 12 });
  await signIn('ben');
  expect(graph()).toMatchObject({ source: 'all', layout: 'network', sourceCounts: { notes: 0 } });
  await signIn('ana');
  expect(graph()).toMatchObject({ source: 'vault:trips', mode: 'all', layout: 'hierarchy' });
});
