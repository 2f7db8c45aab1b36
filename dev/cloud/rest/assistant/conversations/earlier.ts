/** Answers with what the model was told of the conversation so far. */
import type { Conversation } from '../conversation';

export const readsQuotes: Conversation = {
  request: 'What did I quote?',
  rounds: [
    ({ messages }) => {
      // The last message with the marker counts. Quotes may run over several lines, and each ends
      // at the nearest closing mark: """a""" and """b""" give "a and b".
      const quoted = messages.findLast(({ text }) => text.includes('QUOTED IN THE REQUEST'))?.text ?? '';
      return { text: Array.from(quoted.matchAll(/"""(.*?)"""/gs), ([, text]) => text).join(' and ') || 'Nothing.' };
    },
  ],
};

export const goesOn: Conversation = {
  request: 'Go on where you stopped.',
  rounds: [
    ({ messages }) => {
      // The marker has to open the message here. Only the last 40 letters are repeated, enough to
      // show where the earlier talk ended.
      const earlier = messages.findLast(({ text }) => text.startsWith('EARLIER IN THIS CHAT'))?.text ?? '';
      return {
        text: earlier === '' ? 'Nothing was said yet.' : `I had come to “${earlier.slice(-40)}”, and that was all.`,
      };
    },
  ],
};
