/** The actions on the records that have an entity menu, by id, for those who need no more of the catalog than that. */
import type { Action } from './action';
import { type ActionBinding, toBinding } from './binding';
import { flowCardActions } from './definitions/flow-cards';
import { flowActions } from './definitions/flows';
import { folderActions } from './definitions/folders';
import { noteActions } from './definitions/notes';
import { taskProjectActions } from './definitions/task-projects';
import { taskActions } from './definitions/tasks';

const entityActions: readonly Action[] = [
  ...noteActions,
  ...taskActions,
  ...flowCardActions,
  ...folderActions,
  ...taskProjectActions,
  ...flowActions,
];

const actionsById = new Map(entityActions.map((action) => [action.id, action]));

/** The action with this id, never an older name of one. */
export function entityCatalogBindingForId(id: string): ActionBinding | null {
  const action = actionsById.get(id);
  return action ? toBinding(action.definition()) : null;
}
