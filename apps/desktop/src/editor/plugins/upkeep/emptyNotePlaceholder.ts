/** Tells the styles when a note is empty, so that they show the hint where its text will stand. */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { KnownNodeName } from '@/text/note-schema/note-types';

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
      view: (view) => {
        markEmptyNote(view);
        return {
          update: (_view, before) => {
            if (view.state.doc !== before.doc) markEmptyNote(view);
          },
        };
      },
    }),
);

function markEmptyNote({ dom, state }: EditorView): void {
  dom.closest('.qv-note-editor')?.toggleAttribute('data-empty', !noteHasContent(state.doc));
}

function noteHasContent(node: Node): boolean {
  if (node.isText) return /\S/.test(node.text ?? '');
  if (node.isInline && node.isLeaf) return !INVISIBLE_INLINE_TYPES.has(node.type.name);
  return CONTENT_BLOCK_TYPES.has(node.type.name) || node.children.some(noteHasContent);
}
