/** The views that people saved over a folder, a project or a flow. */
import { type BackendCall, mutation, query } from './backend-module';
import type { FieldEntity } from './field-values';

interface SavedView {
  readonly aggregator: FieldEntity;
  readonly name: string;
  readonly view: unknown;
  readonly clientFilter?: unknown;
}

const viewsOf = ({ db }: BackendCall) => db.table<SavedView>('propertyViews');

export const savedViews = {
  listViews: query((call, { aggregator: { type, id } }: Pick<SavedView, 'aggregator'>) =>
    viewsOf(call)
      .all()
      .filter(({ aggregator }) => aggregator.type === type && aggregator.id === id)
      .map(({ _id, ...view }) => ({ ...view, id: _id, deletedAt: null })),
  ),
  /** Gives the view's id. */
  saveView: mutation((call, view: SavedView) => viewsOf(call).insert(view)._id),
};
