/**
 * Where the caret and the selection are in the note's text, as the app has it. The note is written once more with a marker
 * there; nothing on screen changes.
 */
import { documentBodyText } from '@host-shared/document-text';
import { randomHexId } from '@/domain/random-id';
import { editorDocumentOf } from '@/editor/journal/document-json';
import type { SessionHandle } from '@/editor/session/session-handle';
import { fieldsOf } from '@/domain/unknown-value';
import { page } from '../page/state';
import { placesOfMarker } from './marked-text';

/** Part of a whole note text. */
export interface SelectedText {
  readonly document: string;
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

/** −1 where no text could be typed, and where its place in the text isn't certain. `text` is the whole note as it is now. */
export function caretInText(handle: SessionHandle, text: string): number {
  if (!handle.view.state.selection.$from.parent.isTextblock) return -1;
  return placesIn(handle, text, handle.getBodyMarkdownWithCursorMarker)?.[0] ?? -1;
}

export function selectionInText(handle: SessionHandle, text: string): SelectedText {
  const [from, to] = placesIn(handle, text, handle.getBodyMarkdownWithSelectionMarkers) ?? [];
  if (from === undefined || to === undefined) throw new Error('selection_serialization_changed');
  return { document: text, from, to, text: text.slice(from, to) };
}

function placesIn({ view }: SessionHandle, text: string, write: (marker: string) => string): number[] | null {
  const { doc, selection } = view.state;
  // A block that has the marker isn't the one that the app stored, so it must not be taken for it.
  const { content } = fieldsOf(editorDocumentOf(doc).document);
  const [first, last] = [selection.$from.index(0), selection.$to.index(0)];
  const others = Array.isArray(content)
    ? content.map((block, index) => (index < first || index > last ? block : null))
    : [];
  const body = documentBodyText(text);
  const placesOf = (marker: string) => {
    const marked = page.blocks.compact(write(marker), { content: others }).body;
    return placesOfMarker(marked, marker, body);
  };
  const letters = `QuenvarMarker${randomHexId()}`;
  // Right beside letters, "_" makes no format: there the marker needs dots around it.
  const places = placesOf(letters) ?? placesOf(`·${letters}·`);
  return places && places.map((place) => place + text.length - body.length);
}
