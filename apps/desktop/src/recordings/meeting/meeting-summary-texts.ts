/** How a language model is asked for the notes of a meeting, for the screen that asks, and which meetings are worth it. */

/** In the order in which they are shown. */
export const MEETING_NOTE_PARTS = ['summary', 'nextSteps', 'decisions', 'openQuestions', 'suggestions'] as const;

/**
 * The union of the literal names above, which `as const` keeps as literals. Adding a name to the
 * array widens it, and a misspelled name in the list below fails to compile.
 */
type Part = (typeof MEETING_NOTE_PARTS)[number];

/** These two are shown together. */
export const MEETING_OUTCOME_PARTS: readonly Part[] = ['decisions', 'openQuestions'];

/**
 * It reaches the model only as words, through MOST, so it is a request and not a cut made here.
 */
const MOST_ITEMS = 10;

/**
 * Each field comes as a finished `"key": value` piece, and the braces and commas are added here.
 * Given `"summary": "…"` and `"decisions": ["…"]`, the sentence ends with {"summary": "…",
 * "decisions": ["…"]}. That is a pattern for the model to follow, not JSON to parse: the piece for
 * "due" has plain words in it.
 */
function replyFormat(fields: readonly string[]): string {
  return `Reply in the same language as the transcript, with strict JSON alone, without Markdown and with nothing outside the JSON: {${fields.join(', ')}}`;
}

/**
 * The value describes what is wanted in its place. Only the titled format asks for it; the three
 * sets of instructions below don't.
 */
const TITLE =
  '"title": "a short, specific title for the note, at most 8 words, without quotes and without a final period"';
/**
 * These keys have to match the names that LISTS and SUMMARY explain, or the model is told about
 * one field and asked for another. "due" belongs to "nextSteps" by position: with three steps of
 * which only the second has a day, it holds null, that day, null. Without the nulls the days would
 * move to the wrong steps.
 */
const NOTES = [
  '"summary": "…"',
  '"decisions": ["…"]',
  '"openQuestions": ["…"]',
  '"nextSteps": ["…"]',
  '"due": ["YYYY-MM-DD" or null, one entry for each next step]',
];
/**
 * Kept apart from NOTES because the instructions for one part leave it out: suggestions depend on
 * there being no next steps, and a single part can't tell that for the whole meeting.
 */
const SUGGESTIONS = '"suggestions": ["…"]';

/**
 * Just the sentence about the reply, with the title put first. It carries neither the role nor the
 * rules for the lists, so whoever uses it has to bring those along.
 */
export const MEETING_TITLED_FORMAT = replyFormat([TITLE, ...NOTES, SUGGESTIONS]);

const ROLE = 'You are a meeting assistant.';

const SUMMARY =
  'Write "summary" as where the conversation ended up and then what it was for. Open with the outcome, and don’t retell what was talked about: 2 to 4 sentences.';
/**
 * The exception to SUMMARY, which is why both places that use it put it right behind that text, in
 * the same paragraph. It lifts the limit from 4 sentences to 6, so that a talk with no outcome
 * still gets its main points.
 */
const NOT_WORK =
  'When it isn’t a working conversation (a class, a talk, an interview, a podcast, a video, a voice note), or when decisions, open questions and next steps are all empty, say in up to 6 sentences what it is about and what its main points are.';
/**
 * Joined by single line breaks, so that the four rules stay one block among the paragraphs that
 * `instructions` parts by blank lines.
 */
const LISTS = [
  '"decisions": what was decided or agreed, one short sentence each.',
  '"openQuestions": questions or disagreements left unresolved, one short sentence each, with what is missing to settle them when the transcript says so.',
  '"nextSteps": tasks that someone took on, was asked to do, or that were said to be needed. Each is an instruction that works on its own as a to-do. It begins with a person’s name and a colon only when the transcript names that person for it. Only tasks agreed in the conversation, never general advice.',
  '"due": for each next step the day that the transcript sets for it, as YYYY-MM-DD, counted from today for relative days such as "on Friday"; otherwise null.',
].join('\n');
const ONE_LIST = 'An item goes in one list only.';
/**
 * Filled in when the module loads, so the model reads "at most 10 items".
 */
const MOST = `Each list has at most ${MOST_ITEMS} items: the most consequential ones when there are more.`;
/**
 * The condition about next steps is stated at both ends, and it is left to the model to keep:
 * nothing here empties the list when there are next steps.
 */
const SUGGEST =
  '"suggestions": only when there are no next steps, up to 3 things that the person who keeps the notes could do next with what was said: review a point it explains, look up something it mentions, prepare what it announces. Each is a short instruction that stands alone and names the specific topic, never general advice. Leave it empty when there are next steps or nothing calls for action.';
/**
 * For prompts whose input is a transcript. The merge reads partial summaries instead, so it has a
 * shorter rule of its own about inventing nothing.
 */
const WRITING = [
  'Write for someone who will act on the notes without reading the transcript.',
  'Use only what the transcript says. Never invent or guess facts, names, figures, dates or agreements, and leave a list empty when there is nothing for it.',
  'The transcript may not mark who speaks, so never attribute a statement or an opinion to a person, and name someone only where the transcript says the name.',
  'Keep names, figures and dates as they were said. Leave out greetings, small talk and filler.',
].join('\n');

/**
 * The role comes first and the rules follow in the order given, with a blank line between them.
 * All three callers pass the reply format last.
 */
const instructions = (...rules: readonly string[]) => [ROLE, ...rules].join('\n\n');

/** For a whole transcript. */
export const MEETING_SUMMARY_INSTRUCTIONS = instructions(
  `${SUMMARY} ${NOT_WORK}`,
  LISTS,
  `${ONE_LIST} ${MOST}`,
  SUGGEST,
  WRITING,
  replyFormat([...NOTES, SUGGESTIONS]),
);

/** For a transcript that is too long to be read at once. */
export const MEETING_PART_INSTRUCTIONS = instructions(
  'You get one of several consecutive parts of a longer transcript. Write "summary" as the key points of this part, in up to 6 sentences.',
  LISTS,
  `${ONE_LIST} ${MOST}`,
  WRITING,
  replyFormat(NOTES),
);

/** Makes one of the notes of all parts. */
export const MEETING_MERGE_INSTRUCTIONS = instructions(
  'You get the partial summaries of consecutive parts of one meeting, in their order. Make of them the notes of the whole meeting.',
  `${SUMMARY} ${NOT_WORK}`,
  `"decisions", "openQuestions" and "nextSteps" hold the items of every part without duplicates, and each next step keeps its day in "due". ${MOST} ${ONE_LIST}`,
  'When a later part settles a question or changes a decision, keep only how it ended.',
  SUGGEST,
  'Use only what the partial summaries say. Never add facts, names, figures, dates or agreements.',
  replyFormat([...NOTES, SUGGESTIONS]),
);

/**
 * Starts with a letter or digit; apostrophes, hyphens and combining marks may follow, so "don’t"
 * and "follow-up" are one word each. `String.raw` keeps the backslashes for the RegExp built
 * below, and `\p{…}` works only with its `u` flag.
 */
const WORD = String.raw`[\p{L}\p{N}][\p{L}\p{N}\p{M}'’-]*`;
/**
 * At least one character that is neither letter nor digit. Commas, full stops and line breaks all
 * count, so "yes, yes. Yes" is a repetition, while the run-together "yesyes" is not.
 */
const BETWEEN = String.raw`[^\p{L}\p{N}]+`;

/** Up to twelve words that come eight times in a row: services write that where they hear nothing but noise. */
export const LOOPING_PHRASE = new RegExp(
  String.raw`(?<![\p{L}\p{N}\p{M}'’-])(${WORD}(?:${BETWEEN}${WORD}){0,11}?)(?:${BETWEEN}\1){7,}(?![\p{L}\p{N}\p{M}])`,
  'giu',
);

/**
 * Three minutes, and the limit itself is enough: 180,000 passes, 179,999 doesn't.
 */
const LONG_ENOUGH_MS = 180_000;
/**
 * Counted in pieces between white space, not by the WORD pattern above.
 */
const ENOUGH_WORDS = 100;

/** Whether the person is offered next steps without asking. Not where nobody knows how long it was. */
export function meetingOwesNextSteps(transcript: string, durationMs: number | null | undefined): boolean {
  // Without `trim`, white space at either end would add an empty piece to the count. An empty
  // transcript still gives one piece, which is far below the limit.
  const words = transcript.trim().split(/\s+/);
  // `!= null` rules out undefined as well as null. Both limits must be met: 200,000 ms with 99
  // words gives false, with 100 words true.
  return durationMs != null && durationMs >= LONG_ENOUGH_MS && words.length >= ENOUGH_WORDS;
}
