/** Copies a project of tasks with how it is set up. Its tasks stay where they are. */
import { textOf } from '../record-values';
import { failureText } from '../results/connector-errors';
import { ToolRefusal } from '../results/tool-refusal';
import type { BackendEntities } from './backend-entities';
import { entityRowId, rowWithId } from './entity-rows';

const PROJECT_CONFIG_KEYS = [
  'taskTypesEnabled',
  'fields',
  'stageConfig',
  'tracking',
  'goalConfig',
  'defaultView',
  'automations',
];

interface DuplicateRequest {
  readonly id: string;
  readonly name?: string | undefined;
  readonly request_id?: string | undefined;
}

export async function duplicateTaskProject(
  projects: BackendEntities['projects'],
  { id, name, request_id: requestId }: DuplicateRequest,
): Promise<unknown> {
  // Looked up in the person's own list, so the name, icon, colour and configuration below all come
  // from this one row.
  const source = rowWithId(await projects.list(), id);
  if (!source) throw new Error('Project not found');
  if (source['isSystemMirror'] === true) {
    throw new ToolRefusal(
      'This project belongs to a Flow and follows it. Duplicate the Flow instead with quenvarlis_duplicate_flow.',
    );
  }
  // A name of mere spaces trims to nothing and counts as not given: a project "Plan" then becomes
  // "Plan (copy)".
  const copyName = name?.trim() || `${textOf(source['name'])} (copy)`;
  const copy = await projects.create({ name: copyName, icon: source['icon'], color: source['color'], requestId });
  // Leaves out only what is null or missing. A setting of false, 0 or an empty list is copied, as
  // it may differ from what a new project starts with.
  const config = PROJECT_CONFIG_KEYS.flatMap((key) => (source[key] == null ? [] : [[key, source[key]] as const]));
  if (config.length === 0) return copy;

  const copyId = entityRowId(copy);
  try {
    return await projects.update({ id: copyId, ...Object.fromEntries(config) });
  } catch (failure) {
    // A copy without its configuration is taken away again. If that fails too, the refusal thrown
    // here replaces the first failure and names the copy that stays behind.
    await projects.remove(copyId).catch(() => {
      throw new ToolRefusal(
        `The copy "${copyName}" (${copyId}) was created without the configuration of the original and could not be removed: ${failureText(failure)} Tell the user it is in their projects, incomplete.`,
        { cause: failure },
      );
    });
    // Reached only when the removal went through, so the caller sees why the update failed.
    throw failure;
  }
}
