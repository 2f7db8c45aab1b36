/**
 * Keeps what is pasted from harming the note. Plain text is read as Markdown, and the tags of a speaker turn in it would put
 * words into the mouth of somebody who never said them: in a transcript only the words come in.
 */
import type { Ctx } from '@milkdown/kit/ctx';
import { Fragment, type Node, Slice } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { parseHtml } from '@/text/note-text/parse-html';
import { depthAround } from '../document/depth-around';
import { isInCode } from '../document/selected-blocks';
import { noteMarkdown } from '../markdown/note-markdown';

/** Before the clipboard, which takes every paste. */
export const foreignPastePlugin = $prose((ctx) => {
  return new Plugin({
    key: new PluginKey('qv-foreign-paste'),
    props: {
      // The name of a field can hide what the parser asks its form for.
      transformPastedHTML: (html) => (/<form\b/i.test(html) ? parseHtml(html).innerHTML : html),
      handlePaste: (view, { clipboardData }) => {
        const isPlain = clipboardData?.getData('text/html') === '';
        return isPlain && pasteWords(ctx, view, clipboardData.getData('text/plain'));
      },
    },
  });
});

/** False leaves the paste to others: nothing in the text speaks. */
function pasteWords(ctx: Ctx, view: EditorView, text: string): boolean {
  const { selection, tr } = view.state;
  const isInTranscript = depthAround(selection.$from, isSpeech) > 0;
  if (!view.editable || !isInTranscript || isInCode(selection) || !text.includes('<')) return false;
  const pasted = noteMarkdown(ctx).read(text, 'insertion');
  const words = pasted.copy(Fragment.from(wordsOf(pasted)));
  if (words.eq(pasted)) return false;
  view.dispatch(tr.replaceSelection(Slice.maxOpen(words.content)).scrollIntoView());
  return true;
}

/** The same blocks, those of each turn and section in its place. */
function wordsOf(node: Node): readonly Node[] {
  return node.children.flatMap((child) => {
    if (child.isTextblock || child.isLeaf) return [child];
    return isSpeech(child) ? wordsOf(child) : [child.copy(Fragment.from(wordsOf(child)))];
  });
}

function isSpeech(node: Node): boolean {
  return isNode(node, 'transcription_block') || isNode(node, 'transcript_turn');
}
