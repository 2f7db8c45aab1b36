/** Looks something up: a search, the notes that it found, and an answer that names them. */
import { parseRecord, fieldsOf, listOf } from '../../../../../apps/desktop/src/domain/unknown-value';
import { call, type Conversation } from '../conversation';

export const garden: Conversation = {
  request: 'Which notes are about the garden?',
  rounds: [
    () => ({
      thoughts: 'They may call it by other names.',
      calls: [call('search_workspace', { query: 'garden', types: ['note'] })],
    }),
    ({ results: [found = ''] }) => ({
      text: 'I read what I found.',
      calls: listOf(parseRecord(found)?.['results']).map((note) => call('read_note', { id: fieldsOf(note)['id'] })),
    }),
    ({ results }) => ({
      text: `About the garden are: ${results.map((note) => `“${String(parseRecord(note)?.['title'])}”`).join(' and ')}.`,
    }),
  ],
};
