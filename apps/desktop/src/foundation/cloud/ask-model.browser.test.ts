import { expect, test } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';

const cloud = await connectToCloud();
const { useSettingsStore } = await import('@/foundation/settings/settings-store');
const { askModel, registerModel } = await import('./ask-model');

const question = { instructions: 'You name notes.', prompt: 'Beans, peas' };
const engines = async () => {
  const asked = (await cloud.requests()).filter(({ call }) => call === '/v1/assistant/chat');
  return asked.map(({ body }) => JSON.parse(body).engine);
};

test('a question goes to the engine that the person has chosen, and to the cloud for none of their own', async () => {
  await cloud.signIn('ana@example.org');
  const { setAssistantEnginePreference } = useSettingsStore.getState();
  expect(await askModel(question)).not.toBe('');
  setAssistantEnginePreference('deep');
  await askModel(question);
  setAssistantEnginePreference('codex');
  await expect(askModel(question)).rejects.toThrow('codex');
  expect(await engines()).toEqual(['normal', 'deep']);

  registerModel(async ({ prompt }) => `Garden: ${prompt}`);
  expect(await askModel(question)).toBe('Garden: Beans, peas');
  expect(await engines()).toHaveLength(2);
});
