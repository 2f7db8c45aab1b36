import { test } from 'vitest';
import { connectToCloud } from '../../testing/cloud-page';
import { walkedSeeds, walkedSteps } from '../settings';

const cloud = await connectToCloud();
const { runAssistantRegistryAction } = await import('@/assistant/actions/registry-runtime');
const { registerRegistryRuntime } = await import('@/workspace/entity-actions/registry-run');
const { walkAssistant } = await import('./walk');

registerRegistryRuntime(runAssistantRegistryAction);

test.each(walkedSeeds(1, 2))(
  'whatever a model does, people keep what is theirs (seed %i)',
  async (seed) => {
    await walkAssistant(cloud, { seed, steps: walkedSteps(8) });
  },
  300_000,
);
