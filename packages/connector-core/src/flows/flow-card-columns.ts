/** Shows or hides the columns that a card has by itself. The flow's own list says which. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { fieldsOf } from '@quenvarlis/api-client';
import type { BackendEntities } from '../entities/backend-entities';
import { recordsOf, rowWithId } from '../entities/entity-rows';
import { inTurn } from '../results/edit-conflict';
import { ToolRefusal } from '../results/tool-refusal';

type Fields = Readonly<Record<string, unknown>>;

/** What each column shows of a card. */
const FLOW_CARD_COLUMNS: ReadonlyMap<string, string> = new Map([
  ['value', 'expectedRevenue'],
  ['close_date', 'expectedCloseDate'],
  ['company', 'company'],
  ['phone', 'phone'],
  ['email', 'email'],
  ['probability', 'probability'],
  ['source', 'source'],
  ['country', 'country'],
  ['address', 'address'],
  ['revenue_kind', 'revenueKind'],
  ['billing_cadence', 'billingCadence'],
  ['tags', 'tags'],
]);

type Column = ActionInput<'flows.set_card_column'>;

/** The whole list is sent, and the backend takes no word on which one it was based. */
export function setFlowCardColumn({ crm }: Pick<BackendEntities, 'crm'>, column: Column) {
  // The key names the flow and not the column, since all its columns stand in one list. If two
  // changes read that list at the same time, the later write would put back what the earlier one
  // had changed.
  return inTurn(`columns of ${column.flowId}`, () => setColumn(crm, column));
}

async function setColumn(crm: BackendEntities['crm'], { flowId, column, visible }: Column) {
  const key = FLOW_CARD_COLUMNS.get(column);
  if (key === undefined) {
    throw new ToolRefusal(`Unknown column. The columns are: ${[...FLOW_CARD_COLUMNS.keys()].join(', ')}.`);
  }
  const flow = await crm.getFlow(flowId);
  // `tags` is the one column that is open to flows of any sort.
  if (column !== 'tags' && !isSalesFlow(flow)) {
    throw new ToolRefusal(
      `This Flow has no ${column} column: only a sales Flow has contact and money columns. Its own fields are edited with quenvarlis_update_flow_field.`,
    );
  }
  // Cut down before the search, so that `entry` is one of the very objects in `list`; the
  // comparison by identity further down relies on it.
  const list = recordsOf(flow['fields']).map(storedEntry);
  const entry = list.find((one) => one['key'] === key);
  // Being required only stands in the way of hiding. Showing such a column goes on.
  if (entry?.['required'] === true && !visible) {
    throw new ToolRefusal(
      `The ${column} column is asked for when a card is created, so it stays visible. The user can stop asking for it in the Flow's settings.`,
    );
  }
  const answer = { flowId, column, visible };
  // A column without an entry counts as shown. Showing it therefore writes nothing, while hiding
  // it adds an entry.
  if (isShown(entry) === visible) {
    return { ...answer, applied: false, persisted: false, verified: true, unchanged: true };
  }

  const orders = list.flatMap(({ order }) => (typeof order === 'number' ? [order] : []));
  // A new entry goes to the end: after orders 0, 1 and 4 it gets 5. Without any orders it gets 0,
  // as `Math.max` of nothing would be -Infinity.
  const added = { key, enabled: visible, order: orders.length > 0 ? Math.max(...orders) + 1 : 0 };
  const fields = entry ? list.map((one) => (one === entry ? { ...one, enabled: visible } : one)) : [...list, added];
  const written = fieldsOf(await crm.updateFlow({ id: flowId, fields }));
  const saved = { ...answer, applied: true, persisted: true };
  try {
    const now = rowWithId(written['flows'], flowId) ?? (await crm.getFlow(flowId));
    const kept = recordsOf(now['fields']).find((one) => one['key'] === key);
    // The entry must really be there. `isShown` alone would take a missing one for a visible
    // column and confirm it wrongly.
    return { ...saved, verified: kept !== undefined && isShown(kept) === visible };
  } catch {
    // The write is done at this point, so a failed reading is reported instead of thrown.
    return { ...saved, verified: false, notice: NOT_READ_AGAIN };
  }
}

const NOT_READ_AGAIN = 'The column was saved, but the Flow could not be read again to verify it.';

const isShown = (entry: Fields | undefined) => entry?.['enabled'] !== false;

const STORED = ['key', 'enabled', 'required', 'order', 'label', 'type', 'custom', 'system', 'options'];

/** The backend refuses a list with anything else in it. */
function storedEntry(entry: Fields): Fields {
  // Only undefined is left out; false and null are stored values and stay.
  return Object.fromEntries(STORED.flatMap((name) => (entry[name] === undefined ? [] : [[name, entry[name]]])));
}

const OTHER_PRESETS = ['metas', 'proyectos', 'resolucion', 'ciclo'];

function isSalesFlow({ presetId, isDefault, flowType = 'cierre' }: Fields): boolean {
  if (presetId === 'ventas') return true;
  // Without the 'ventas' preset, only the default flow can be a sales flow, and a missing
  // `flowType` counts as 'cierre'. So { isDefault: true } is one, but not with the preset 'metas'.
  return !OTHER_PRESETS.includes(String(presetId)) && isDefault === true && flowType === 'cierre';
}
