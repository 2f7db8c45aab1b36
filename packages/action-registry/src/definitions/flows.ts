/**
 * Flows: pipelines whose stages hold cards, with their fields, rules and saved views. The entity capabilities derive a
 * row from each action here, so a new one is offered in menus without a further change.
 */
import { action } from '../action';
import { dataOutput, idString, LIST_CURSOR, openObject, pageOutput } from '../define';
import { either, flag, integer, list, nullable, number, object, oneOfWords, text } from '../json-schema';
import {
  automationRuleSchema,
  fieldConfigSchema,
  flowStageInputSchema,
  flowStageSchema,
  goalConfigSchema,
  offsetCursorField,
  offsetPageSchema,
} from '../schemas';
import { FLOW_CARD_COLUMNS } from './flow-fields';

/**
 * Common keys of the actions that leave Flows unchanged. It is spread before the other keys, so a
 * definition can still replace one of them.
 */
const read = { domain: 'flows', scope: 'flows.read', risk: 'read', handlerBackend: 'backend' } as const;
/**
 * Default for changes to Flows. flows.delete_permanently replaces both scope and risk, and
 * flows.set_automation_enabled replaces the risk. Those keys must stay after the spread, or the
 * milder values here would win.
 */
const write = { domain: 'flows', scope: 'flows.write', risk: 'reversible', handlerBackend: 'backend' } as const;

/**
 * Used under two key names: `id` where the Flow itself is the target, and `flowId` where the call
 * acts on its columns or views. Callers must send the name that the action declares.
 */
const flowId = idString('Flow ID.');
/**
 * Whole input of the actions that need nothing but the Flow, from flows.get to the permanent
 * delete. Adding a key here would add it to all of them, the destructive one included.
 */
const byId = object({ id: flowId }, ['id']);

/** What a new Flow and an existing one take alike. */
const flowSettings = {
  flowType: oneOfWords(['cierre', 'estado', 'progreso'], 'Flow archetype.'),
  followUpMode: oneOfWords(['finite', 'ongoing', 'recurring']),
  fields: list(fieldConfigSchema, 0, 100),
  currency: text(0, 16),
  currencySymbolPosition: text(0, 32),
  defaultView: text(0, 100),
  goalConfig: goalConfigSchema,
};

/**
 * The entries cover the life of a Flow. flows.archive puts it in the trash, flows.list_archived
 * shows what is there, and from there flows.restore brings it back or flows.delete_permanently
 * ends it. Permanent deletion is described for a Flow already in the trash, so archiving comes
 * first.
 */
export const flowActions = [
  action('flows.list', ['quenvarlis_list_flows', 'quenvarlis_list_crm'], function () {
    // Answers to two tool names with one definition. It takes no input, so a caller cannot narrow
    // or page the snapshot, which is why the description sends assistants to flows.list_compact.
    // It also names its surfaces itself.
    return {
      ...read,
      title: 'Listar flujos',
      description:
        'Get the complete Flows snapshot: flows, cards, activities and recent events. Not for textual assistant discovery — use flows.list_compact instead.',
      verb: 'list',
      // One snapshot, too large to hand to a model.
      result: 'entity',
      surfaces: ['mcp', 'cli', 'desktop', 'web'],
      inputSchema: object({}),
    };
  }),
  action('flows.list_compact', 'quenvarlis_list_flows_compact', function () {
    // Row of the compact list. `flowType` is not in the required list, so a reader must cope with
    // a row that lacks it. The counts stand in for the stages and cards, which keeps a row small.
    const compactFlow = object(
      {
        id: text(1, 200),
        title: text(0, 500),
        stageCount: integer({ minimum: 0 }),
        cardCount: integer({ minimum: 0 }),
        flowType: text(0, 32),
      },
      ['id', 'title', 'stageCount', 'cardCount'],
    );
    // A page holds at most 40 rows. With 95 Flows and a limit of 40, the pages hold 40, 40 and 15
    // rows, and the last comes with a null `nextCursor`. Stopping at the first page would miss 55
    // Flows.
    return {
      ...read,
      title: 'Listar flujos (compacto)',
      description:
        'List one bounded metadata page of Flows (id, title, stage/card counts). Bodies and activities are omitted. Follow nextCursor until null, then use flows.get or flow_cards.list_active.',
      verb: 'list_compact',
      result: 'collection',
      inputSchema: object({
        ...offsetCursorField,
        limit: integer({ minimum: 1, maximum: 40 }, 'Maximum Flow metadata rows in this page.'),
      }),
      outputSchema: object({ data: offsetPageSchema(compactFlow) }, ['data']),
    };
  }),
  action('flows.create', 'quenvarlis_create_flow', function () {
    // Only `name` is required. Stages can be given as bare names or as full definitions, 1 to 10
    // in either form, and the order of the names is the order of the stages. `timezone` stands
    // outside `flowSettings`, so it can be set here but is not among the inputs of flows.update.
    return {
      ...write,
      title: 'Crear un flujo',
      description: 'Create a Flow with its stages and behavior type.',
      verb: 'create',
      result: 'entity',
      inputSchema: object(
        {
          name: text(1, 200, 'Flow name.'),
          stageNames: list(text(1, 100), 1, 10, 'Ordered stage names.'),
          stages: list(flowStageInputSchema, 1, 10, 'Full stage definitions with kind/probability/color/wipLimit.'),
          presetId: oneOfWords(
            ['ventas'],
            'Leave out for a neutral Flow. ventas adds amount, probability, the sales views and its rules. Stage templates such as goals, projects, resolution or cycle are only a list of stage names: send them in stageNames.',
          ),
          requestId: text(8, 128),
          automations: list(automationRuleSchema, 0, 100),
          ...flowSettings,
          timezone: text(0, 100, 'IANA timezone.'),
        },
        ['name'],
      ),
    };
  }),
  action('flows.update', 'quenvarlis_update_flow', function () {
    // `stages` is the full new list, so a state missing from it is removed. With states A, B and
    // C, sending A and C with a move from B to C puts the cards of B in C; without the move they
    // go to A, the first state. Existing IDs have to be sent back, since cards and rules refer to
    // them. `automations` also replaces the whole set: to add one rule, send the present ones
    // along with it.
    return {
      ...write,
      title: 'Actualizar un flujo',
      description:
        'Update a Flow, its states, fields, rules or follow-up lifecycle. When sending stages, include the existing stage IDs so that card placement and rule references stay stable. To delete a state, send stages without it together with stageMoves that say where its cards go, all in the same call. trackingStatus pauses, resumes or completes the tracking without trashing data. automations replaces the whole rule configuration; it does not append.',
      verb: 'update',
      result: 'entity',
      inputSchema: object(
        {
          id: flowId,
          name: text(1, 200),
          trackingStatus: oneOfWords(['active', 'paused', 'completed']),
          stages: list(flowStageSchema, 1, 10),
          stageMoves: list(
            object(
              {
                from: text(1, 32, 'ID of a state left out of stages.'),
                to: text(1, 32, 'ID of a state kept in stages.'),
              },
              ['from', 'to'],
            ),
            0,
            10,
            'Only with stages. Where the cards of each removed state go. A removed state without a move sends its cards to the first state.',
          ),
          automations: list(
            automationRuleSchema,
            0,
            100,
            'Full automation definitions. Backend revalidates targets and rejects retired action kinds.',
          ),
          ...flowSettings,
        },
        ['id'],
      ),
    };
  }),
  action('flows.duplicate', 'quenvarlis_duplicate_flow', function () {
    // The copy has stage IDs of its own, so an ID read from the source Flow does not name a stage
    // of the copy. Read the copy before sending `stages` or `stageMoves` for it.
    return {
      ...write,
      title: 'Duplicar un flujo',
      description: 'Duplicate a Flow as an independent configuration with new stage IDs.',
      verb: 'duplicate',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('flows.list_archived', 'quenvarlis_list_archived_flows', function () {
    // Source of the IDs for flows.restore and flows.delete_permanently. Nothing leaves this list
    // by age, since Flows stay in the trash until one of those two is called.
    return {
      ...read,
      title: 'Listar flujos en la papelera',
      description: 'List Flows in the trash. They remain there until restored or permanently deleted.',
      verb: 'list_archived',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('flows.archive', 'quenvarlis_archive_flow', function () {
    // The verb is `trash` although the action name says archive, so code that goes by the verb
    // treats it as a move to the trash. It keeps the `reversible` risk because flows.restore
    // undoes it.
    return {
      ...write,
      title: 'Eliminar un flujo',
      description: 'Move a Flow and its cards out of active views into the trash.',
      verb: 'trash',
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('flows.restore', 'quenvarlis_restore_flow', function () {
    // Undoes flows.archive, and takes the ID of the Flow as flows.list_archived gives it.
    return {
      ...write,
      title: 'Restaurar un flujo',
      description: 'Restore a Flow from the trash.',
      verb: 'restore',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('flows.delete_permanently', 'quenvarlis_delete_flow', function () {
    // `scope` and `risk` replace those of `write`, so permission to edit Flows is not the one
    // declared for deleting them. The cards go with the Flow and no other action here brings them
    // back.
    return {
      ...write,
      title: 'Eliminar un flujo permanentemente',
      description: 'Permanently delete a Flow in the trash together with all of its cards. This cannot be undone.',
      verb: 'delete_permanently',
      scope: 'flows.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: byId,
    };
  }),
  action('flows.get', 'quenvarlis_get_flow', function () {
    // Returns a single Flow, where flows.list returns them all with their cards. The ID can come
    // from flows.list_compact, which leaves out the details that this call is for.
    return {
      ...read,
      title: 'Obtener un flujo',
      description: 'Get one Flow by ID from the workspace snapshot.',
      verb: 'get',
      result: 'entity',
      inputSchema: byId,
    };
  }),
  action('flows.reorder', 'quenvarlis_reorder_flows', function () {
    // The place in the array is the place on screen: sending b, a, c shows b first. The list holds
    // 1 to 200 IDs, so an empty order is rejected.
    return {
      ...write,
      title: 'Reordenar flujos',
      description: 'Persist the display order of Flows.',
      verb: 'reorder',
      result: 'operation',
      inputSchema: object({ orderedIds: list(idString(), 1, 200) }, ['orderedIds']),
    };
  }),
  action('flows.set_automation_enabled', 'quenvarlis_set_flow_automation_enabled', function () {
    // Marked `consequential`, above the default risk, because an enabled rule then acts by itself.
    // `enabled` gives the wanted state and does not toggle, so repeating a call with true leaves
    // the rule on. Pausing the Flow as a whole is `trackingStatus` in flows.update.
    return {
      ...write,
      title: 'Activar o pausar automatizaciones de un flujo',
      description:
        'Enable or disable one rule identified by ruleId in a Flow. This does not pause the whole Flow. Activation requires valid current state, field and destination references.',
      verb: 'set_automation_enabled',
      risk: 'consequential',
      result: 'entity',
      inputSchema: object({ id: idString(), ruleId: idString(), enabled: flag() }, ['id', 'ruleId', 'enabled']),
    };
  }),
  action('flows.list_automation_events', 'quenvarlis_list_flow_automation_events', function () {
    // `after` is required and sets where the events begin, while `cursor` moves through the pages
    // of that result. Keep `after` the same while following the cursor, otherwise the pages belong
    // to different queries. A page holds up to 100 events.
    return {
      ...read,
      title: 'Listar eventos de automatización',
      description: 'List automation run events for the workspace since a watermark.',
      verb: 'list_automation_events',
      result: 'collection',
      inputSchema: object(
        {
          after: number({}, 'Creation-time watermark.'),
          numItems: integer({ minimum: 1, maximum: 100 }),
          cursor: nullable(text(0, 500)),
        },
        ['after'],
      ),
      outputSchema: pageOutput(),
    };
  }),
  action('flows.set_card_column', 'quenvarlis_set_flow_card_column', function () {
    // The accepted columns come from FLOW_CARD_COLUMNS, so a column added there is accepted here
    // at once, but the description lists them by hand and has to be extended too. `visible` states
    // the wanted result, so sending false twice still leaves the column hidden. Hiding does not
    // clear what the cards hold.
    return {
      ...write,
      title: 'Mostrar u ocultar un dato de la tarjeta en un flujo',
      description:
        "Show or hide one of the card's own columns on every card of one Flow: value, close date, company, phone, email, probability, source, country, address, revenue kind, billing cadence or tags. Hiding keeps what each card has, showing brings it back. Only a sales Flow has the contact and money columns. To hide a field added to the Flow, Owner and Contact among them, use quenvarlis_update_flow_field instead.",
      verb: 'set_card_column',
      result: 'entity',
      inputSchema: object(
        {
          flowId,
          column: oneOfWords(FLOW_CARD_COLUMNS, 'The column of the card.'),
          visible: flag('true shows the column, false hides it.'),
        },
        ['flowId', 'column', 'visible'],
      ),
      outputSchema: dataOutput({
        flowId: text(),
        column: text(),
        visible: flag(),
        applied: flag(),
        persisted: flag(),
        verified: flag(),
      }),
      examples: [
        {
          title: 'Hide the phone on every card of a Flow',
          input: { flowId: 'flow_123', column: 'phone', visible: false, request_id: 'flow-column-1' },
        },
      ],
      effects: 'Every card of the Flow shows or stops showing that column, in every app.',
    };
  }),
  action('flows.list_upcoming', 'quenvarlis_list_upcoming_flow_activities', function () {
    // No input is required: without `flowId` it covers all Flows, and without `limit` it returns
    // 50 activities. The time zone decides which day counts as today, and so whether an activity
    // is overdue, due today or upcoming. The zone of the Flow comes first, then `timeZone`, then
    // UTC.
    return {
      ...read,
      title: 'Ver lo que sigue en todos los flujos',
      description:
        "List what comes next across every Flow in one call: the planned activities that have a date, soonest first, each with its card, its Flow and whether it is overdue, due today or upcoming. Use it for questions such as what is pending or overdue in the user's Flows; flowId narrows it to one Flow. Activities without a date and cards in Trash are left out.",
      verb: 'list_upcoming',
      result: 'entity',
      inputSchema: object({
        limit: integer({ minimum: 1, maximum: 200 }, 'How many activities to return. Defaults to 50.'),
        flowId: idString('Optional Flow ID, to look at one Flow only.'),
        timeZone: text(
          1,
          64,
          'IANA time zone of the user, such as America/Mexico_City. Used for a Flow that has none of its own. Defaults to UTC.',
        ),
        cursor: LIST_CURSOR,
      }),
      outputSchema: dataOutput({
        activities: list(openObject()),
        total: integer(),
        overdue: integer(),
        today: integer(),
        upcoming: integer(),
        truncated: flag(),
      }),
    };
  }),
  action('flows.list_views', 'quenvarlis_list_flow_views', function () {
    // Only reads the saved views. Putting one on screen is a separate step with ui.apply_view,
    // inside the app.
    return {
      ...read,
      title: 'Listar las vistas guardadas de un flujo',
      description:
        'List the saved views of a Flow with their conditions and order. Inside the app the assistant shows one on screen with ui.apply_view.',
      verb: 'list_views',
      result: 'entity',
      inputSchema: object({ flowId }, ['flowId']),
    };
  }),
  action('flows.save_view', 'quenvarlis_save_flow_view', function () {
    // A condition needs `field` and `op` but not `value`, since `exists` and `not_exists` have
    // nothing to compare with. A value is text or a list of up to 50 texts, so a span of 7 days is
    // sent as "7", and `between` takes a list of two dates. With one condition on stage and one on
    // tag, `all` keeps the cards that meet both, and `any` those that meet either. `sort` may be
    // left out, but if sent it needs `by`.
    return {
      ...write,
      title: 'Guardar una vista de un flujo',
      description:
        'Save a named view in a Flow, the same as "Guardar vista" in the app: the cards that meet its conditions, in its order. Condition fields: stage (a state ID or name); text (any of the card\'s words); tag; source; origin; relation (any, task, note or none); activity (any, none, planned, done, canceled, overdue, today or future); date:createdAt, date:generatedAt, date:lastActivityAt, date:expectedCloseDate, or date: and the key of a date field (dates as YYYY-MM-DD; within_last_days takes a number of days, between takes two dates); or the key of any field of the card, with a value of that field. Inside the app the assistant then shows the view on screen with ui.apply_view.',
      verb: 'save_view',
      result: 'entity',
      inputSchema: object(
        {
          flowId,
          name: text(1, 120, "Name of the view, in the person's language."),
          match: oneOfWords(['all', 'any'], 'all: a card meets every condition. any: one is enough. Defaults to all.'),
          conditions: list(
            object(
              {
                field: text(1, 200),
                op: oneOfWords([
                  'eq',
                  'not_eq',
                  'in',
                  'contains',
                  'not_contains',
                  'exists',
                  'not_exists',
                  'on',
                  'between',
                  'within_last_days',
                  'before',
                  'after',
                ]),
                value: either([text(0, 500), list(text(0, 500), 0, 50)]),
              },
              ['field', 'op'],
            ),
            0,
            20,
          ),
          sort: object(
            {
              by: oneOfWords(['manual', 'urgency', 'recent', 'name', 'value', 'generated']),
              direction: oneOfWords(['asc', 'desc']),
            },
            ['by'],
          ),
        },
        ['flowId', 'name'],
      ),
      effects: 'Adds a saved view to the Flow.',
    };
  }),
];
