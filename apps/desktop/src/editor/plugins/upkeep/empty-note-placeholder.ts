/** Tells the styles when a note is empty, so that they show the hint where its text will stand. */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import type { KnownNodeName } from '@/text/note-schema/note-types';
import { reviewStateOf } from '../review/review-model';

/** Content also while nothing is written in them. */
const CONTENT_BLOCK_TYPES: ReadonlySet<string> = new Set<KnownNodeName>([
  'table',
  'hr',
  'code_block',
  'image',
  'transcription_block',
  'callout_block',
  'toggle_block',
  'attachment_block',
  'processing_block',
  'meeting_recording_block',
  'transcript_turn',
]);
const INVISIBLE_INLINE_TYPES: ReadonlySet<string> = new Set<KnownNodeName>([
  'office_anchor',
  'office_empty_paragraph',
  'hardbreak',
]);

export const emptyNotePlaceholderPlugin = $prose(
  () =>
    new Plugin({
      view: ({ dom, state }) => {
        let isEmpty = isEmptyNote(state);
        const mark = () => dom.closest('.qv-note-editor')?.toggleAttribute('data-empty', isEmpty);
        mark();
        return {
          update: ({ state: now }, before) => {
            const isSame = now.doc === before.doc && reviewStateOf(now) === reviewStateOf(before);
            if (isSame || isEmptyNote(now) === isEmpty) return;
            isEmpty = !isEmpty;
            mark();
          },
        };
      },
    }),
);

/** Whether the note shows nothing, and so has room for the hint: no content and no review. */
function isEmptyNote(state: EditorState): boolean {
  return !noteHasContent(state.doc) && !reviewStateOf(state)?.hunks.length;
}

function noteHasContent(node: Node): boolean {
  if (node.isText) return /\S/.test(node.text ?? '');
  if (node.isInline && node.isLeaf) return !INVISIBLE_INLINE_TYPES.has(node.type.name);
  return CONTENT_BLOCK_TYPES.has(node.type.name) || node.children.some(noteHasContent);
}
