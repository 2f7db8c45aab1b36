import { expect, test } from 'vitest';
import { helpers } from '@dev/cloud/rest/assistant/conversations/list';
import { connectToCloud } from '@dev/testing/cloud-page';
import { fieldsOf } from '@/domain/unknown-value';
import type { AgentStep } from './agent-types';

const cloud = await connectToCloud();
const { runAgentTurn } = await import('./run-agent-turn');
const { runAssistantRegistryAction } = await import('../actions/registry-runtime');
const { documentsBackend } = await import('@/workspace/notes/documents-backend');
const { registerRegistryRuntime } = await import('@/workspace/entity-actions/registry-run');

registerRegistryRuntime(runAssistantRegistryAction);
await cloud.signIn('ana@example.org');

const TURN = '/v1/assistant/agent-turn';

const sent = async () => {
  const requests = await cloud.requests();
  return requests.filter(({ call }) => call === TURN).map(({ body }) => fieldsOf(JSON.parse(body)));
};

test('six questions are looked into side by side, and the answer names what each found', async () => {
  for (const bed of [1, 2, 3, 4, 6])
    await documentsBackend.create({ title: `Bed ${bed}`, content: `This is bed ${bed}.` });
  const steps: AgentStep[] = [];
  const turn = await runAgentTurn({
    system: 'Help.',
    instruction: helpers.sixBeds.request,
    approvalMode: 'full',
    onStep: (step) => steps.push(step),
  });
  const lines = turn.text.split('\n');
  for (const bed of [1, 2, 3, 4]) expect(lines[bed - 1]).toContain(`note "Bed ${bed}"`);
  expect(lines[4]).toContain('Nobody knows');
  expect(lines[5]).toContain('I may not archive it');
  expect(await documentsBackend.listArchived()).toEqual([]);
  const rounds = (await sent()).map(({ diagnostic_round: round }) => round);
  expect(rounds.slice(0, 7)).toEqual([1, 1, 1, 1, 1, 1, 1]);
  expect(turn.found?.map(({ label }) => label)).toEqual(expect.arrayContaining(['Bed 1', 'Bed 4']));
  expect([turn.rounds, turn.providerResponses.length]).toEqual([2, 2 + 4 * 2 + 3]);
  const ids = steps.flatMap((step) => (step.type === 'action_started' ? [step.callId] : []));
  expect(new Set(ids).size).toBe(ids.length);
});
