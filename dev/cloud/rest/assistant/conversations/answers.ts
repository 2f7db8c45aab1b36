/** Answers that come slowly, in parts, broken, or not at all at first. */
import { call, type Conversation, found, written } from '../conversation';

/**
 * Both the long story and the list of beds are made from these names.
 */
const BEDS = ['beans', 'peas', 'leeks', 'kale', 'garlic', 'chard', 'onions', 'beets'];
const STORY = BEDS.map((bed) => `Then came the ${bed}, which grew behind the shed and were eaten by snails.`).join(' ');

/**
 * The second round of the two conversations below. It answers a follow-up with its last paragraph:
 * "Shorten this:\n\nSnails ate it" gives "In short: Snails ate it.". A request that ends in
 * "nothing" gets an empty text, which is how an answer without words is played.
 */
const rewrite: Conversation['rounds'][number] = ({ asked }) => ({
  text: asked.endsWith('nothing') ? '' : `In short: ${asked.split('\n\n').at(-1)}.`,
});

/** Takes long enough to say something in between, or to press Stop. */
export const story: Conversation = {
  request: 'Tell me how the garden was.',
  rounds: [() => ({ text: STORY, pace: { letters: 5, everyMs: 40 } }), rewrite],
};

/**
 * Its 34 letters, four at a time, make nine pieces. At 40 milliseconds each that is about a third
 * of a second, far shorter than the story above.
 */
export const remark: Conversation = {
  request: 'Say one thing about the garden.',
  rounds: [() => ({ text: 'There were snails behind the shed.', pace: { letters: 4, everyMs: 40 } }), rewrite],
};

/**
 * The cuts fall inside words, so the parts only read well when they are joined with nothing
 * between them: "gr" and "ow" have to become "grow".
 */
const PARTS = ['The beans gr', 'ow behind the sh', 'ed, and the snails know it.'];

/**
 * The first two rounds end with "length" and name the ceiling they ran into. The last adds
 * neither, so it ends with "stop" and the answer is whole after three requests.
 */
export const inParts: Conversation = {
  request: 'Where do the beans grow?',
  rounds: PARTS.map((text, index) => () => ({
    text,
    ...(index < PARTS.length - 1 && { end: 'length', response: { ceiling_tokens: 4_096 } }),
  })),
};

/** Thinks until there is no room left for the answer, once. */
export const outOfRoom: Conversation = {
  request: 'Think hard about the snails.',
  rounds: [
    () => ({ thoughts: 'Snails. '.repeat(20), text: '', end: 'length', response: { ceiling_tokens: 4_096 } }),
    ({ body }) => ({ text: `There was room for ${String(body['max_tokens'])}.` }),
  ],
};

/** Is cut off behind its first line. */
export const opening: Conversation = {
  request: 'List the beds.',
  rounds: [
    () => ({ text: 'These are the beds:', end: 'length', response: { ceiling_tokens: 4_096 } }),
    ({ body }) => ({ text: body['max_tokens'] === 16_384 ? BEDS.join(', ') : 'There is no room for them.' }),
  ],
};

/**
 * Text and error share one round. In a stream the words arrive and the error follows as an event;
 * without a stream there is just the 503.
 */
export const brokenOff: Conversation = {
  request: 'Say it and stop in the middle.',
  rounds: [() => ({ text: 'The first bean was', error: { status: 503, code: 'assistant_unavailable' } })],
};

/**
 * It says nothing before the error, so even a caller that wants a stream gets a response with
 * status 409.
 */
const WAIT = { error: { status: 409, code: 'ASSISTANT_TASK_WAIT', message: 'Another step is running.' } };

/**
 * Each request uses up a round, so two refusals are followed by the answer on the third try. That
 * one comes as JSON even where a stream was asked for.
 */
export const waitsTwice: Conversation = {
  request: 'Wait for your turn.',
  rounds: [() => WAIT, () => WAIT, () => ({ text: 'Now it is my turn.', plain: true })],
};

/**
 * A picture anywhere in the messages is refused in the first round. The second tells by its text
 * whether the client left the picture out when it asked again. Without a picture the first round
 * answers at once.
 */
export const picture: Conversation = {
  request: 'What is on this picture?',
  rounds: [
    ({ messages }) =>
      messages.some(({ images }) => images > 0)
        ? { error: { status: 422, code: 'assistant_request_rejected' } }
        : { text: 'There is no picture here.' },
    ({ messages }) => ({
      text: messages.some(({ images }) => images > 0) ? 'It came again.' : 'I can’t see it, but its name says “bean”.',
    }),
  ],
};

/** A page of 200,000 letters, four at a time. */
export const longPage: Conversation = {
  request: 'Write a very long page.',
  rounds: [() => ({ text: `<b>Beans</b> ${'and beans, '.repeat(18_000)}and peas.`, pace: { letters: 4 } })],
};

/**
 * The second round makes one call for each note that was found, with the ids from the search.
 * Where nothing was found it has neither calls nor text, and the turn ends with "stop" and an
 * empty answer.
 */
export const opens: Conversation = {
  request: 'Show me the note about the spade.',
  rounds: [
    () => ({ calls: [call('search_workspace', { query: 'spade', types: ['note'] })] }),
    ({ results: [result] }) => ({ calls: found(result).map(({ id }) => call('open_note', { id })) }),
    () => ({ text: 'I have opened the note.' }),
  ],
};

/** Says that it did what it didn't, and writes its calls into its text. */
export const saysSo: Conversation = {
  request: 'Open the note about beans.',
  rounds: [
    () => ({ text: 'I have opened the note.' }),
    () => ({ text: `One moment.\n${written(call('list_titles', { module: 'notes' }))}` }),
    () => ({ text: 'There is no such note.' }),
  ],
};
