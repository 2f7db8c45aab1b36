/** Takes texts back that the app has inserted, as long as nobody changed them. An undo brings them back. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { applyBesideTyping, endComposition } from '@/editor/document/changes';
import { markRetracted } from '../bridge/deliveries';
import { flushDurableNote } from '../bridge/durability';
import { sendEditorEvent } from '../bridge/events';
import { wordsBetween } from '@/editor/document/words-in-place';
import { changePlaces, type DeliveryPlaces, deliveryPlaces, type InsertedText, shifted, withPlaces } from './places';

export async function retractDeliveries(view: EditorView, ids: readonly string[]): Promise<void> {
  if (view.composing) endComposition(view);
  const { doc, tr } = view.state;
  const { inserted } = deliveryPlaces(view.state);
  // The Set drops repeated ids, which would otherwise delete one range twice. An id without a
  // known place falls out, and so does one whose range no longer reads as it was inserted.
  const kept = [...new Set(ids)].filter((id) => {
    const text = inserted.get(id);
    return text && wordsBetween(doc, text) === text.text;
  });
  // Goes by `ids`, not `kept`, so the places of changed texts are forgotten too, even when nothing
  // is left to delete.
  const withoutThem = (places: DeliveryPlaces) => new Map([...places.inserted].filter(([id]) => !ids.includes(id)));
  if (kept.length === 0) {
    changePlaces(view, (places) => ({ inserted: withoutThem(places) }));
    return;
  }

  const stretches = joinNeighbours(kept, inserted);
  // From the end backwards, so that deleting one stretch doesn't move those still to be deleted.
  for (const { from, to } of stretches.toReversed()) tr.delete(from, to);
  // `at` is a place in the note after the deletions, while `text` is read from the old document:
  // stretches 3–5 and 9–12 get the places 3 and 7.
  const retracted = stretches.map(({ from, to, texts }) => ({
    texts: new Map(texts.map(([id, text]) => [id, shifted(text, -from)])),
    at: tr.mapping.map(from, -1),
    size: to - from,
    text: wordsBetween(doc, { from, to }),
  }));
  withPlaces(tr, (places) => ({
    inserted: withoutThem(places),
    retracted: [...places.retracted, ...retracted],
  }));
  markRetracted(kept);
  applyBesideTyping(view, () => tr);
  // The event goes out only after this resolves; if it rejects, the caller gets the error instead.
  await flushDurableNote();
  sendEditorEvent('retracted', { ids: kept });
}

interface Stretch extends TextRange {
  readonly texts: readonly (readonly [id: string, text: InsertedText])[];
}

/** Joins texts that stand side by side into one stretch, in the order of the note. */
function joinNeighbours(ids: readonly string[], inserted: ReadonlyMap<string, InsertedText>): Stretch[] {
  const found = ids.flatMap((id): Stretch[] => {
    const text = inserted.get(id);
    return text ? [{ texts: [[id, text]], from: text.from, to: text.to }] : [];
  });
  const stretches: Stretch[] = [];
  // Needs the sort, since each text is compared with the last stretch alone. 3–5 and 5–9 become
  // 3–9, while 3–5 and 6–9 stay apart.
  for (const next of found.toSorted((a, b) => a.from - b.from)) {
    const last = stretches.at(-1);
    if (last?.to !== next.from) stretches.push(next);
    else stretches.splice(-1, 1, { texts: [...last.texts, ...next.texts], from: last.from, to: next.to });
  }
  return stretches;
}
