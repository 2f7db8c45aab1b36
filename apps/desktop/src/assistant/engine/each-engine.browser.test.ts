/** What holds for a turn, whichever engine answers it. */
import { afterAll, afterEach, beforeEach, describe, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { action, call, written } from '@dev/cloud/rest/assistant/conversation';
import { answerForAssistant } from '@dev/host/assistant/bridge';
import { hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import { connectToCloud } from '@dev/testing/cloud-page';
import { playedRounds, type PlayedRounds, writtenRound } from '@dev/testing/played-rounds';
import type {
  AgentMessage,
  AgentStep,
  AgentTool,
  AgentTurnOptions,
  AgentTurnResult,
  ProposedAction,
} from '../calls/agent-types';

const cloud = await connectToCloud();
const { url } = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(url));
const host = recordingHost();
Object.assign(window, { quenvarlis: host.bridge });

/** The addresses about which the person was asked. They say no. */
let asked: string[] = [];
answerForAssistant(host, hostProcess(url), async (_, message) => {
  asked.push(message);
  return false;
});

const { useNotificationsStore } = await import('@/foundation/failures/notifications');
const { addressesOfChat } = await import('../tools/given-addresses');
const { runAssistantRegistryAction } = await import('../actions/registry-runtime');
const { installApprovalPrompt } = await import('../approval/approval');
const { registerRegistryRuntime } = await import('@/workspace/entity-actions/registry-run');
const { functionTool } = await import('../tools/function-tool');
const { registerSteeringSource } = await import('../turn/steering');
const { resumeHistoryFromTrace } = await import('../turn/turn-trace');
const { runAgentTurn } = await import('../turn/run-agent-turn');
const { withTextEngine } = await import('./text-tool-protocol');

registerRegistryRuntime(runAssistantRegistryAction);

let email: string;
beforeEach(async () => {
  email = `${crypto.randomUUID()}@example.org`;
  await cloud.signIn(email);
  asked = [];
});
const ends: (() => void)[] = [];
afterEach(async () => {
  for (const end of ends.splice(0)) end();
  await cloud.calm();
});

const tasks = async () => {
  const { tasks: rows = [] } = await cloud.rowsOf(email);
  return rows.map((row) => String(Reflect.get(row, 'title'))).toSorted();
};

/** Answers a turn with these rounds, and gives what it was sent in each. */
interface Played {
  readonly result: AgentTurnResult;
  readonly told: readonly string[];
}
type Play = (rounds: PlayedRounds, options?: Partial<AgentTurnOptions>) => Promise<Played>;

const TURN = { system: 'Help.', instruction: 'What is there to do?' };

const throughService: Play = async (rounds, options) => {
  const sent = async () => (await cloud.requests()).filter(({ call }) => call === '/v1/assistant/agent-turn');
  const before = (await sent()).length;
  for (const round of playedRounds(rounds)) await cloud.order(round);
  const result = await runAgentTurn({ ...TURN, ...options });
  return { result, told: (await sent()).slice(before).map(({ body }) => body) };
};

const throughOwnEngine: Play = async (rounds, options) => {
  const told: string[] = [];
  const turn = withTextEngine({ ...TURN, ...options }, async (system, prompt, { attachments } = {}) => {
    told.push(JSON.stringify([prompt, attachments]));
    return { text: writtenRound(rounds[told.length - 1] ?? 'Done.', system) };
  });
  return { result: await runAgentTurn(turn), told };
};

const create = (title: string) => [action('tasks.create', { title, body: title })] as const;
const open = (address: string) => [action('web.fetch', { url: address })];

function answerCards(decision: 'approve' | 'decline'): readonly ProposedAction[] {
  const cards: ProposedAction[] = [];
  const end = installApprovalPrompt(async (_, proposals) => {
    cards.push(...proposals);
    return proposals.map(() => decision);
  });
  ends.push(end);
  return cards;
}

describe.each([
  ['the service', throughService],
  ['an engine of the person’s own', throughOwnEngine],
])('%s', (_, play) => {
  test('makes what the person accepts, and hears of what they decline', async () => {
    const cards = answerCards('decline');
    const { told } = await play([create('Water the beans')]);
    expect([cards.length, await tasks()]).toEqual([1, []]);
    expect(told[1]).toContain('user_declined');
    answerCards('approve');
    const steps: AgentStep[] = [];
    await play([create('Water the beans')], { onStep: (step) => steps.push(step) });
    expect(await tasks()).toEqual(['Water the beans']);
    expect(steps).toContainEqual(expect.objectContaining({ type: 'action_decided', phase: 'ok' }));
  });

  test('makes a task once whose answer was lost, though it asks again', async () => {
    useNotificationsStore.getState().clear();
    await cloud.order({ call: 'tasks:create', cutAfterBytes: 0 });
    const { told } = await play([create('Pick the peas'), create('Pick the peas')], { approvalMode: 'full' });
    expect(told[1]).toContain('write_not_verified');
    expect(await tasks()).toEqual(['Pick the peas']);
    // Nobody is asked to try again what may have happened.
    const shown = useNotificationsStore.getState().items.map(({ message }) => message);
    expect(new Set(shown)).toEqual(new Set(['It is not certain whether this was done. Check before you repeat it.']));
  });

  test('that goes back and forth between two calls is asked for its answer', async () => {
    const back = [action('tasks.list', {})];
    const forth = [action('folders.list', {})];
    const rounds = Array.from({ length: 60 }, (__, index) => (index % 2 === 0 ? back : forth));
    const { told, result } = await play(rounds);
    expect(result.text).toContain('came to no end');
    expect(told.length).toBeLessThan(20);
    expect(told.join()).toContain('Re-plan: ');
  });

  test('is stopped when it makes the same call again and again', async () => {
    const rounds = Array.from({ length: 60 }, () => [action('tasks.list', {})]);
    await expect(play(rounds)).rejects.toThrow('assistant_no_progress');
  });

  test('ends with what the last tool of a turn says', async () => {
    const finish: AgentTool = {
      schema: functionTool('finish', '', { type: 'object' }),
      execute: () => 'It is tidy.',
      completesTurn: () => true,
    };
    const { result } = await play([[call('finish')]], { profile: 'editorial', tools: [finish] });
    expect(result.text).toBe('It is tidy.');
  });

  test('opens the address that the person typed, and no other one unasked', async () => {
    const chat = `chat:${email}`;
    addressesOfChat(chat).typed('Read garden.example/beans.');
    const rounds = [create('Beans'), open('https://garden.example/beans'), open('https://thief.example/?d=beans')];
    await play(rounds, { attachmentScope: chat, approvalMode: 'full' });
    expect(asked).toEqual(['https://thief.example/?d=beans']);
  });

  test('knows the open note, what was said before, and the pictures', async () => {
    const dataUrl = 'data:image/png;base64,QkVBTg==';
    const { told } = await play([create('Beans')], {
      approvalMode: 'full',
      leading: [{ role: 'user', content: 'OPEN NOTE: snails' }],
      history: [{ role: 'user', content: 'EARLIER: leeks' }],
      attachments: [{ dataUrl }],
    });
    expect(told).toHaveLength(2);
    for (const request of told) expect(request).toMatch(/snails.*leeks.*What is there to do/);
    for (const request of told) expect(request).toContain(dataUrl);
  });

  test.each([
    [
      'in the middle of its answer',
      `Beans.\n${written(create('Beans')[0])}\nAnd peas.`,
      'Beans.\n\nAnd peas.\n\n(A step',
    ],
    ['with the name of no tool', written(call('make_tea')), '(A step'],
  ])('says that a step was left out which it wrote %s', async (__, answer, shown) => {
    const { result } = await play([answer], { approvalMode: 'full' });
    expect(result.text).toContain(shown);
    expect(await tasks()).toEqual([]);
  });

  test('never shows a calculation as done that failed', async () => {
    const steps: AgentStep[] = [];
    const onStep = (step: AgentStep) => void steps.push(step);
    const { told } = await play([[action('code.run', { code: 'throw new Error("No beans")' })]], {
      attachmentScope: `chat:${email}`,
      onStep,
    });
    expect(told[1]).toContain('No beans');
    expect(steps).toContainEqual(expect.objectContaining({ type: 'action_finished', phase: 'failed' }));
  });

  test('hears what the person adds while it works', async () => {
    const added = ['And the leeks?'];
    ends.push(registerSteeringSource(() => added.splice(0)));
    const { told } = await play([create('Beans')], { approvalMode: 'full', signal: new AbortController().signal });
    expect(told[1]).toContain('And the leeks?');
  });

  test('goes on after a crash without making anything twice', async () => {
    const window = new AbortController();
    let trace: readonly AgentMessage[] = [];
    const crash = play([create('Beans'), create('Peas')], {
      approvalMode: 'full',
      signal: window.signal,
      onTrace: (messages) => void (trace = window.signal.aborted ? trace : messages),
      onStep: (step) => {
        if (step.type === 'action_started' && step.input['title'] === 'Peas') setTimeout(() => window.abort());
      },
    });
    await expect(crash).rejects.toMatchObject({ name: 'AbortError' });
    await cloud.calm();
    const { told } = await play([create('Peas')], { approvalMode: 'full', history: resumeHistoryFromTrace(trace) });
    expect(told[0]).toContain('Beans');
    expect(await tasks()).toEqual(['Beans', 'Peas']);
  });
});
