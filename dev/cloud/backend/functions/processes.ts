/** The work in the background that a person's devices show each other: one row for each process, under the id that its client gave. */
import { type BackendCall, type BackendModule, mutation, query } from '../backend-module';

/**
 * Stores background processes and finds them by the processId that the client chose, not by the
 * row's _id. Writers drop the userId that was sent, and a new row gets that of the account making
 * the call. An upsert patches the row it finds or inserts one, while get and update fail on an
 * unknown process.
 */
interface ProcessFields {
  readonly processId: string;
  readonly userId: string;
  readonly processType: string;
  readonly title: string;
  readonly status: string;
  readonly stageLabelKey: string;
  readonly documentId?: string | null;
  readonly error?: string | null;
  readonly completedAt?: number | null;
  readonly createdAt: number;
}

interface OfPerson {
  /** Clients say it, too; the token decides. */
  readonly userId?: string;
}

type ById = OfPerson & Pick<ProcessFields, 'processId'>;
/**
 * A filter that is left out lets every row pass, but a documentId of null matches only rows that
 * hold null. Without a limit, the whole list comes back.
 */
type Filters = OfPerson &
  Partial<Pick<ProcessFields, 'status' | 'processType' | 'documentId'>> & { readonly limit?: number };

export const processes: BackendModule = {
  /** The one that changed last comes first. */
  list: query((call, { status, processType, documentId, limit }: Filters) =>
    processesOf(call.db)
      .all()
      .filter(
        (row) =>
          (status === undefined || row.status === status) &&
          (processType === undefined || row.processType === processType) &&
          (documentId === undefined || row.documentId === documentId),
      )
      .toSorted((one, other) => other.updatedAt - one.updatedAt)
      .slice(0, limit),
  ),
  get: query((call, { processId }: ById) => processOf(call, processId)),
  upsert: mutation((call, { userId: _said, ...fields }: OfPerson & ProcessFields) => {
    // Looking first is what keeps one row per processId: a client that sends the same process
    // twice changes the first row.
    const known = findProcess(call, fields.processId);
    if (known) return processesOf(call.db).patch(known._id, fields);
    // These two come after the spread, so the account and the cloud's clock win over the createdAt
    // that was sent.
    return processesOf(call.db).insert({ ...fields, userId: call.account.id, createdAt: call.cloud.now() });
  }),
  update: mutation((call, { userId: _said, ...fields }: ById & Partial<ProcessFields>) =>
    processesOf(call.db).patch(processOf(call, fields.processId)._id, fields),
  ),
  remove: mutation((call, { processId }: ById) => {
    // Removing an unknown process does nothing, so a repeated removal doesn't fail.
    const known = findProcess(call, processId);
    if (known) processesOf(call.db).remove(known._id);
  }),
};

export const processesOf = (db: BackendCall['db']) => db.table<ProcessFields>('processes');

function findProcess({ db }: BackendCall, id: string) {
  return processesOf(db)
    .all()
    .find(({ processId }) => processId === id);
}

function processOf(call: BackendCall, id: string) {
  const known = findProcess(call, id);
  if (!known) throw new Error('Process not found');
  return known;
}
