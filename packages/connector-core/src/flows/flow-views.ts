/** The views that people and assistants save over a flow: which cards, in which order. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf, isRecord } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { entityRowId, recordsOf, rowWithId } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { ToolRefusal } from '../results/tool-refusal';
import { resolveStageReference, stageCounts } from './flow-stages';
import { flowAggregator } from './flow-templates';

type SaveView = ActionInput<'flows.save_view'>;
/**
 * One entry of the optional list of conditions, taken from the schema of the tool so that the two
 * can't drift apart.
 */
type Condition = NonNullable<SaveView['conditions']>[number];

/**
 * Used where a sort is asked for without a direction: by "value" alone gives "desc", the highest
 * first. The type demands an entry for each way to sort, so a new one in the schema fails to
 * compile until it has a direction here.
 */
const SORT_DIRECTIONS: Readonly<Record<NonNullable<SaveView['sort']>['by'], 'asc' | 'desc'>> = {
  manual: 'asc',
  urgency: 'asc',
  recent: 'desc',
  name: 'asc',
  value: 'desc',
  generated: 'desc',
};

/**
 * Works in three steps: make sure of the flow and its stages, save, then read the views again. An
 * error from the first step means that nothing was saved; a failure in the last doesn't undo the
 * saving.
 */
export async function saveFlowView({ crm, properties, workspace }: BackendEntities, input: SaveView) {
  const flowId = input.flowId.trim();
  const name = input.name.trim();
  const { aggregators } = fieldsOf(fieldsOf(await workspace.getMap())['flows']);
  // Looked up before anything is saved, so that a wrong id ends in a refusal that says where to
  // find the right ones. The row also provides the flow's name for the answer.
  const flow = rowWithId(aggregators, flowId);
  if (!flow) throw new ToolRefusal(`No Flow with id "${flowId}". Read the IDs with quenvarlis_get_workspace_map.`);

  const conditions = await withStageIds(crm, flowId, input.conditions ?? []);
  const combinator = input.match === 'any' ? 'or' : 'and';
  // Numbers the rules by their place, from r1, which keeps the ids apart within the one group.
  const rules = conditions.map((condition, place) => ({ id: `r${place + 1}`, ...condition }));
  const { by, direction } = input.sort ?? {};
  // All conditions go into one group, with the same combinator inside and outside. For match "any"
  // with two conditions that is "or" around group g1, which holds r1 and r2 under "or". Without
  // conditions or a sort, the key is left out rather than sent empty.
  const filter = {
    ...(rules.length > 0 && { rules: { combinator, groups: [{ id: 'g1', combinator, rules }] } }),
    ...(by && { sort: { id: by, direction: direction ?? SORT_DIRECTIONS[by] } }),
  };
  const id = textOf(await properties.saveView(flowAggregator(flowId), name, { filters: [] }, filter));
  const answer = { id, name, flowId, flowName: flow['name'] };
  // Guards the reading only. By now the view exists, and an error thrown from here would look as
  // if saving had failed, which invites a second copy.
  try {
    const view = rowWithId(await properties.listViews(flowAggregator(flowId)), id);
    // False if the list lacks the new id or has it as deleted.
    return { ...answer, saved: view !== undefined && !view['deletedAt'] };
  } catch {
    return { ...answer, applied: true, persisted: true, verified: false, notice: NOT_LISTED };
  }
}

const NOT_LISTED = 'The view was saved, but the views of the Flow could not be read again to verify it.';

/** Models name a state as the person does. */
async function withStageIds(
  crm: BackendEntities['crm'],
  flowId: string,
  conditions: readonly Condition[],
): Promise<readonly Condition[]> {
  // Spares the request for the stages when no condition is about one.
  if (!conditions.some(({ field }) => field === 'stage')) return conditions;
  const stages = await stageCounts(crm, flowId);
  const idOf = (reference: string) => resolveStageReference(reference, stages);
  return conditions.map((condition) => {
    const { field, value } = condition;
    // A stage condition without a value has nothing to translate and passes as it is, like those
    // on other fields.
    if (field !== 'stage' || value === undefined) return condition;
    // Keeps the shape that was sent: one reference gives one id, a list gives a list in the same
    // order.
    return { ...condition, value: typeof value === 'string' ? idOf(value) : value.map(idOf) };
  });
}

export async function listFlowViews({ properties }: Pick<BackendEntities, 'properties'>, flowId: string) {
  const views = recordsOf(await properties.listViews(flowAggregator(flowId)));
  // Deleted views are still among those that the backend lists, so they are left out here.
  return { flowId, views: views.filter(({ deletedAt }) => !deletedAt).map(viewAsAsked) };
}

/** A stored view in the words in which one is saved. */
function viewAsAsked(view: Readonly<Record<string, unknown>>): object {
  // Undoes the shape that saveFlowView builds: "or" becomes "any" again, and the id of the sort
  // becomes "by". Each group keeps its own match, since a stored view may have several groups,
  // though saveFlowView writes one.
  const { rules, facets, sort } = fieldsOf(view['clientFilter']);
  const { combinator, groups } = fieldsOf(rules);
  const { id: by, direction } = fieldsOf(sort);
  return {
    id: entityRowId(view),
    name: view['name'],
    match: matchOf(combinator),
    groups: recordsOf(groups).map((group) => ({
      match: matchOf(group['combinator']),
      conditions: recordsOf(group['rules']).map(({ field, op, value }) => ({
        field,
        op,
        ...(value != null && { value }),
      })),
    })),
    ...(isRecord(facets) && Object.keys(facets).length > 0 && { quickFilters: facets }),
    ...(by != null && { sort: { by, direction } }),
  };
}

/**
 * Anything but "or", a missing combinator included, reads as "all". That mirrors saveFlowView,
 * which writes "and" for anything but "any".
 */
const matchOf = (combinator: unknown) => (combinator === 'or' ? 'any' : 'all');
