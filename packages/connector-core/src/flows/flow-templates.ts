/**
 * Which fields the cards of a flow have: the flow's template names them, and their definitions lie among those of the whole account.
 * A flow without a template has the fields of its own list. Whoever changes fields asks for the template to be made first.
 */
import { fieldsOf } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { recordsOf } from '../entities/entity-rows';
import { textOf } from '../record-values';
import { ToolRefusal } from '../results/tool-refusal';
import {
  type FieldDefinition,
  type FieldRowInUse,
  type FieldUse,
  readDefinition,
  readUse,
  rowsOfFlowList,
} from './field-rows';

/**
 * The uses stand in the order in which the backend gives them, not in that of display: rowsInOrder
 * sorts them by their own order. The revision is 0 where the answer has no number for it.
 */
export interface FlowTemplate {
  readonly uses: readonly FieldUse[];
  readonly revision: number;
}

/**
 * Both come from one answer of the backend, so the use in each row is one of the template's uses.
 * The template can name more fields than there are rows, as a use whose definition isn't found
 * among the living ones gets no row.
 */
export interface FlowFields {
  readonly template: FlowTemplate;
  /** The fields that aren't in the trash, in their order. */
  readonly rows: readonly FieldRowInUse[];
}

type Backend = Pick<BackendEntities, 'crm' | 'properties'>;

export const flowAggregator = (id: string) => ({ type: 'flow', id });

/** Undefined for a flow whose fields nobody has changed yet. */
export async function readTemplate({ properties }: Backend, flowId: string): Promise<FlowTemplate | undefined> {
  // Only reads. Null and undefined both end as undefined, the sign by which flowFields turns to
  // the flow's own list.
  const template = await properties.getTemplate(flowAggregator(flowId));
  return template == null ? undefined : templateFrom(template);
}

export async function templateToChange({ properties }: Backend, flowId: string): Promise<FlowTemplate> {
  // Unlike readTemplate, this gives a template in any case, so callers need no second path for a
  // flow without one.
  return templateFrom(await properties.materializeTemplate(flowAggregator(flowId)));
}

export async function flowFields(backend: Backend, flowId: string): Promise<readonly FieldRowInUse[]> {
  const template = await readTemplate(backend, flowId);
  // That there is a template decides, not what it holds: one without uses gives no rows and
  // doesn't fall back to the flow's own list.
  return template ? rowsOfTemplate(backend, template) : fieldsOfFlowList(backend, flowId);
}

export async function flowFieldsToChange(backend: Backend, flowId: string): Promise<FlowFields> {
  // The template has to come first, as the rows are worked out from its uses. Asking for the rows
  // through flowFields instead could give those of the flow's own list, which belong to no
  // template.
  const template = await templateToChange(backend, flowId);
  return { template, rows: await rowsOfTemplate(backend, template) };
}

export async function trashedFlowFields(backend: Backend, flowId: string): Promise<readonly FieldRowInUse[]> {
  const template = await readTemplate(backend, flowId);
  if (!template) return [];
  const named = new Set(template.uses.map(({ fieldId }) => fieldId));
  const found: FieldDefinition[] = [];
  // Goes through the whole trash with no early end, unlike rowsOfTemplate: the template also names
  // living fields, which never turn up here, so the names would not run out.
  for await (const field of definitions(backend, true)) if (named.has(field.id)) found.push(field);
  return rowsInOrder(template, found);
}

export async function fieldsOfFlowList({ crm }: Backend, flowId: string): Promise<readonly FieldRowInUse[]> {
  return rowsOfFlowList(flowId, fieldsOf(await crm.getFlow(flowId))['fields']);
}

/** For one whose answer was lost when it was made. */
export async function findDefinition(backend: Backend, key: string): Promise<FieldDefinition | undefined> {
  // Returning ends the generator too, so no further page is asked for. Fields in the trash aren't
  // searched.
  for await (const field of definitions(backend, false)) if (field.key === key) return field;
  return undefined;
}

function templateFrom(template: unknown): FlowTemplate {
  const { fields, revision } = fieldsOf(template);
  return { uses: recordsOf(fields).map(readUse), revision: typeof revision === 'number' ? revision : 0 };
}

async function rowsOfTemplate(backend: Backend, template: FlowTemplate): Promise<readonly FieldRowInUse[]> {
  const wanted = new Set(template.uses.map(({ fieldId }) => fieldId));
  const found: FieldDefinition[] = [];
  // Has to come before the loop, whose own check is reached only after a first page was fetched.
  if (wanted.size === 0) return [];
  for await (const field of definitions(backend, false)) {
    // delete is true only the first time, so it both tests a field and ticks it off. With a and b
    // wanted and both on the first page, the loop ends there: no second page is requested, and the
    // limit on pages can't refuse what was already found.
    if (wanted.delete(field.id)) found.push(field);
    if (wanted.size === 0) break;
  }
  return rowsInOrder(template, found);
}

/**
 * Uses without a definition among the found ones drop out. With uses x (order 2), y (order 1) and
 * z (order 3), and only x and y found, the rows are y, x. The template's own list stays as it was,
 * since toSorted makes a new one.
 */
function rowsInOrder({ uses }: FlowTemplate, found: readonly FieldDefinition[]): readonly FieldRowInUse[] {
  const fieldOf = new Map(found.map((field) => [field.id, field]));
  return uses
    .toSorted((a, b) => a.order - b.order)
    .flatMap((use) => {
      const field = fieldOf.get(use.fieldId);
      return field ? [{ field, use }] : [];
    });
}

const PAGE = 100;
/**
 * With 100 to a page, the walk ends after at most 5,000 definitions.
 */
const MOST_PAGES = 50;

/** Those of the whole account, either living or in the trash. */
async function* definitions({ properties }: Backend, inTrash: boolean): AsyncGenerator<FieldDefinition> {
  let cursor: string | null = null;
  for (let count = 0; count < MOST_PAGES; count += 1) {
    const answer = fieldsOf(await properties.list({ numItems: PAGE, cursor }, inTrash));
    yield* recordsOf(answer['page']).map(readDefinition);
    // Comes after the yield, so that the fields of the last page are handed on as well.
    if (answer['isDone'] === true) return;
    cursor = textOf(answer['continueCursor']) || null;
  }
  // Reached only by a caller that still asks after the last permitted page. One that stopped
  // earlier has its result, and one that needs them all gets a refusal instead of a list that
  // silently lacks some.
  throw new ToolRefusal(
    inTrash
      ? "This account has too many fields in Trash to list this Flow's from here. The user can restore them in Quenvarlis, in the Flow's settings."
      : "This account has too many fields to list this Flow's fields from here. The user can manage them in Quenvarlis, in the Flow's settings.",
  );
}
