/** Looks something up: a search, the notes that it found, and an answer that names them. */
import { parseRecord } from '../../../../../apps/desktop/src/domain/unknown-value';
import { call, type Conversation, found } from '../conversation';

export const garden: Conversation = {
  request: 'Which notes are about the garden?',
  rounds: [
    () => ({
      thoughts: 'They may call it by other names.',
      calls: [call('search_workspace', { query: 'garden', types: ['note'] })],
    }),
    ({ results: [result] }) => ({
      text: 'I read what I found.',
      calls: found(result).map(({ id }) => call('read_note', { id, why: 'To see what it is about' })),
    }),
    ({ results }) => ({
      text: `About the garden are: ${results.map((note) => `“${String(parseRecord(note)?.['title'])}”`).join(' and ')}.`,
    }),
  ],
};

/** Looks a little further in each of its twenty rounds. */
export const everyCorner: Conversation = {
  request: 'Look for the spade everywhere.',
  rounds: [
    ...Array.from({ length: 20 }, (_, corner) => () => ({
      calls: [call('search_workspace', { query: `spade ${corner}` })],
    })),
    () => ({ text: 'It is nowhere.' }),
  ],
};

/** Goes back and forth between the same two calls, which it numbers anew each time, and never ends by itself. */
export const inCircles: Conversation = {
  request: 'Find the end of the circle.',
  rounds: Array.from(
    { length: 40 },
    (_, round) =>
      ({ tools }) =>
        tools.length === 0
          ? { text: 'I found no end.' }
          : { calls: [{ ...call('list_titles', { module: round % 2 ? 'notes' : 'tasks' }), id: 'call_0' }] },
  ),
};
