/** Makes every mistake that models make with tools, and goes on from what it reads about each. */
import { call, type Conversation, expectCodes, found } from '../conversation';

/**
 * The rounds in the middle first check the error codes that the round before them brought, then
 * make the next call, so the order of rounds matters.
 */
export const mistakes: Conversation = {
  request: 'How many tasks do I have?',
  rounds: [
    () => ({
      calls: [
        call('list_titles', { modul: 'tasks' }),
        call('read_notes', { ids: 7 }),
        call('count_tasks'),
        call('read_note', { id: 'nowhere' }),
        call('run_registry_action', { actionId: 'constructor' }),
      ],
    }),
    (request) => {
      const wrong = 'invalid_tool_arguments';
      // One code for each of the five calls above, in their order: the misspelt field and the
      // number given for ids are both wrong arguments.
      expectCodes(request, wrong, wrong, 'unknown_tool', 'not_found', 'unknown_action');
      // The arguments are a string that breaks off inside its JSON, and the end 'length' goes with
      // it.
      return { calls: [call('list_titles', '{"module":"ta')], end: 'length' };
    },
    (request) => {
      expectCodes(request, 'tool_arguments_truncated');
      return {
        calls: [call('list_titles', { module: 'tasks' })],
        faults: [{ call: 'agentMap:listTitlesPaged', status: 500 }],
      };
    },
    (request) => {
      expectCodes(request, 'tool_execution_error');
      return { calls: [call('list_titles', { module: 'tasks' }), call('list_titles', { module: 'tasks' })] };
    },
    ({ results }) => ({ text: `You have ${found(results[0]).length} tasks.` }),
  ],
};
