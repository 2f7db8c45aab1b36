/**
 * The one serializer of an editor: everybody who asks for the note's Markdown comes through here. The same document is
 * written once, and only its changed blocks cost anything (`preserving-serializer`).
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { Serializer } from '@milkdown/kit/transformer';
import { isSerializeContextActive, withoutPlaceAbove } from './empty-lines';
import type { PreservingSerializer } from './preserving-serializer';

interface CacheState {
  /** The document on screen as it was last written. */
  current: { readonly document: Node; readonly markdown: string } | null;
  /** How long the last written note was, for an estimate that costs nothing. */
  measure: { readonly size: number; readonly chars: number } | null;
}

const states = new WeakMap<Serializer, CacheState>();

export function createSerializationCache(
  serialize: Serializer,
  liveDocument: () => Node | null,
  preserve: PreservingSerializer,
): Serializer {
  const state: CacheState = { current: null, measure: null };
  const cached: Serializer = (document) => {
    const live = liveDocument();
    const isPlain = document === live && !isSerializeContextActive(document.type.schema);
    if (isPlain && state.current?.document === document) return state.current.markdown;

    const written = withoutPlaceAbove(document);
    const markdown = preserve(written, serialize, live) ?? serialize(written);
    if (isPlain) state.current = { document, markdown };
    if (document === live || !live) state.measure = { size: document.content.size, chars: markdown.length };
    return markdown;
  };
  states.set(cached, state);
  return cached;
}

/** About how long the note's Markdown is, without writing it; null before it was written once. */
export function estimateSerializedLength(serializer: Serializer, document: Node): number | null {
  const { current, measure } = states.get(serializer) ?? {};
  if (current?.document === document) return current.markdown.length;
  return measure ? Math.max(0, measure.chars + document.content.size - measure.size) : null;
}
