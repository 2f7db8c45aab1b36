/** Works on one note with tools of its own: changes it once, and then only reads it again until somebody ends that. */
import { call, type Conversation, dataOf } from '../conversation';

/** Without a note that is open, or where it may only read, it has nothing to work with. */
const begins: Conversation['rounds'][number] = ({ tools }) =>
  tools.includes('read_document')
    ? { calls: [call('read_document')] }
    : { text: 'Open a note first, and let me propose changes to it.' };

const tidied = (text: string) => text.replaceAll(' and ', ' as well as ').replace(/[.\s]*$/, ', and all is tidy.');

export const rereads: Conversation = {
  request: 'Tidy this note up.',
  rounds: [
    begins,
    ({ results: [result] }) => ({
      calls: [call('write_document', { text: tidied(String(dataOf(result)['document'])) })],
    }),
    ...Array.from({ length: 8 }, () => ({ tools }: { readonly tools: readonly string[] }) => ({
      calls: tools.includes('read_document') ? [call('read_document')] : [call('finish', { summary: 'It is tidy.' })],
    })),
  ],
};

const listed = (text: string) =>
  text
    .trim()
    .split(', ')
    .map((item) => `* [ ] ${item}`)
    .join('\n');

export const makesList: Conversation = {
  request: 'Make a check list of this note.',
  rounds: [
    begins,
    ({ results: [result] }) => ({
      calls: [call('write_document', { text: listed(String(dataOf(result)['document'])) })],
    }),
    () => ({ calls: [call('finish', { summary: 'It is a list now.' })] }),
  ],
};
