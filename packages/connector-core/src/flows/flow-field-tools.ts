/** The tools of the fields that a flow adds to its cards, and of the columns that the cards have by themselves. */
import { toolsOf } from '../entities/action-calls';
import type { ToolFamily } from '../tool-family';
import { setFlowCardFields } from './card-field-values';
import { setFlowCardColumn } from './flow-card-columns';
import {
  createFlowField,
  listTrashedFlowFields,
  restoreFlowField,
  trashFlowField,
  updateFlowField,
} from './flow-fields';
import { readFlowFields } from './read-flow-fields';

/**
 * Ties the names of actions to the functions that carry them out. Those take the entities first,
 * so the entries turn the arguments around, and list_trashed hands on the flow id alone. No rule
 * is kept here: refusals such as a name already taken come from the functions, which therefore
 * hold for other callers too.
 */
export const flowFieldTools: ToolFamily = toolsOf({
  'flow_fields.get': (input, entities) => readFlowFields(entities, input),
  'flow_fields.create': (input, entities) => createFlowField(entities, input),
  'flow_fields.update': (input, entities) => updateFlowField(entities, input),
  'flow_fields.list_trashed': ({ flowId }, entities) => listTrashedFlowFields(entities, flowId),
  'flow_fields.trash': (input, entities) => trashFlowField(entities, input),
  'flow_fields.restore': (input, entities) => restoreFlowField(entities, input),
  'flow_cards.set_fields': (input, entities) => setFlowCardFields(entities, input),
  'flows.set_card_column': (input, entities) => setFlowCardColumn(entities, input),
});
