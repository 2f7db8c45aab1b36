/**
 * Plays an engine that only writes text and was taught how to call tools. It finds the marks for a call in its instructions, as a model
 * does, and makes the mistakes that such models make.
 */
import { fieldsOf, parseRecord, type UnknownRecord } from '@/domain/unknown-value';

interface Asked {
  /** Writes a call as it was taught. */
  readonly call: (name: string, args: object) => string;
  /** What the calls so far answered, from the first on. */
  readonly results: readonly UnknownRecord[];
  readonly prompt: string;
}

type Reply = (asked: Asked) => string;

const run = (actionId: string, input: object) => ['run_registry_action', { actionId, input }] as const;
const OTHER_MARKS = ['QV_TOOL_ofyesterday_BEGIN', 'QV_TOOL_ofyesterday_END'];

/** By what the person asks. */
const REPLIES: Readonly<Record<string, Reply>> = {
  'What is missing on my list?': ({ call, results: [list, created] }) => {
    if (!list) return call(...run('tasks.list', {}));
    if (!created)
      return call(...run('tasks.create', { title: 'Water the beans', body: 'All of them', why: 'It is dry' }));
    return created['code'] === 'user_declined'
      ? 'Then the beans stay dry.'
      : 'The beans were missing. They are on your list now.';
  },
  'List them with the marks of yesterday.': ({ call, results: [list], prompt }) => {
    if (list) return 'I found the right marks.';
    const isCorrected = prompt.includes('exact markers');
    return isCorrected ? call(...run('tasks.list', {})) : OTHER_MARKS.join(JSON.stringify({ name: 'open_note' }));
  },
  'List them with the marks of yesterday, always.': () => OTHER_MARKS.join('{}'),
  'Say something while you add a task.': ({ call }) =>
    `One moment. ${call(...run('tasks.create', { title: 'Said', body: 'Said' }))}`,
  'Stop in the middle of adding a task.': ({ call }) =>
    call(...run('tasks.create', { title: 'Half', body: 'Half' })).slice(0, -12),
  'Read the long page.': ({ call, results }) => {
    const last = fieldsOf(results.at(-1)?.['result']);
    if (results.length === 0) return call('read_page', {});
    if (results.length === 1) return call('read_clipped_result', { id: 'toolresult-1', offset: 30_000 });
    const { id, nextOffset } = last;
    return nextOffset == null ? 'I have read it all.' : call('read_clipped_result', { id, offset: nextOffset });
  },
};

export const TEXT_ENGINE_REQUESTS = Object.keys(REPLIES);

/** Undefined for an engine that was taught no tools, or that is asked something else. */
export function textEngineReply(system: string, prompt: string): string | undefined {
  const [begin] = /QV_TOOL_\w+_BEGIN/.exec(system) ?? [];
  // Before it may stand the open note, and what was said earlier.
  const asked = prompt.split('\n\n').findLast((part) => Object.hasOwn(REPLIES, part)) ?? '';
  const reply = REPLIES[asked];
  if (begin === undefined || !reply) return undefined;
  const end = begin.replace(/BEGIN$/, 'END');
  const told = prompt.matchAll(/^WORKSPACE TOOL RESULT DATA\n(.*)$/gm);
  return reply({
    call: (name, args) => `${begin}\n${JSON.stringify({ name, arguments: args })}\n${end}`,
    results: Array.from(told, ([, result = '']) => parseRecord(result) ?? {}),
    prompt,
  });
}
