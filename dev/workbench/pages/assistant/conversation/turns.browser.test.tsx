/** A conversation as the person has it, whichever engine they chose. */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { action } from '@dev/cloud/rest/assistant/conversation';
import { recordingHost } from '@dev/host/recording-host';
import { playedRounds, type PlayedRounds, writtenRound } from '@dev/testing/played-rounds';
import { fieldsOf } from '@/domain/unknown-value';

// Some modules look for the host only while they load.
const host = recordingHost();
window.quenvarlis = host.bridge;

const { connectToCloud } = await import('@dev/testing/cloud-page');
const cloud = await connectToCloud();
const { useSettingsStore } = await import('@/foundation/settings/settings-store');
const { runAssistantRegistryAction } = await import('@/assistant/actions/registry-runtime');
const { registerRegistryRuntime } = await import('@/workspace/entity-actions/registry-run');
const { show } = await import('@dev/testing/show');
const { Cards } = await import('../Cards');
const { Conversation } = await import('./Conversation');

registerRegistryRuntime(runAssistantRegistryAction);

let email: string;
beforeEach(async () => {
  email = `${crypto.randomUUID()}@example.org`;
  await cloud.signIn(email);
  show(
    <>
      <Conversation />
      <Cards />
    </>,
  );
});
afterEach(async () => {
  await cloud.calm();
  useSettingsStore.getState().setAssistantEnginePreference('normal');
});

const tasks = async () => {
  const { tasks: rows = [] } = await cloud.rowsOf(email);
  return rows.map((row) => String(Reflect.get(row, 'title')));
};

async function ask(text: string): Promise<void> {
  await userEvent.fill(page.getByRole('textbox', { name: 'Your request' }), text);
  await userEvent.keyboard('{Enter}');
}

/** As some services do, it counts its calls anew in each turn. */
async function playService(rounds: PlayedRounds): Promise<void> {
  const counted = rounds.map((round) =>
    typeof round === 'string' ? round : round.map((call, index) => ({ ...call, id: `call_${index + 1}` })),
  );
  for (const round of playedRounds(counted)) await cloud.order(round);
}

async function playOwnEngine(rounds: PlayedRounds): Promise<void> {
  const left = [...rounds];
  host.answers.set('assistantRuntimes.chat', (request: unknown) => ({
    text: writtenRound(left.shift() ?? 'Done.', String(fieldsOf(request)['system'])),
  }));
  useSettingsStore.getState().setAssistantModelSelection({ origin: 'codex', modelId: 'small', effortId: 'low' });
}

const create = (title: string) => [action('tasks.create', { title, body: title })];
const card = (title: string) =>
  page.getByLabelText('Proposed changes').getByRole('listitem').filter({ hasText: title });

describe.each([
  ['the service', playService],
  ['an engine of the person’s own', playOwnEngine],
])('with %s', (_, play) => {
  test('Accept makes what its card shows, though another turn was stopped before', async () => {
    await play([create('Water the beans')]);
    await ask('Look after the garden.');
    await expect.element(card('Water the beans')).toBeVisible();
    await userEvent.click(page.getByRole('button', { name: 'Stop' }));
    await cloud.calm();
    await play([create('Pick the peas')]);
    await ask('And the peas?');
    await userEvent.click(card('Pick the peas').getByRole('button', { name: 'Accept' }));
    await expect.element(card('Pick the peas')).toHaveTextContent('Done.');
    await expect.element(page.getByLabelText('Answer', { exact: true }).last()).toHaveTextContent('Done.');
    expect(await tasks()).toEqual(['Pick the peas']);
    await userEvent.click(card('Water the beans').getByRole('button', { name: 'Accept' }));
    await expect.poll(tasks).toEqual(['Pick the peas', 'Water the beans']);
  });

  test('each change that was made is in the chat for other devices before there is an answer', async () => {
    await play([create('Water the beans'), create('Pick the peas')]);
    await ask('Look after the garden.');
    await userEvent.click(card('Water the beans').getByRole('button', { name: 'Accept' }));
    await expect.element(card('Pick the peas')).toBeVisible();
    const chats = async () => JSON.stringify((await cloud.rowsOf(email))['assistantChats']);
    await expect.poll(chats).toMatch(/no answer yet.*Water the beans/);
    await userEvent.click(card('Pick the peas').getByRole('button', { name: 'Accept' }));
    await expect.poll(chats).toMatch(/"text":"Done\."/);
    expect(await chats()).not.toContain('no answer yet');
  });
});
