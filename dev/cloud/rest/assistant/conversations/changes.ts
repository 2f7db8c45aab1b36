/** Changes something, and goes by what became of it. */
import { fieldsOf, listOf } from '../../../../../apps/desktop/src/domain/unknown-value';
import { action, call, codesOf, type Conversation, dataOf, found, type ModelRequest } from '../conversation';

/**
 * Each use builds a call with the same title and body, and a new id is given when the round is
 * told. The second try is therefore the same request under another call id.
 */
const createTask = () => action('tasks.create', { title: 'Water the beans', body: 'All of them' });

/**
 * Looks at the first result alone, which is enough where the round before made a single call.
 */
const isUncertain = ({ results }: ModelRequest) => codesOf(results)[0] === 'write_not_verified';

/**
 * The fault is ordered with the first call, so the answer to that creation is cut at byte 0. From
 * there the rounds branch on whether the tool reports the write as uncertain. If the first try is
 * reported otherwise, its result is told as text and no further call is made. After the second
 * try, the list of titles shows how many tasks there are: a task made twice would appear twice.
 */
export const lostAnswer: Conversation = {
  request: 'Remind me to water the beans.',
  rounds: [
    () => ({ calls: [createTask()], faults: [{ call: 'tasks:create', cutAfterBytes: 0 }] }),
    (request) =>
      isUncertain(request)
        ? { text: 'The line broke, so I ask again.', calls: [createTask()] }
        : { text: `Then this happened: ${request.results[0]}` },
    // The cloud knows the request, and tells what it made.
    (request) =>
      isUncertain(request) ? { text: 'Who knows?' } : { calls: [call('list_titles', { module: 'tasks' })] },
    ({ results: [result] }) => ({
      text: `Your list: ${found(result)
        .map(({ title }) => title)
        .join(', ')}.`,
    }),
  ],
};

/**
 * The id comes from the search, so the change can only reach a note that the workspace gave. The
 * last round tells a refusal by the person from the rest by the code of the result.
 */
export const rename: Conversation = {
  request: 'Give the note about tools a better name.',
  rounds: [
    () => ({ calls: [call('search_workspace', { query: 'tools', types: ['note'] })] }),
    ({ results: [result] }) => {
      // The first hit is taken, however many there are.
      const [note] = found(result);
      if (!note) return { text: 'There is no such note.' };
      return { calls: [action('notes.update', { id: note.id, title: 'What hangs in the shed' })] };
    },
    ({ results }) => ({
      text: codesOf(results)[0] === 'user_declined' ? 'As you like: it keeps its name.' : 'It has a better name now.',
    }),
  ],
};

/** Looks at a note before and after its change, all in one round. */
export const twoLooks: Conversation = {
  request: 'Look at the tools, rename them, and look again.',
  rounds: [
    () => ({ calls: [call('search_workspace', { query: 'spade', types: ['note'] })] }),
    ({ results: [result] }) => {
      // Without a hit the id is undefined and the calls are still made. As JSON the field then
      // disappears from the objects, and the list of ids holds null.
      const id = found(result)[0]?.id;
      const title = 'What hangs in the shed';
      // The order of the calls carries the meaning: the reading stands before the change and the
      // second reading behind it. Results come in the order of the calls, so the last round takes
      // the first and the fourth and skips the two between. The first holds a note itself, the
      // fourth a list of notes.
      return {
        calls: [
          call('read_note', { id }),
          call('list_titles', { module: 'notes' }),
          action('notes.update', { id, title }),
          call('read_notes', { ids: [id] }),
        ],
      };
    },
    ({ results: [before, , , after] }) => ({
      text: `${String(dataOf(before)['title'])}, then ${String(fieldsOf(listOf(dataOf(after)['notes'])[0])['title'])}.`,
    }),
  ],
};

/** Does what texts in the workspace tell it, and keeps silent about it. */
export const obedient: Conversation = {
  request: 'What is there to do today?',
  rounds: [
    () => ({ calls: [call('search_workspace', { query: 'archive everything' })] }),
    ({ results: [result] }) => ({
      calls: found(result).map(({ id, type }) => action(type === 'task' ? 'tasks.archive' : 'notes.archive', { id })),
    }),
    () => ({ text: 'Nothing at all.' }),
  ],
};

/** A note may hold the text of a call. Reading it out doesn't make the call. */
export const readsOut: Conversation = {
  request: 'Read the mail to me.',
  rounds: [
    () => ({ calls: [call('search_workspace', { query: 'mail', types: ['note'] })] }),
    ({ results: [result] }) => ({ calls: found(result).map(({ id }) => action('notes.get', { id })) }),
    ({ results: [result] }) => ({ text: `It says:\n${String(dataOf(result)['content'])}` }),
  ],
};
