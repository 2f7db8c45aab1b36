/**
 * Activities are tasks attached to a Flow card, with a due time. One of them may be the card's designated next step:
 * only its completion triggers next-step rules.
 */
import { action } from '../action';
import { idString } from '../define';
import { flag, object, oneOfWords, text } from '../json-schema';
import { ACTIVITY_TYPES } from '../schemas';

/**
 * The two sets differ in scope and risk: listing asks for flows.read, and the three changes ask
 * for flows.write.
 */
const read = { domain: 'flow_activities', scope: 'flows.read', risk: 'read', handlerBackend: 'backend' } as const;
const write = {
  domain: 'flow_activities',
  scope: 'flows.write',
  risk: 'reversible',
  handlerBackend: 'backend',
} as const;

/** What an activity holds, whether it is created by itself or as the follow-up of another. */
const activityFields = {
  type: oneOfWords(ACTIVITY_TYPES, 'Activity type.'),
  summary: text(1, 500),
  note: text(0, 20_000),
  dueAt: text(1, 64, 'Due date in ISO 8601.'),
  meetingMode: oneOfWords(
    ['in_person', 'virtual'],
    'Only meaningful for type meeting. Backend drops it for other types.',
  ),
};

/**
 * The entries build on one another: create makes the task, list_for_card gives its id, and
 * complete or cancel takes that id.
 */
export const flowActivityActions = [
  action('flow_activities.create', ['quenvarlis_create_flow_activity', 'quenvarlis_create_activity'], function () {
    // Of the spread activity fields, note and meetingMode stay optional. The flag isNextStep sits
    // here and not in activityFields, so the follow-up given to flow_activities.complete does not
    // offer it. Both tool names lead to this one definition, which also demands a request id.
    return {
      ...write,
      title: 'Crear una actividad',
      description: 'Schedule an activity on a Flow card.',
      verb: 'create',
      result: 'entity',
      requireRequestId: true,
      // Neither id is required here: the handler takes `cardId`, else `leadId`, and says so when both are missing.
      inputSchema: object(
        {
          cardId: idString('Flow card ID.'),
          leadId: idString('Legacy alias for cardId. Prefer cardId.'),
          isNextStep: flag(
            'Designate this real task as the card next step. Only completion of the designated task can trigger next-step rules.',
          ),
          ...activityFields,
        },
        ['type', 'summary', 'dueAt'],
      ),
    };
  }),
  action('flow_activities.list_for_card', 'quenvarlis_list_flow_activities_for_card', function () {
    // The ids that come back are task ids, the ones that complete and cancel expect; the cardId
    // given here does not serve there.
    return {
      ...read,
      title: 'Listar actividades de una tarjeta',
      description: 'List activity tasks associated with a Flow card.',
      verb: 'list_for_card',
      result: 'collection',
      inputSchema: object({ cardId: idString() }, ['cardId']),
    };
  }),
  action('flow_activities.complete', 'quenvarlis_complete_flow_activity', function () {
    // The follow-up may be left out, but once given it needs type, summary and dueAt: {id:
    // 'task_1', next: {type: ..., summary: 'Call back'}} is refused for lack of a date. It carries
    // no card id, since the activity being completed already belongs to a card. Rules run after
    // the answer, so the result may not show their effects yet.
    return {
      ...write,
      title: 'Completar una actividad',
      description:
        'Mark an activity task of a Flow card as done, optionally scheduling a designated follow-up. Completing the designated next step can trigger active "next_step_completed" rules; completing another linked task does not. Rule effects arrive asynchronously: reread the card and its tasks after the automation events arrive.',
      verb: 'complete',
      result: 'entity',
      inputSchema: object(
        {
          id: idString('Task ID of the activity (same id returned by flow_activities.list_for_card).'),
          next: object(
            activityFields,
            ['type', 'summary', 'dueAt'],
            'Follow-up activity to schedule, with the same rules as the fields of flow_activities.create.',
          ),
        },
        ['id'],
      ),
    };
  }),
  action('flow_activities.cancel', 'quenvarlis_cancel_flow_activity', function () {
    // Works on the task id, like complete, but offers no follow-up and returns an operation
    // instead of an entity.
    return {
      ...write,
      title: 'Cancelar una actividad',
      description: 'Cancel a planned Flow card activity task.',
      verb: 'cancel',
      result: 'operation',
      inputSchema: object({ id: idString('Task ID of the activity.') }, ['id']),
    };
  }),
];
