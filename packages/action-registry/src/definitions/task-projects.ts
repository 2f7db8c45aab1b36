/**
 * Task projects: named groups of tasks with lanes, fields, goals and rules of their own. They answer to the permission
 * scopes of tasks.
 */
import { action } from '../action';
import { idString } from '../define';
import { list, nullable, object, text } from '../json-schema';
import {
  automationRuleSchema,
  fieldConfigSchema,
  goalConfigSchema,
  taskStageConfigSchema,
  taskTrackingSchema,
} from '../schemas';

/**
 * Declares the actions that list, create, configure, copy, delete and order task projects. A
 * project starts with little more than a name, and update then sets its stages, fields, goals and
 * rules. List has to come before an update that touches rules, because update replaces the stored
 * rule list with the one it receives. The write base serves every action but list, and delete
 * overrides part of it.
 */
const write = {
  domain: 'task_projects',
  scope: 'tasks.write',
  risk: 'reversible',
  handlerBackend: 'backend',
} as const;

/**
 * Spread into create and update so that both accept the same values. Each may be a string, null or
 * left out, since neither schema names them as required.
 */
const look = { icon: nullable(text(0, 100)), color: nullable(text(0, 100)) };

export const taskProjectActions = [
  action('task_projects.list', 'quenvarlis_list_task_projects', function () {
    // Written out in full because the base above carries the write scope and risk, which don't fit
    // a read. Its result is also the source of the rules that update needs sent back.
    return {
      title: 'Listar proyectos de tareas',
      description: "List the user's task projects.",
      domain: 'task_projects',
      verb: 'list',
      scope: 'tasks.read',
      risk: 'read',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({}),
    };
  }),
  action('task_projects.create', 'quenvarlis_create_task_project', function () {
    // Stages, fields, goals and rules aren't accepted here; a new project gets them through
    // update, with the id this call returns.
    return {
      ...write,
      title: 'Crear un proyecto de tareas',
      description: 'Create a task project.',
      verb: 'create',
      result: 'entity',
      inputSchema: object({ name: text(1, 200), ...look }, ['name']),
    };
  }),
  action('task_projects.update', 'quenvarlis_update_task_project', function () {
    // Only id is required. The description is kept as separate sentences and joined with spaces
    // into one string. With rules A and B stored, adding C means sending A, B and C; sending C
    // alone would drop the other two, and an empty list, which the schema allows, would leave
    // none. One active rule that can't run fails the whole call, so the other changes sent with it
    // don't go through either.
    return {
      ...write,
      title: 'Actualizar un proyecto de tareas',
      description: [
        "Update a task project's configuration: name, icon, color, views, stages, tracking, goals and rules.",
        "automations replaces the project's whole rule list: read the current rules with quenvarlis_list_task_projects first and send them back together with the change.",
        'A project rule runs when a task is created in the project (trigger entity_created) or enters a lane (trigger stage_entered, whose stageIds are lanes such as today, active, waiting, blocked or completed). It moves the task to a lane (action move_stage with stageId), marks it urgent (action mark_urgent) or creates a follow-up task (action create_task with title and dueDays).',
        'An active rule that the project cannot run makes the whole call fail with its reason. A stored rule whose lane was turned off comes back with status needs_setup and its setupReason. Tell the person in either case.',
      ].join(' '),
      verb: 'update',
      result: 'entity',
      inputSchema: object(
        {
          id: idString('Task project ID.'),
          name: text(1, 200),
          ...look,
          defaultView: text(0, 100),
          taskTypesEnabled: list(
            text(1, 64),
            0,
            16,
            'Enabled task archetypes for this project (task/recurring/habit/vice).',
          ),
          fields: list(fieldConfigSchema, 0, 100),
          stageConfig: list(taskStageConfigSchema, 0, 16),
          tracking: taskTrackingSchema,
          goalConfig: goalConfigSchema,
          automations: list(automationRuleSchema, 0, 100, "The project's full rule list, the same shape Flows use."),
        },
        ['id'],
      ),
    };
  }),
  action('task_projects.duplicate', 'quenvarlis_duplicate_task_project', function () {
    // Without a name, a project called Casa is copied as "Casa (copy)", with the suffix in English
    // whatever the person's language. That is why the caller is asked to supply one.
    return {
      ...write,
      title: 'Duplicar un proyecto de tareas',
      description:
        'Duplicate a task project. The copy keeps the icon, the color and the whole configuration (states, fields, task types, goals, rules and default view) and starts without tasks. Name the copy in the person\'s language with name; without it, the copy takes the name of the project it copies followed by "(copy)".',
      verb: 'duplicate',
      result: 'entity',
      inputSchema: object({ id: idString('ID of the project to copy.'), name: text(1, 200, 'Name of the copy.') }, [
        'id',
      ]),
      effects: 'Creates a new project with the same configuration and no tasks.',
    };
  }),
  // The project goes to the trash, but its tasks lose their place until a person restores it in the app.
  action('task_projects.delete', 'quenvarlis_delete_task_project', function () {
    // scope and risk must stay below the spread: the later property wins, so above it they would
    // fall back to tasks.write and reversible.
    return {
      ...write,
      title: 'Eliminar un proyecto de tareas',
      description:
        'Move a task project to Papelera, keeping its whole setup. Its tasks wait in the inbox and return with the project when the person restores it from Papelera in the app.',
      verb: 'delete',
      scope: 'tasks.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: object({ id: idString('Task project ID.') }, ['id']),
    };
  }),
  action('task_projects.reorder', 'quenvarlis_reorder_task_projects', function () {
    // The place of each id in the array is its place on screen. The list takes from 1 to 200 ids.
    return {
      ...write,
      title: 'Reordenar proyectos de tareas',
      description: 'Persist task project display order.',
      verb: 'reorder',
      result: 'operation',
      inputSchema: object({ orderedIds: list(idString(), 1, 200) }, ['orderedIds']),
    };
  }),
];
