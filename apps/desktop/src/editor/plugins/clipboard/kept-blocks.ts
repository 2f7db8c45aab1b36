/**
 * Brings back the blocks themselves that were copied in a note. The clipboard and a drag carry only ordinary HTML of them, and the
 * name under which they are kept. All who handle a paste get the blocks in place of that HTML.
 */
import { type Node, Slice } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import {
  readClipboardSliceId,
  restoreClipboardSlice,
  SLICE_ID_MIME,
  unmarkSliceCut,
  wholeTextOf,
} from '@/text/clipboard/slice-store';
import { exceedsParserLimits } from '@/text/note-text/parser-limits';
import { isInCode } from '../../document/selected-blocks';
import { isTypingArea } from '../../markdown/empty-lines';
import { type NoteMarkdown, noteMarkdown } from '../../markdown/note-markdown';
import { adoptRecordedBlocks } from '../../markdown/source-record';

export const keptBlocksPlugin = $prose((ctx) => {
  const markdown = noteMarkdown(ctx);
  /** What belongs in place of the HTML that the framework reads right after these events. */
  let kept: Slice | null = null;
  return new Plugin({
    key: new PluginKey('qv-kept-blocks'),
    props: {
      handleDOMEvents: {
        paste: (view, { clipboardData }) => {
          const isMeant = view.editable && !isInCode(view.state.selection);
          kept = isMeant ? keptIn(clipboardData, view.state, markdown) : null;
          return false;
        },
        drop: (view, { dataTransfer }) => {
          // What moves within its note is at hand.
          kept = view.editable && !view.dragging ? keptIn(dataTransfer, view.state, markdown) : null;
          return false;
        },
      },
      transformPastedHTML: (html) => (kept ? '' : html),
      transformPasted: (slice, _view, isPlain) => (isPlain ? slice : (kept ?? slice)),
    },
  });
});

function keptIn(data: DataTransfer | null, state: EditorState, markdown: NoteMarkdown): Slice | null {
  if (!data) return null;
  return (
    takeKeptBlocks(data.getData(SLICE_ID_MIME), state, markdown) ??
    takeKeptBlocks(readClipboardSliceId(data.getData('text/html')), state, markdown)
  );
}

/** For a paste that surely follows: the blocks of a cut are moved by the first one, and copied by those after it. */
export function takeKeptBlocks(id: string, { schema, doc }: EditorState, markdown: NoteMarkdown): Slice | null {
  const slice = restoreClipboardSlice(id, schema, doc);
  if (!slice) return null;
  unmarkSliceCut(id);
  const text = doc.children.every(isTypingArea) ? wholeTextOf(id) : undefined;
  const isReadable = text !== undefined && text.length <= LONGEST_READ && !exceedsParserLimits(text);
  return isReadable ? asWritten(slice, doc, markdown.read(text, 'note')) : slice;
}

/** More would take too long to read once more. */
const LONGEST_READ = 100_000;

/** A note that has nothing yet takes the bullets, tables and line breaks of the other one, too. */
function asWritten({ content, openStart, openEnd }: Slice, doc: Node, written: Node): Slice {
  return new Slice(adoptRecordedBlocks(doc.copy(content), written).content, openStart, openEnd);
}
