import fc from 'fast-check';
import { expect, test } from 'vitest';
import {
  type AssistantMessage,
  type AssistantState,
  clearSessionMessages,
  createAssistantMessage,
  createAssistantState,
  deleteMessage,
  getActiveSession,
} from './assistant-state';
import { mergeAssistantStates } from './merge-states';
import { appendMessages } from './session-memory';
import { assistantStateText, parseAssistantState } from './stored-state';
import { normalizeSyncGuard } from './sync-guard';

const NO_GUARD = normalizeSyncGuard(null);
const empty = createAssistantState('n');

function message(text: string, createdAt: number, fields: Partial<AssistantMessage> = {}): AssistantMessage {
  return {
    ...createAssistantMessage({ role: 'user', speaker: 'Ana', provider: 'internal', text }),
    createdAt,
    ...fields,
  };
}

const copyOf = (state: AssistantState) => parseAssistantState(JSON.parse(assistantStateText(state)), 'n', null);
const textsOf = (state: AssistantState) => getActiveSession(state).messages.map(({ text }) => text);

interface Device {
  state: AssistantState;
  /** What it has fetched and not yet sent back. */
  fetched: AssistantState | null;
}

type Step =
  | { readonly device: number; readonly does: 'say'; readonly count: number }
  | { readonly device: number; readonly does: 'delete'; readonly place: number }
  | { readonly device: number; readonly does: 'clear' | 'fetch' | 'send' };

const device = fc.nat(1);
const steps = fc.array(
  fc.oneof(
    {
      weight: 6,
      arbitrary: fc.record({ device, does: fc.constant('say' as const), count: fc.integer({ min: 1, max: 30 }) }),
    },
    { weight: 3, arbitrary: fc.record({ device, does: fc.constant('delete' as const), place: fc.nat(60) }) },
    { weight: 1, arbitrary: fc.record({ device, does: fc.constant('clear' as const) }) },
    { weight: 8, arbitrary: fc.record({ device, does: fc.constantFrom('fetch' as const, 'send' as const) }) },
  ),
  { maxLength: 60, size: 'max' },
);

test('whoever writes, deletes or clears while the other does, too: in the end both have the same, and nothing is lost or back', () => {
  const property = fc.property(steps, (taken: readonly Step[]) => {
    let time = 0;
    let cloud = empty;
    const devices: Device[] = [empty, empty].map((state) => ({ state, fetched: null }));
    const said = new Map<string, string>();
    const gone = new Set<string>();
    const fetch = (one: Device) => {
      one.state = mergeAssistantStates(one.state, copyOf(cloud), NO_GUARD).state;
      one.fetched = one.state;
    };
    const send = (one: Device) => {
      // What was said since the last look goes along, and so does what the other one has lost by it.
      if (one.fetched) cloud = copyOf(one.state);
      one.fetched = null;
    };
    for (const step of taken) {
      const one = devices[step.device];
      if (!one) continue;
      const { messages } = getActiveSession(one.state);
      if (step.does === 'fetch') fetch(one);
      else if (step.does === 'send') send(one);
      else if (step.does === 'clear') {
        for (const { id } of messages) gone.add(id);
        one.state = clearSessionMessages(one.state);
      } else if (step.does === 'delete') {
        const id = messages[step.place]?.id;
        if (id === undefined) continue;
        gone.add(id);
        one.state = deleteMessage(one.state, id);
      } else if (step.does === 'say') {
        for (let count = 0; count < step.count; count += 1) {
          const next = message(`m${(time += 1)}`, time);
          said.set(next.id, next.text);
          one.state = appendMessages(one.state, [next]);
        }
      }
    }
    for (const one of [...devices, ...devices]) {
      fetch(one);
      send(one);
    }
    const [here, there] = devices.map(({ state }) => getActiveSession(state));
    expect(here).toEqual(there);
    const left = here?.messages ?? [];
    expect(left).toEqual(left.toSorted((a, b) => a.createdAt - b.createdAt));
    const ids = left.map(({ id }) => id);
    expect(new Set(ids).size).toBe(ids.length);
    expect(ids.filter((id) => gone.has(id))).toEqual([]);
    if (taken.some(({ does }) => does === 'clear')) return;
    const lines = here?.memory.split('\n') ?? [];
    expect([...gone].filter((id) => lines.includes(`Ana: ${said.get(id)}`))).toEqual([]);
    // What isn't in the list any more stands in the memory, once.
    const told = [...said].filter(([id]) => !gone.has(id) && !ids.includes(id)).map(([, text]) => `Ana: ${text}`);
    expect(told.filter((line) => lines.filter((known) => known === line).length !== 1)).toEqual([]);
  });
  fc.assert(property, { seed: 63, numRuns: Number(process.env['WALKS'] ?? 100) });
});

const reply = (text: string, reason?: 'length') =>
  message(text, 2, { id: 'r', role: 'assistant', ...(reason && { incomplete: { reason } }) });
const holding = (...messages: readonly AssistantMessage[]) => appendMessages(empty, messages);

test.each([
  ['lacks the end of it', { text: 'One two' }, reply('One'), { text: 'One two' }, ['r'], 1],
  ['has the whole of it', { text: 'One two' }, reply('One two'), { text: 'One two' }, [], 0],
  [
    'doesn’t know yet that it was cut',
    { text: 'One two', reason: 'length' },
    reply('One two'),
    { text: 'One two', incomplete: { reason: 'length' } },
    ['r'],
    0,
  ],
  [
    'has gone on with it',
    { text: 'One two', reason: 'length' },
    reply('One two three'),
    { text: 'One two three' },
    [],
    0,
  ],
  [
    'has a longer part of it',
    { text: 'One two', reason: 'length' },
    reply('One two three', 'length'),
    { text: 'One two three', incomplete: { reason: 'length' } },
    ['r'],
    0,
  ],
] as const)(
  'a reply stays as long as it came when the other copy %s',
  (_, pending, theirs, shown, waiting, lacking) => {
    const guard = normalizeSyncGuard({ pending: { r: pending } });
    const merged = mergeAssistantStates(holding(reply('One two')), holding(theirs), guard);
    const { text, incomplete } = getActiveSession(merged.state).messages[0] ?? {};
    expect({ text, incomplete }).toEqual({ incomplete: undefined, ...shown });
    expect([Object.keys(merged.guard.pending), merged.saveBackCandidates.length]).toEqual([waiting, lacking]);
  },
);

test('what an older version of the app has condensed isn’t told again, and what it knows alone comes to its place', () => {
  const local = holding(message('Buy beans', 1), message('And peas', 3));
  const theirs = holding(message('When?', 2), message('Today', 4));
  const [session] = theirs.sessions;
  const incoming = { ...theirs, sessions: session ? [{ ...session, memory: 'Ana: Buy beans' }] : [] };
  expect(textsOf(mergeAssistantStates(local, incoming, NO_GUARD).state)).toEqual(['When?', 'And peas', 'Today']);
});

test('a cleared conversation stays so, its memory too, whichever of both copies comes in', () => {
  const long = holding(...Array.from({ length: 70 }, (_, index) => message(`m${index}`, index)));
  const cleared = clearSessionMessages(long);
  expect(getActiveSession(long).memory).toContain('m1');
  for (const [local, incoming] of [
    [long, cleared],
    [cleared, long],
  ] as const) {
    const { messages, memory } = getActiveSession(mergeAssistantStates(local, incoming, NO_GUARD).state);
    expect([messages, memory]).toEqual([[], '']);
  }
});
