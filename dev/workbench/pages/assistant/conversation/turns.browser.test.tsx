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
const { attachFiles } = await import('@/window/conversation/chat-files');
const { assistantDraftKey } = await import('@/assistant/conversation/note-chat/storage-keys');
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

interface PlayedEngine {
  /** What it says to the next requests. */
  play(rounds: PlayedRounds): Promise<void>;
  /** It fails once. */
  fail(): Promise<void>;
  /** The latest request. */
  told(): Promise<string>;
}

const TURN = '/v1/assistant/agent-turn';

const service: PlayedEngine = {
  async play(rounds) {
    // As some services do, it counts its calls anew in each turn.
    const counted = rounds.map((round) =>
      typeof round === 'string' ? round : round.map((call, index) => ({ ...call, id: `call_${index + 1}` })),
    );
    await cloud.calm();
    for (const round of playedRounds(counted)) await cloud.order(round);
  },
  async fail() {
    await cloud.order({ call: TURN, status: 503, body: {} });
  },
  async told() {
    return (await cloud.requests()).findLast(({ call }) => call === TURN)?.body ?? '';
  },
};

const chooseOwnEngine = () =>
  useSettingsStore.getState().setAssistantModelSelection({ origin: 'codex', modelId: 'small', effortId: 'low' });

const ownEngine: PlayedEngine = {
  async play(rounds) {
    const left = [...rounds];
    host.answers.set('assistantRuntimes.chat', (request: unknown) => ({
      text: writtenRound(left.shift() ?? 'Done.', String(fieldsOf(request)['system'])),
    }));
    chooseOwnEngine();
  },
  async fail() {
    host.answers.set('assistantRuntimes.chat', () => {
      throw new Error('It is out of order.');
    });
    chooseOwnEngine();
  },
  async told() {
    return JSON.stringify(host.calls.findLast(({ member }) => member === 'assistantRuntimes.chat')?.input);
  },
};

const create = (title: string) => [action('tasks.create', { title, body: title })];
const card = (title: string) =>
  page.getByLabelText('Proposed changes').getByRole('listitem').filter({ hasText: title });

const answered = (text: string) =>
  expect.element(page.getByLabelText('Answer', { exact: true }).last()).toHaveTextContent(text);

describe.each([
  ['the service', service],
  ['an engine of the person’s own', ownEngine],
])('with %s', (_, { play, fail, told }) => {
  test('Accept makes what its card shows, though another turn was stopped before', async () => {
    await play([create('Water the beans')]);
    await ask('Look after the garden.');
    await expect.element(card('Water the beans')).toBeVisible();
    await userEvent.click(page.getByRole('button', { name: 'Stop' }));
    await play([create('Pick the peas')]);
    await ask('And the peas?');
    await userEvent.click(card('Pick the peas').getByRole('button', { name: 'Accept' }));
    await expect.element(card('Pick the peas')).toHaveTextContent('Done.');
    await answered('Done.');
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

  test('a picture goes along until its request has an answer, and what was said stays known', async () => {
    await attachFiles([new File(['bean'], 'bean.png', { type: 'image/png' })]);
    const picture = `data:image/png;base64,${btoa('bean')}`;
    await fail();
    await ask('What is on it?');
    await expect.element(page.getByRole('alert')).toBeVisible();
    expect(await told()).toContain(picture);
    await play(['A bean.']);
    await ask('Once more.');
    await answered('A bean.');
    expect(await told()).toContain(picture);
    await play(['It grows.']);
    await ask('And then?');
    await answered('It grows.');
    expect(await told()).not.toContain(picture);
    expect(await told()).toMatch(/What is on it\?.*A bean\./);
  });

  test('what the person adds isn’t lost when the window ends before the turn has heard it', async () => {
    const stored = () => localStorage.getItem(assistantDraftKey('workspace'));
    await play([create('Water the beans')]);
    await ask('Look after the garden.');
    await expect.element(card('Water the beans')).toBeVisible();
    await ask('And the leeks?');
    expect(stored()).toBe('And the leeks?');
    await expect.element(page.getByRole('textbox', { name: 'Your request' })).toHaveValue('');
    await userEvent.click(card('Water the beans').getByRole('button', { name: 'Accept' }));
    await answered('Done.');
    expect(await told()).toContain('And the leeks?');
    expect(stored()).toBeNull();
  });
});

test('of two changes that a turn waits for, the first that is accepted says so until the other is decided', async () => {
  await service.play([[...create('Water the beans'), ...create('Pick the peas')]]);
  await ask('Look after the garden.');
  await userEvent.click(card('Water the beans').getByRole('button', { name: 'Accept' }));
  await expect.element(card('Water the beans')).toHaveTextContent('once you have decided on the others');
  await userEvent.click(card('Pick the peas').getByRole('button', { name: 'Decline' }));
  await expect.element(card('Water the beans')).toHaveTextContent('Done.');
  expect(await tasks()).toEqual(['Water the beans']);
});
