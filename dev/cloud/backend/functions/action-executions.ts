/**
 * The ledger of writes that name their request. The first call runs; who comes again with the same one learns what became of it.
 * A run that was cut off stays pending for good.
 */
import { type BackendModule, mutation } from '../backend-module';
import type { Database, Row } from '../database';

interface Request {
  readonly actionId: string;
  readonly requestId: string;
  /** Of the input: the same request can't stand for another one. */
  readonly inputHash: string;
}

interface Execution extends Request {
  /** False where only the end was heard of. */
  readonly isBegun: boolean;
  readonly state: 'pending' | 'completed' | 'failed';
  readonly resultJson?: string;
  readonly errorCode?: string;
}

/** A row of the real backend holds little more. */
const LONGEST_RESULT = 900_000;

/** Longer than any action runs. */
const RUN_MS = 2 * 60_000;

export const actionExecutions: BackendModule = {
  begin: mutation(({ cloud, db }, request: Request) => {
    const known = executionOf(db, request);
    if (!known) {
      executionsOf(db).insert({ ...request, isBegun: true, state: 'pending' });
      return { state: 'started' };
    }
    if (known.inputHash !== request.inputHash) return { state: 'conflict' };
    const { state, resultJson, errorCode } = known;
    if (resultJson !== undefined) return { state: 'replay', resultJson };
    // A call that was sent twice may have given up once, and run all the same.
    const mayRun = errorCode === 'not_dispatched' && known.isBegun && known._creationTime + RUN_MS > cloud.now();
    if (mayRun) return { state: 'pending' };
    return state === 'failed' ? { state, errorCode } : { state };
  }),
  complete: mutation(({ db }, { resultJson, ...request }: Request & { resultJson: string }) => {
    const isKept = resultJson.length <= LONGEST_RESULT;
    record(db, request, { state: 'completed', ...(isKept && { resultJson }) });
  }),
  fail: mutation(({ db }, { errorCode, ...request }: Request & { errorCode: string }) => {
    // What is done stays done, whatever a later run of it says.
    if (executionOf(db, request)?.state !== 'completed') record(db, request, { state: 'failed', errorCode });
  }),
};

const executionsOf = (db: Database) => db.table<Execution>('actionExecutions');

function executionOf(db: Database, { actionId, requestId }: Request): Row<Execution> | undefined {
  return executionsOf(db)
    .all()
    .find((known) => known.requestId === requestId && known.actionId === actionId);
}

/** Also of a run that hasn't begun here: its beginning may still be under way, and must not count any more. */
function record(db: Database, request: Request, outcome: Pick<Execution, 'state' | 'resultJson' | 'errorCode'>): void {
  const known = executionOf(db, request);
  if (!known) executionsOf(db).insert({ ...request, isBegun: false, ...outcome });
  else if (known.inputHash === request.inputHash) executionsOf(db).patch(known._id, outcome);
}
