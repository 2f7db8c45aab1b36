/** The app's find bar. What it needs is loaded with the first search. */
import { nonEmptyTextOr, numberFrom } from '@/domain/unknown-value';
import type { FindRequest } from '../find-replace';
import type { CommandTable } from './command-table';

export const menuFindCommands: CommandTable = {
  'AND-822': find('none'),
  'AND-823': find('current'),
  'AND-824': find('all'),
};

/**
 * Makes one command for each kind of replacement. `replace` is fixed when the table is built; the
 * rest is read at each call.
 */
function find(replace: FindRequest['replace']): CommandTable[string] {
  return async ({ query, replacement, step }, { view }) => {
    const { runFindReplace } = await import('../find-replace');
    // `query` is left out, not emptied, when the app gave no text. A `step` of 1.7 becomes 1, one
    // of -1.7 becomes -1.
    runFindReplace(view, {
      ...(typeof query === 'string' && { query }),
      replacement: nonEmptyTextOr(replacement, ''),
      step: Math.trunc(numberFrom(step) ?? 0),
      replace,
    });
  };
}
