/** Finds a function of the reactive backend by its name and runs it, for whichever line the call came over. */
import { ConvexError, convexToJson, type JSONValue, jsonToConvex, type Value } from 'convex/values';
import type { Account } from '../accounts';
import type { Cloud } from '../cloud';
import type { BackendCall, BackendFunction, BackendModule } from './backend-module';
import { actionExecutions } from './functions/action-executions';
import { agentMap } from './functions/agent-map';
import { analytics } from './functions/analytics';
import { assistantChats } from './functions/assistant-chats';
import { auth } from './functions/auth';
import { captureLeases } from './functions/capture-leases';
import { clipboardSync } from './functions/clipboard-sync';
import { connectorSearch } from './functions/connector-search';
import { crm } from './functions/crm';
import { documentBodies } from './functions/document-bodies';
import { documents } from './functions/documents';
import { entityEditor } from './functions/entity-editor';
import { entityLinks } from './functions/entity-links';
import { feedback } from './functions/feedback';
import { files } from './functions/files';
import { folders } from './functions/folders';
import { graphProjection } from './functions/graph-projection';
import { history } from './functions/history';
import { memos } from './functions/memos';
import { noteBookmarks } from './functions/note-bookmarks';
import { processes } from './functions/processes';
import { properties } from './functions/properties';
import { reader } from './functions/reader';
import { signedOutCounts } from './functions/signed-out-counts';
import { tags } from './functions/tags';
import { taskPages } from './functions/task-pages';
import { taskProjects } from './functions/task-projects';
import { tasks } from './functions/tasks';
import { usage } from './functions/usage';
import { userPreferences } from './functions/user-preferences';
import { users } from './functions/users';

/** A new module is a file in `functions`, and its name here. */
const MODULES: Readonly<Record<string, BackendModule>> = {
  actionExecutions,
  agentMap,
  analytics,
  assistantChats,
  auth,
  captureLeases,
  clipboardSync,
  connectorSearch,
  crm,
  documentBodies,
  documents,
  entityEditor,
  entityLinks,
  feedback,
  files,
  folders,
  graphProjection,
  history,
  memos,
  noteBookmarks,
  processes,
  properties,
  reader,
  signedOutCounts,
  tags,
  taskPages,
  taskProjects,
  tasks,
  usage,
  userPreferences,
  users,
};

/**
 * What a client asks for. Over the wire the arguments are still in Convex's JSON form, and
 * runFunction turns them into values just before the function gets them.
 */
export interface FunctionCall {
  readonly kind: BackendFunction['kind'];
  readonly name: string;
  readonly args: JSONValue;
}

export interface Caller {
  readonly cloud: Cloud;
  readonly account: Account | undefined;
  readonly origin: string;
}

/**
 * A failure carries `data` only where a ConvexError was thrown, so its presence tells an error
 * that a function raised on purpose from any other.
 */
export type Outcome =
  | { readonly ok: true; readonly value: JSONValue }
  | { readonly ok: false; readonly message: string; readonly data?: JSONValue };

/**
 * Looks the function up, runs it and encodes its result, all inside one try: an unknown name,
 * arguments that can't be decoded, a missing sign-in and a result that can't be encoded all become
 * an outcome with `ok: false`.
 */
export async function runFunction({ kind, name, args }: FunctionCall, caller: Caller): Promise<Outcome> {
  try {
    const found = findFunction(name);
    if (!found) throw new Error(`Could not find public function for '${name}'.`);
    // The kind has to match before anything runs, because the kind that the caller named decides
    // below whether there is a transaction.
    if (found.kind !== kind)
      throw new Error(`Trying to execute ${name} as ${kind}, but it is defined as ${found.kind}.`);
    // Arguments are decoded inside `run`, so for a mutation this happens within the transaction.
    const run = () => found.run(callOf(caller), jsonToConvex(args) as never);
    const { account, cloud } = caller;
    // Only a mutation of somebody signed in gets a transaction, since the database belongs to an
    // account; a signed-out one runs bare. What the transaction gives isn't awaited, so a mutation
    // has to return its value and not a promise of it.
    const value = kind === 'mutation' && account ? cloud.databaseOf(account).transaction(run) : await run();
    // Convex has no `undefined` among its values, so a function that returns nothing answers null.
    return { ok: true, value: convexToJson((value ?? null) as Value) };
  } catch (error) {
    const data = error instanceof ConvexError ? { data: convexToJson(error.data as Value) } : {};
    return { ok: false, message: error instanceof Error ? error.message : String(error), ...data };
  }
}

function findFunction(name: string): BackendFunction | undefined {
  // "documents:list" gives the module "documents" and the member "list". Without a colon the
  // member is the empty text, which finds nothing.
  const [module = '', member = ''] = name.split(':');
  // Own keys alone count, here and for the member, so a name such as "constructor" doesn't reach
  // what objects inherit.
  const functions = Object.hasOwn(MODULES, module) ? MODULES[module] : undefined;
  return functions && Object.hasOwn(functions, member) ? functions[member] : undefined;
}

/**
 * Builds what a function sees of its caller. Account and database are getters, so a function that
 * reads neither also works for somebody signed out.
 */
function callOf({ account, cloud, origin }: Caller): BackendCall {
  return {
    cloud,
    origin,
    // Throws on reading, not when the call is built. Destructuring or spreading the call reads it
    // too.
    get account() {
      if (!account) throw new Error('Not authenticated');
      return account;
    },
    get db() {
      // Goes through the getter above, so asking for the database while signed out fails with the
      // same "Not authenticated".
      return cloud.databaseOf(this.account);
    },
  };
}
