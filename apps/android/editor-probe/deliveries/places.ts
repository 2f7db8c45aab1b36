/**
 * Follows through every edit where the app's texts belong and where they stand: places that the app remembers, texts that it
 * can still take back, and those taken back, which an undo returns. All of it lives as long as the page.
 */
import { type EditorState, Plugin, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { wordsBetween } from '@/editor/document/words-in-place';

export interface InsertedText extends TextRange {
  /** What the app put there, with line breaks between blocks. */
  readonly text: string;
}

/** Texts side by side are taken back as one. */
export interface RetractedText {
  /** By the ids of their deliveries, with their places from the beginning of them all. */
  readonly texts: ReadonlyMap<string, InsertedText>;
  readonly at: number;
  readonly size: number;
  readonly text: string;
}

export interface DeliveryPlaces {
  /** By the ids that the app knows them by. One that isn't here has no position yet. */
  readonly slots: ReadonlyMap<string, number>;
  /** By the ids of their deliveries. */
  readonly inserted: ReadonlyMap<string, InsertedText>;
  readonly retracted: readonly RetractedText[];
}

const KEY = new PluginKey<DeliveryPlaces>('qv-delivery-places');
const NO_PLACES: DeliveryPlaces = { slots: new Map(), inserted: new Map(), retracted: [] };

type Change = (places: DeliveryPlaces) => Partial<DeliveryPlaces>;

/** `onReturned` hears which retracted texts an undo brought back. */
export const deliveryPlacesPlugin = (onReturned: (ids: readonly string[]) => void) =>
  new Plugin<DeliveryPlaces>({
    key: KEY,
    state: {
      init: () => NO_PLACES,
      apply: (transaction, before) => {
        const places = transaction.docChanged ? moved(transaction, before, onReturned) : before;
        const change: Change | undefined = transaction.getMeta(KEY);
        return change ? { ...places, ...change(places) } : places;
      },
    },
  });

export function deliveryPlaces(state: EditorState): DeliveryPlaces {
  return KEY.getState(state) ?? NO_PLACES;
}

/** The change is made in the document after the transaction. */
export function withPlaces(transaction: Transaction, change: Change): Transaction {
  return transaction.setMeta(KEY, change);
}

export function changePlaces(view: EditorView, change: Change): void {
  view.dispatch(withPlaces(view.state.tr, change).setMeta('addToHistory', false));
}

/** Keeps a place for texts to come. They are inserted before it, so they stand in the order in which they came. */
export function rememberPlace(view: EditorView, slot: string, position: number): void {
  changePlaces(view, ({ slots }) => ({ slots: new Map(slots).set(slot, position) }));
}

function moved(
  { doc, mapping }: Transaction,
  { slots, inserted, retracted }: DeliveryPlaces,
  onReturned: (ids: readonly string[]) => void,
): DeliveryPlaces {
  const isBack = ({ at, size, text }: RetractedText) => {
    const from = mapping.map(at, -1);
    // The same words can follow there: only what this change brought in is the text that was taken back.
    return mapping.map(at) - from >= size && wordsBetween(doc, { from, to: from + size }) === text;
  };
  const returned = retracted.filter(isBack);
  const back = returned.flatMap(({ at, texts }) => {
    return [...texts].map(([id, text]) => [id, shifted(text, mapping.map(at, -1))] as const);
  });
  if (back.length > 0) onReturned(back.map(([id]) => id));
  const kept = [...inserted].map(([id, { from, to, text }]) => {
    return [id, { from: mapping.map(from, 1), to: mapping.map(to, -1), text }] as const;
  });
  const away = retracted.filter((entry) => !returned.includes(entry));
  return {
    slots: new Map([...slots].map(([id, position]) => [id, mapping.map(position)])),
    inserted: new Map([...kept.filter(([, { from, to }]) => from < to), ...back]),
    retracted: away.map((entry) => ({ ...entry, at: mapping.map(entry.at, -1) })),
  };
}

export function shifted({ from, to, text }: InsertedText, by: number): InsertedText {
  return { from: from + by, to: to + by, text };
}
