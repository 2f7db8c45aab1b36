/** Follows a place in the note while something that belongs there is on its way, and the person goes on writing. */
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { clamp } from '@/domain/numbers';
import { endOfChange } from './changed-ranges';

/** A place that is null is forgotten. */
type Change = readonly [id: symbol, place: number | null];

/** What was on its way to a place has come, and ends here. */
interface Arrived {
  readonly id: symbol;
  readonly end: number;
}

/** In the order in which they were set. */
type Places = ReadonlyMap<symbol, number>;

const KEY = new PluginKey<Places>('qv-followed-places');
const ARRIVED = 'qv-arrived';

export const followedPlacesPlugin = $prose(
  () => new Plugin<Places>({ key: KEY, state: { init: () => new Map(), apply: follow } }),
);

function follow(tr: Transaction, places: Places): Places {
  const change: Change | undefined = tr.getMeta(KEY);
  if (!change && (places.size === 0 || !tr.docChanged)) return places;
  const arrived: Arrived | undefined = tr.getMeta(ARRIVED);
  const next = new Map<symbol, number>();
  for (const [id, place] of places) {
    const isBehind = arrived && next.has(arrived.id) && areNeighbours(tr.before, places, arrived.id, id);
    // What is written right at the place comes behind it.
    next.set(id, isBehind ? arrived.end : tr.mapping.map(place, -1));
  }
  if (!change) return next;
  const [id, place] = change;
  if (place === null) next.delete(id);
  else next.set(id, place);
  return next;
}

/** Whether both would come to stand side by side: at one point of a text, or as pictures below one line. */
function areNeighbours(doc: Node, places: Places, one: symbol, other: symbol): boolean {
  const resolve = (id: symbol) => doc.resolve(places.get(id) ?? 0);
  const [$one, $other] = [resolve(one), resolve(other)];
  const arePictures = one.description === 'picture' && other.description === 'picture';
  return pointIn($one) === pointIn($other) || (arePictures && $one.parent.isTextblock && $one.sameParent($other));
}

/** The place of an empty line is the one before it. */
function pointIn({ nodeAfter, pos }: ResolvedPos): number {
  return nodeAfter?.isTextblock ? pos + 1 : pos;
}

/** What is on its way there. Pictures are announced in the note meanwhile. */
type Arrival = 'text' | 'picture';

export function followedPlaces(state: EditorState, arrival: Arrival): readonly number[] {
  return Array.from(KEY.getState(state) ?? []).flatMap(([id, place]) => (id.description === arrival ? [place] : []));
}

export interface FollowedPlace {
  /** Null once the note is closed, or another one is shown by the same editor. */
  readonly now: () => number | null;
  /** For the transaction that has just brought what was on its way: what was to come there later comes behind it. */
  readonly arrive: (tr: Transaction) => Transaction;
}

/** For as long as the work takes. What is written meanwhile in an empty line at that place comes behind it, too. */
export async function followPlace<Result>(
  view: EditorView,
  position: number,
  work: (place: FollowedPlace) => Promise<Result>,
  arrival: Arrival = 'text',
): Promise<Result> {
  const id = Symbol(arrival);
  const tell = (place: number | null) => {
    view.dispatch(view.state.tr.setMeta(KEY, [id, place] satisfies Change).setMeta('addToHistory', false));
  };
  const now = () => (view.isDestroyed ? null : (KEY.getState(view.state)?.get(id) ?? null));
  const arrive = (tr: Transaction) => tr.setMeta(ARRIVED, { id, end: endOfChange(tr).to } satisfies Arrived);
  const { doc } = view.state;
  const { parent, pos } = doc.resolve(clamp(position, 0, doc.content.size));
  tell(parent.isTextblock && parent.content.size === 0 ? pos - 1 : pos);
  try {
    return await work({ now, arrive });
  } finally {
    if (now() !== null) tell(null);
  }
}
