/** Two calls often change one thing at the same moment. Neither may take back what the other did, and both shall hold. */
import { backendErrorData } from './connector-errors';
import { ToolRefusal } from './tool-refusal';

/** Somebody else changed the thing after it was read, so nothing was written. */
export class EditConflict extends ToolRefusal {}

/** As the backend says it of custom fields. */
const CONFLICT_CODES = ['PROPERTY_TEMPLATE_CHANGED', 'PROPERTY_FIELD_CHANGED'];

const MOST_REPEATS = 5;

/** Runs the work again, from its reading on, while others are faster. */
export async function retryConflicts<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let repeats = 0; repeats < MOST_REPEATS; repeats += 1) {
    try {
      return await work();
    } catch (failure) {
      const isConflict = failure instanceof EditConflict || isConflictCode(backendErrorData(failure)?.code);
      if (!isConflict) throw failure;
    }
  }
  return work();
}

const isConflictCode = (code: string | undefined) => code !== undefined && CONFLICT_CODES.includes(code);

/** The same for a tool. Calls that come at once are too many for repeats alone, so those of this program wait for each other. */
export function editTogether<Result>(thing: string, work: () => Promise<Result>): Promise<Result> {
  return inTurn(thing, () => retryConflicts(work));
}

const lastWork = new Map<string, Promise<unknown>>();

/**
 * For what can only be replaced as a whole, whatever it is by then: works on one thing wait for each other. Each call has a connector
 * of its own, so this is known to all of them.
 */
export function inTurn<Result>(thing: string, work: () => Promise<Result>): Promise<Result> {
  const running = (lastWork.get(thing) ?? Promise.resolve()).then(work, work);
  lastWork.set(thing, running);
  const forget = () => {
    if (lastWork.get(thing) === running) lastWork.delete(thing);
  };
  running.then(forget, forget);
  return running;
}
