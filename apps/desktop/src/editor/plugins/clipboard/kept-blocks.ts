/**
 * Brings back the blocks themselves that were copied in a note of this page. The clipboard and a drag carry only ordinary
 * HTML of them, and the name under which they are kept. All who handle a paste get the blocks in place of that HTML.
 */
import type { Slice } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import {
  readClipboardSliceId,
  restoreClipboardSlice,
  SLICE_ID_MIME,
  unmarkSliceCut,
} from '@/text/clipboard/slice-store';
import { isInCode } from '../../document/selected-blocks';

export const keptBlocksPlugin = $prose(() => {
  /** What belongs in place of the HTML that the framework reads right after these events. */
  let kept: Slice | null = null;
  return new Plugin({
    key: new PluginKey('qv-kept-blocks'),
    props: {
      handleDOMEvents: {
        paste: (view, { clipboardData }) => {
          const isMeant = view.editable && !isInCode(view.state.selection);
          kept = isMeant ? keptIn(clipboardData, view.state) : null;
          return false;
        },
        drop: (view, { dataTransfer }) => {
          // What moves within its note is at hand.
          kept = view.editable && !view.dragging ? keptIn(dataTransfer, view.state) : null;
          return false;
        },
      },
      transformPastedHTML: (html) => (kept ? '' : html),
      transformPasted: (slice, _view, isPlain) => (isPlain ? slice : (kept ?? slice)),
    },
  });
});

function keptIn(data: DataTransfer | null, state: EditorState): Slice | null {
  if (!data) return null;
  return (
    takeKeptBlocks(data.getData(SLICE_ID_MIME), state) ??
    takeKeptBlocks(readClipboardSliceId(data.getData('text/html')), state)
  );
}

/** For a paste that surely follows: the blocks of a cut are moved by the first one, and copied by those after it. */
export function takeKeptBlocks(id: string, { schema, doc }: EditorState): Slice | null {
  const slice = restoreClipboardSlice(id, schema, doc);
  if (slice) unmarkSliceCut(id);
  return slice;
}
