/**
 * Pastes text. The clipboard often holds HTML beside it that says nothing more, such as the lines of a text field: then
 * Markdown counts as Markdown. Code from a code editor becomes a block in its language.
 */
import { Fragment, type Schema, Slice } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { isInTable } from '@milkdown/kit/prose/tables';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { nonEmptyTextOr, parseRecord } from '@/domain/unknown-value';
import { isFromNote, readableHtml } from '@/text/clipboard/foreign-html';
import { noteTypes } from '@/text/note-schema/note-types';
import { looksLikeMarkdown } from '@/text/note-text/looks-like-markdown';
import { parseHtml } from '@/text/note-text/parse-html';
import { isInCode } from '../../document/selected-blocks';
import { type NoteMarkdown, noteMarkdown } from '../../markdown/note-markdown';
import { insertPastedSlice } from './insert-pasted';
import { pasteLargeText } from './large-paste';
import { linesAsItems } from './lines-as-items';
import { linkSelection } from './link-paste';
import { refusesPaste } from './paste-limit';
import { sliceOfText } from './pasted-text';

export const markdownPastePlugin = $prose((ctx) => {
  const markdown = noteMarkdown(ctx);
  /** What stands beside the HTML that the framework reads right after the event. */
  let text = '';
  return new Plugin({
    key: new PluginKey('qv-markdown-paste'),
    props: {
      handleDOMEvents: {
        paste: (view, event) => {
          const { clipboardData: data } = event;
          text = data?.getData('text/plain') ?? '';
          const isTaken =
            data !== null &&
            view.editable &&
            (refusesPaste(data) || linkSelection(view, text) || pasteText(view, data, markdown));
          if (isTaken) event.preventDefault();
          return isTaken;
        },
        drop: (view, event) => {
          const { dataTransfer: data } = event;
          text = data?.getData('text/plain') ?? '';
          const isRefused = data !== null && view.editable && !view.dragging && refusesPaste(data);
          if (isRefused) event.preventDefault();
          return isRefused;
        },
      },
      transformPastedHTML: (html) => readableHtml(html, text),
      clipboardTextParser: (text, $place) => sliceOfText(withPlainBreaks(text), $place, markdown),
      handlePaste: (view, { clipboardData }, slice) => {
        const { selection } = view.state;
        if (slice.size === 0 || isInCode(selection)) return false;
        const isForeign = !isFromNote(clipboardData?.getData('text/html') ?? '');
        insertPastedSlice(view, linesAsItems(slice, selection.$from, isForeign));
        return true;
      },
    },
  });
});

/**
 * Takes code, Markdown that has no better HTML beside it, and large texts: all that the framework would read at once, or in
 * another way, before it asks anybody. False leaves the paste to it.
 */
function pasteText(view: EditorView, data: DataTransfer, markdown: NoteMarkdown): boolean {
  const { selection, schema } = view.state;
  if (isInCode(selection) || isInTable(view.state)) return false;
  const text = withPlainBreaks(data.getData('text/plain'));
  const html = data.getData('text/html');
  const isLarge = text.length > LARGE_CHARS;
  const code = codeBlockOf(text, data, schema);
  if (code) insertPastedSlice(view, code);
  else if (html === '' ? !isLarge : !isMarkdownInPlainHtml(text, html)) return false;
  else if (isLarge) void pasteLargeText(view, text, markdown);
  else insertPastedSlice(view, sliceOfText(text, selection.$from, markdown));
  return true;
}

const LARGE_CHARS = 100_000;

function withPlainBreaks(text: string): string {
  return text.replace(/\r\n?/g, '\n');
}

/** Code editors tell the language of their text. Markdown from there is a text like any other. */
function codeBlockOf(text: string, data: DataTransfer, schema: Schema): Slice | null {
  const language = nonEmptyTextOr(parseRecord(data.getData('vscode-editor-data'))?.['mode'], '');
  if (!text || !language || language === 'markdown') return null;
  return new Slice(Fragment.from(noteTypes({ schema }).code_block.create({ language }, schema.text(text))), 0, 0);
}

/** The text beside a note's own HTML may look like Markdown, but was none there. */
function isMarkdownInPlainHtml(text: string, html: string): boolean {
  return !isFromNote(html) && looksLikeMarkdown(text) && isPlainPastedHtml(html);
}

/** Elements that say more than the text beside them. */
const RICH_PASTE_SELECTORS = [
  'h1, h2, h3, h4, h5, h6, strong, b, em, i, u, s, strike, del, ins, mark, sub, sup, code, kbd, a[href], img',
  'ul, ol, li, table, thead, tbody, tr, td, th, blockquote, pre, hr, details, summary, figure, aside',
  '[data-quenvarlis-block], [data-qv-collapsed], [class*="qv-"]',
  '[style*="text-align"], [style*="font-weight"], [style*="font-style"]',
].join(', ');

function isPlainPastedHtml(html: string): boolean {
  return parseHtml(html).querySelector(RICH_PASTE_SELECTORS) === null;
}
