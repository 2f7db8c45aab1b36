/**
 * Keeps what is pasted from harming the note. Plain text is read as Markdown, and the tags of a speaker turn in it would put
 * words into the mouth of somebody who never said them: in a transcript only the words come in. What the parser can't take
 * comes in as it stands.
 */
import type { Ctx } from '@milkdown/kit/ctx';
import { Fragment, Node, Slice } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { parseHtml } from '@/text/note-text/parse-html';
import { depthAround } from '../document/depth-around';
import { plainTextJson } from '../document/document-of';
import { isInCode } from '../document/selected-blocks';
import { noteMarkdown } from '../markdown/note-markdown';
import { exceedsParserLimits } from '../markdown/parser-limits';

/** Before the clipboard, which takes every paste. */
export const foreignPastePlugin = $prose((ctx) => {
  return new Plugin({
    key: new PluginKey('qv-foreign-paste'),
    props: {
      // The name of a field can hide what the parser asks its form for.
      transformPastedHTML: (html) => (/<form\b/i.test(html) ? parseHtml(html).innerHTML : html),
      handlePaste: (view, { clipboardData }) => {
        const isPlain = clipboardData?.getData('text/html') === '';
        return isPlain && pasteText(ctx, view, clipboardData.getData('text/plain'));
      },
    },
  });
});

/** False leaves the paste to the clipboard. */
function pasteText(ctx: Ctx, view: EditorView, text: string): boolean {
  const { selection, schema, tr } = view.state;
  if (!view.editable || isInCode(selection)) return false;
  const isInTranscript = depthAround(selection.$from, isSpeech) > 0;
  const blocks = exceedsParserLimits(text)
    ? Node.fromJSON(schema, plainTextJson(text)).children
    : isInTranscript && text.includes('<') && wordsOf(noteMarkdown(ctx).read(text, 'insertion'));
  if (!blocks) return false;
  view.dispatch(tr.replaceSelection(Slice.maxOpen(Fragment.from(blocks))).scrollIntoView());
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
