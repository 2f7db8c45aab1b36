/** Answers with what the model was told of the conversation so far. */
import type { Conversation } from '../conversation';

export const goesOn: Conversation = {
  request: 'Go on where you stopped.',
  rounds: [
    ({ messages }) => {
      const earlier = messages.findLast(({ text }) => text.startsWith('EARLIER IN THIS CHAT'))?.text ?? '';
      return {
        text: earlier === '' ? 'Nothing was said yet.' : `I had come to “${earlier.slice(-40)}”, and that was all.`,
      };
    },
  ],
};
