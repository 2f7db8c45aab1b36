/** For tests that play the model themselves: what it says next, whatever it is asked. */
import type { Fault } from '../cloud/faults';
import type { PlayedCall } from '../cloud/rest/assistant/conversation';

/** A round is its calls, or its words. */
export type PlayedRounds = readonly (readonly PlayedCall[] | string)[];

/** To be ordered from the cloud, one after the other. Behind the rounds the model says "Done." */
export function playedRounds(rounds: PlayedRounds): readonly Fault[] {
  return [...rounds, 'Done.'].map((round) => {
    const [content, calls] = typeof round === 'string' ? [round, []] : ['', round];
    const toolCalls = calls.map(({ name, arguments: args, id = crypto.randomUUID() }) => ({
      id,
      type: 'function',
      function: { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) },
    }));
    const message = { content, ...(toolCalls.length > 0 && { tool_calls: toolCalls }) };
    const body = { message, finish_reason: calls.length > 0 ? 'tool_calls' : 'stop' };
    return { call: '/v1/assistant/agent-turn', status: 200, body };
  });
}

/** How an engine that only writes text says such a round. It finds the marks for its calls in what it was taught. */
export function writtenRound(round: PlayedRounds[number], taught: string): string {
  if (typeof round === 'string') return round;
  const [made] = round;
  const [begin = ''] = /QV_TOOL_\w+_BEGIN/.exec(taught) ?? [];
  if (!made || round.length > 1) throw new Error('Such an engine makes one call at a time.');
  return [begin, JSON.stringify(made), begin.replace(/BEGIN$/, 'END')].join('\n');
}
