/** Works on one note with tools of its own: changes it once, and then only reads it again until somebody ends that. */
import { call, type Conversation } from '../conversation';

export const rereads: Conversation = {
  request: 'Tidy this note up.',
  rounds: [
    () => ({ calls: [call('write_document', { text: 'Tidy.' })] }),
    ...Array.from({ length: 8 }, () => ({ tools }: { readonly tools: readonly string[] }) => ({
      calls: tools.includes('read_document') ? [call('read_document')] : [call('finish', { summary: 'It is tidy.' })],
    })),
  ],
};
