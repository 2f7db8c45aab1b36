/** Takes files that are dropped on a note, and pictures that are pasted into it. */
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { translateNow } from '@/foundation/i18n/translate';
import { readClipboardSliceId } from '@/text/clipboard/slice-store';
import { imageFilesFromTransfer } from '@/text/images/image-kinds';
import { parseHtml } from '@/text/note-text/parse-html';
import { type FollowedPlace, followedPlaces, followPlace } from '../../document/followed-place';
import { imageStorageOf, reportImageError } from './image-services';

export const imageDropPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-image-drop'),
      props: {
        decorations: showArriving,
        handleDOMEvents: {
          drop: (view, event) => {
            const { dataTransfer, clientX: left, clientY: top } = event;
            // The browser would open the file in the place of the app.
            if (!view.editable && dataTransfer?.files.length) event.preventDefault();
            // A picture that moves within its note brings itself as a file, too.
            if (!dataTransfer || view.dragging || !view.editable || hasBetterHtml(dataTransfer)) return false;
            const isTaken = dropFilesIntoNote(view, Array.from(dataTransfer.files), { left, top });
            if (isTaken) event.preventDefault();
            return isTaken;
          },
          paste: (view, event) => {
            const { clipboardData } = event;
            const images = view.editable ? imageFilesFromTransfer(clipboardData) : [];
            if (!clipboardData || images.length === 0 || hasBetterHtml(clipboardData)) return false;
            event.preventDefault();
            return dropFilesIntoNote(view, images);
          },
        },
      },
    }),
);

/** Storing a picture can take a while: until it is there, a line below the place says so. */
function showArriving(state: EditorState): DecorationSet | null {
  const places = followedPlaces(state, 'picture');
  if (places.length === 0) return null;
  const lines = places.map((place) => {
    const $place = state.doc.resolve(place);
    return Decoration.widget($place.parent.isTextblock ? $place.after() : place, arrivingLine, { key: 'qv-arriving' });
  });
  return DecorationSet.create(state.doc, lines);
}

function arrivingLine(): HTMLElement {
  const line = document.createElement('div');
  line.className = 'qv-arriving';
  line.role = 'status';
  const ring = document.createElement('span');
  ring.className = 'qv-spinner';
  ring.dataset['size'] = 'sm';
  line.append(ring, translateNow('editor.image.arriving'));
  return line;
}

/** Office programs copy a picture of their cells along with them. The HTML of a copied picture holds nothing else. */
function hasBetterHtml(data: DataTransfer): boolean {
  const html = data.getData('text/html');
  if (html === '') return false;
  const body = parseHtml(html);
  const isPicture = body.querySelector('img') !== null && body.querySelector('table') === null;
  return !isPicture || body.textContent.trim() !== '' || readClipboardSliceId(html) !== '';
}

/** In the note or on the screen. */
type DropTarget = { readonly pos: number } | { readonly left: number; readonly top: number };

/** Without a target the files go to the selection. Answers whether there were any. */
export function dropFilesIntoNote(view: EditorView, files: readonly File[], target?: DropTarget): boolean {
  if (files.length === 0) return false;
  // Another note may be on screen by the time that they are read.
  const storage = imageStorageOf(view);
  const takeIn = async (place: FollowedPlace) => {
    const { takeFiles } = await import('./take-files');
    await takeFiles(view, files, place, storage);
  };
  followPlace(view, positionOf(view, target), takeIn, 'picture').catch((failure: unknown) =>
    reportImageError(view, failure),
  );
  return true;
}

function positionOf(view: EditorView, target: DropTarget | undefined): number {
  if (target && 'pos' in target) return target.pos;
  const place = target && view.posAtCoords(target);
  return place ? place.pos : view.state.selection.from;
}
