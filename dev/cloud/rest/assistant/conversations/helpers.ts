/** Hands its questions to turns of their own, of which some come to nothing. */
import { nonEmptyTextOr, parseRecord } from '../../../../../apps/desktop/src/domain/unknown-value';
import { action, call, codesOf, type Conversation, found } from '../conversation';

/**
 * One conversation hands six questions to run_subagent and joins what comes back, a line for each.
 * The others play the turns behind those questions: four search and report, one ends in an error,
 * and one tries to archive what it found. Goals and requests are both taken from GOALS, so a
 * question has the same wording on both sides.
 */
const GOALS = Array.from({ length: 6 }, (_, bed) => `What grows in bed ${bed + 1}?`);

/**
 * A result that yields no record is taken as {}, and its line then reads “Nobody knows:
 * undefined”.
 */
export const sixBeds: Conversation = {
  request: 'What grows in my six beds?',
  rounds: [
    () => ({ calls: GOALS.map((goal) => call('run_subagent', { goal, scope: 'Notes alone' })) }),
    ({ results }) => ({
      text: results
        .map((result) => parseRecord(result) ?? {})
        .map(({ report, error }) => nonEmptyTextOr(report, `Nobody knows: ${String(error)}`))
        .join('\n'),
    }),
  ],
};

const lookFor = (query: string) => () => ({ calls: [call('search_workspace', { query, types: ['note'] })] });

/**
 * Beds count from one: bed 1 takes GOALS[0], and a number outside 1 to 6 gets an empty request.
 */
function bed(number: number, ...rounds: Conversation['rounds']): Conversation {
  return { request: GOALS[number - 1] ?? '', rounds };
}

const reports = (number: number) =>
  bed(number, lookFor(`bed ${number}`), ({ results: [result] }) => ({
    text: `FOUND: ${found(result)
      .map(({ id, title }) => `note "${title}" id=${id}`)
      .join(', ')}`,
  }));

export const first = reports(1);
export const second = reports(2);
export const third = reports(3);
export const fourth = reports(4);

/** The service has no answer for it. */
export const fails = bed(5, () => ({ error: { status: 503, code: 'assistant_unavailable' } }));

export const writes = bed(
  6,
  lookFor('bed 6'),
  ({ results: [result] }) => ({ calls: found(result).map(({ id }) => action('notes.archive', { id })) }),
  ({ results }) => ({ text: `FOUND: nothing, and I may not archive it (${codesOf(results).join()}).` }),
);
