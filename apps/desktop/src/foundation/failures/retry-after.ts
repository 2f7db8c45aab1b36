/** The waits that the service asks for by an error code. It names none so far. */
import { apiErrorOf } from './technical-text';

const WAIT_MS: ReadonlyMap<string, number> = new Map();

export function retryAfterFromServer(failure: unknown): number | undefined {
  return WAIT_MS.get(apiErrorOf(failure)?.code ?? '');
}
