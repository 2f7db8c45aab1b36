/** The views that people saved over a folder, a project or a flow. */
import { type BackendCall, mutation, query } from './backend-module';
import type { FieldEntity } from './field-values';

interface SavedView {
  readonly aggregator: FieldEntity;
  readonly name: string;
  readonly view: unknown;
  readonly clientFilter?: unknown;
  readonly deletedAt?: number | null;
}

/**
 * Clients send the aggregator along with these calls, but updating and deleting find the view by
 * `viewId` alone.
 */
type OfAggregator<Fields = object> = Fields & Pick<SavedView, 'aggregator'>;

const viewsOf = ({ db }: BackendCall) => db.table<SavedView>('propertyViews');

/**
 * Views leave here with `id` in place of `_id`, and with `deletedAt` as null where the row has
 * none. Deleted views stay in the list too; it's `deletedAt` that sets them apart.
 */
export const savedViews = {
  listViews: query((call, { aggregator: { type, id } }: OfAggregator) =>
    viewsOf(call)
      .all()
      .filter(({ aggregator }) => aggregator.type === type && aggregator.id === id)
      .map(({ _id, deletedAt = null, ...view }) => ({ ...view, id: _id, deletedAt })),
  ),
  /** Gives the view's id. */
  saveView: mutation((call, view: SavedView) => viewsOf(call).insert(view)._id),
  updateView: mutation((call, { viewId, name }: OfAggregator<{ viewId: string; name: string }>) => {
    viewsOf(call).patch(viewId, { name });
  }),
  deleteView: mutation((call, { viewId }: OfAggregator<{ viewId: string }>) => {
    // Marks the row and keeps it, with the cloud's own clock, which tests can move.
    viewsOf(call).patch(viewId, { deletedAt: call.cloud.now() });
  }),
};
