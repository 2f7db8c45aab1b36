/** Remembers a place in the note for something that is still on its way there, while the person goes on writing. */
import { Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

/** A place that is undefined is forgotten. */
type Change = readonly [id: symbol, place: number | undefined];

const KEY = new PluginKey<ReadonlyMap<symbol, number>>('qv-followed-places');

export const followedPlacesPlugin = $prose(
  () => new Plugin<ReadonlyMap<symbol, number>>({ key: KEY, state: { init: () => new Map(), apply: follow } }),
);

function follow(tr: Transaction, places: ReadonlyMap<symbol, number>): ReadonlyMap<symbol, number> {
  const change = tr.getMeta(KEY) as Change | undefined;
  if (!change && (places.size === 0 || !tr.docChanged)) return places;
  // What is written right at the place comes behind it.
  const next = new Map(Array.from(places, ([id, place]) => [id, tr.mapping.map(place, -1)]));
  if (change?.[1] !== undefined) next.set(change[0], change[1]);
  else if (change) next.delete(change[0]);
  return next;
}

export interface FollowedPlace {
  /** Null once the note is closed, or another one is shown by the same editor. */
  now(): number | null;
  forget(): void;
}

export function followPlace(view: EditorView, position: number): FollowedPlace {
  const id = Symbol('place');
  const tell = (place: number | undefined) => {
    view.dispatch(view.state.tr.setMeta(KEY, [id, place] satisfies Change).setMeta('addToHistory', false));
  };
  const now = () => (view.isDestroyed ? null : (KEY.getState(view.state)?.get(id) ?? null));
  tell(position);
  return {
    now,
    forget: () => {
      if (now() !== null) tell(undefined);
    },
  };
}
