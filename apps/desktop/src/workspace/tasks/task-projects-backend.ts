/** The projects that tasks belong to, on the reactive backend. */
import { fieldsOf, numberFrom, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import { recordId, rowText, toIsoDate, toIsoDateOrNull } from '@/foundation/cloud/backend/row-values';
import type { CrmAutomationRule } from '../crm/flow-records';
import type { FlowFieldConfig } from '../crm/field-configs';
import type { TaskStatus, TaskType } from './task-rows';

/** Whether the time that tasks take is measured, and what an hour costs. */
export interface ProjectTracking {
  readonly trackTime: boolean;
  readonly remindOnComplete: boolean;
  readonly billable: boolean;
  readonly hourlyRate: number;
}

export interface ProjectLane {
  readonly status: TaskStatus;
  readonly label: string;
  readonly color: string;
  readonly enabled: boolean;
  readonly order: number;
  readonly wipLimit: number | null;
}

/** As the backend names and keeps it. */
export interface ProjectConfig {
  readonly taskTypesEnabled?: readonly TaskType[];
  readonly fields?: readonly FlowFieldConfig[];
  readonly stageConfig?: readonly ProjectLane[];
  readonly tracking?: Partial<ProjectTracking>;
  readonly goalConfig?: UnknownRecord;
  readonly defaultView?: string;
  readonly automations?: readonly CrmAutomationRule[];
}

export interface TaskProjectRow extends ProjectConfig {
  readonly id: string;
  readonly user_id: string;
  readonly name: string;
  readonly icon: string | null;
  readonly color: string | null;
  readonly order_index: number;
  readonly is_crm_default: boolean;
  /** The flow that it follows. */
  readonly mirror_flow_id: string | null;
  readonly is_system_mirror: boolean;
  readonly archived_at: string | null;
  readonly created_at: string;
  readonly updated_at: string;
}

export type ProjectLook = Pick<TaskProjectRow, 'name' | 'icon' | 'color'>;

const CONFIG_FIELDS = [
  'taskTypesEnabled',
  'fields',
  'stageConfig',
  'tracking',
  'goalConfig',
  'defaultView',
  'automations',
] as const;

const call = (name: string, args: UnknownRecord = {}) => backendMutation(`taskProjects:${name}`, args);
const list = async (name: string) => {
  const rows = await backendQuery(`taskProjects:${name}`);
  return Array.isArray(rows) ? rows.map(taskProjectFromBackend) : [];
};

export const taskProjectsBackend = {
  /** Makes the projects that follow flows, and renames them with these. */
  async syncMirrors() {
    const { migrated, alreadyApplied, version } = fieldsOf(await call('syncFlowMirrorProjects'));
    return { migrated, alreadyApplied, version };
  },
  list: () => list('listTaskProjects'),
  listTrashed: () => list('listTrashedTaskProjects'),
  create: async ({ name, icon, color }: ProjectLook) =>
    taskProjectFromBackend(await call('createTaskProject', { name, icon, color })),
  /** One call for each change. Those before one that fails stay. */
  async update(id: string, { name, color, icon }: Partial<ProjectLook>): Promise<TaskProjectRow> {
    const changes = [
      ['renameTaskProject', 'name', name],
      ['setTaskProjectColor', 'color', color],
      ['setTaskProjectIcon', 'icon', icon],
    ] as const;
    let answer: unknown;
    for (const [change, field, value] of changes) {
      if (value !== undefined) answer = await call(change, { id, [field]: value });
    }
    if (answer === undefined) throw new Error('updateTaskProject: nothing to update');
    return taskProjectFromBackend(answer);
  },
  updateConfig: async (id: string, config: ProjectConfig) =>
    taskProjectFromBackend(await call('updateTaskProjectConfig', { id, ...config })),
  /** False for one that is gone for good. */
  delete: async (id: string) => fieldsOf(await call('deleteTaskProject', { id }))['trashed'] === true,
  restore: (id: string) => call('restoreTaskProject', { id }),
  purge: (id: string) => call('purgeTaskProject', { id }),
  reorder: (orderedIds: readonly string[]) => call('reorderTaskProjects', { orderedIds }),
};

export function taskProjectFromBackend(value: unknown): TaskProjectRow {
  const record = fieldsOf(value);
  const createdAt = toIsoDate(record['createdAt'] ?? record['_creationTime']);
  // What the backend keeps is what this client sent.
  const config: ProjectConfig = Object.fromEntries(
    CONFIG_FIELDS.flatMap((name) => (record[name] === undefined ? [] : [[name, record[name]]])),
  );
  return {
    id: recordId(record),
    user_id: rowText(record['userId']),
    name: rowText(record['name']),
    icon: textOrNull(record['icon']),
    color: textOrNull(record['color']),
    order_index: numberFrom(record['orderIndex']) ?? 0,
    is_crm_default: record['isCrmDefault'] === true,
    mirror_flow_id: textOrNull(record['mirrorFlowId']),
    is_system_mirror: record['isSystemMirror'] === true,
    archived_at: toIsoDateOrNull(record['archivedAt']),
    ...config,
    created_at: createdAt,
    updated_at: toIsoDateOrNull(record['updatedAt']) ?? createdAt,
  };
}
