/** The tools with which every turn of the assistant looks around in the workspace. None changes anything. */
import { fieldsOf, listOf, type UnknownRecord } from '@/domain/unknown-value';
import { backendQuery } from '@/foundation/cloud/backend/backend-client';
import type { AgentToolContext } from '../turn/agent-types';
import { readNote, readNotes, searchInNote } from './read-notes';

type Run = (args: UnknownRecord, context: AgentToolContext) => Promise<unknown>;

const TITLES_PER_PAGE = 50;
const MOST_PROCESSES = 40;

/** By name. A text goes to the model as it is, anything else as JSON. */
export const BUILT_IN_TOOLS: ReadonlyMap<string, Run> = new Map<string, Run>([
  ['map_app', () => backendQuery('agentMap:getAppMap')],
  [
    'list_titles',
    ({ module, aggregatorId = null, cursor = null }) =>
      backendQuery('agentMap:listTitlesPaged', {
        module,
        aggregatorId,
        paginationOpts: { numItems: TITLES_PER_PAGE, cursor },
      }),
  ],
  ['read_note', (args, { reads }) => readNote(args, reads)],
  ['read_notes', (args, { reads }) => readNotes(args, reads)],
  ['search_in_note', (args, { reads }) => searchInNote(args, reads)],
  ['activity_status', ({ status }) => listProcesses(status)],
]);

async function listProcesses(status: unknown = 'all'): Promise<readonly object[]> {
  const rows = await backendQuery('processes:list', {
    ...(status !== 'all' && { status }),
    limit: MOST_PROCESSES,
  });
  return listOf(rows)
    .slice(0, MOST_PROCESSES)
    .map((row) => {
      const { processId: id, processType: kind, status: now, title, error } = fieldsOf(row);
      return { id, kind, status: now, title, error };
    });
}
