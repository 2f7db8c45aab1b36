/**
 * Pastes text. The clipboard often holds HTML beside it that says nothing more, such as the lines of a text field: then
 * Markdown counts as Markdown. Code from a code editor becomes a block in its language.
 */
import { schemaCtx } from '@milkdown/kit/core';
import { Fragment, type Schema, Slice } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { isInTable } from '@milkdown/kit/prose/tables';
import { $prose } from '@milkdown/kit/utils';
import { nonEmptyTextOr, parseRecord } from '@/domain/unknown-value';
import { readableForeignHtml } from '@/text/clipboard/foreign-html';
import { noteTypes } from '@/text/note-schema/note-types';
import { looksLikeMarkdown } from '@/text/note-text/looks-like-markdown';
import { parseHtml } from '@/text/note-text/parse-html';
import { isInCode } from '../../document/selected-blocks';
import { noteMarkdown } from '../../markdown/note-markdown';
import { insertPastedSlice } from './insertPasted';
import { pasteLargeText } from './largePaste';
import { sliceOfText } from './pastedText';

export const markdownPastePlugin = $prose((ctx) => {
  const schema = ctx.get(schemaCtx);
  const markdown = noteMarkdown(ctx);
  return new Plugin({
    key: new PluginKey('qv-markdown-paste'),
    props: {
      handleDOMEvents: {
        // The framework would read the whole text before it asks anybody.
        paste: (view, event) => {
          const text = event.clipboardData ? largeTextIn(event.clipboardData) : null;
          if (text === null || !view.editable || isInCode(view.state.selection) || isInTable(view.state)) return false;
          event.preventDefault();
          void pasteLargeText(view, text, markdown);
          return true;
        },
      },
      transformPastedHTML: (html) => (isFromNote(html) ? parseHtml(html).innerHTML : readableForeignHtml(html)),
      clipboardTextParser: (text, $place) => sliceOfText(text.replace(/\r\n?/g, '\n'), $place, markdown),
      handlePaste: (view, { clipboardData }, given) => {
        const { selection } = view.state;
        if (!clipboardData || isInCode(selection)) return false;
        const text = textIn(clipboardData);
        const isText = isMarkdownInPlainHtml(text, clipboardData.getData('text/html'));
        const slice =
          codeBlockIn(clipboardData, schema) ?? (isText ? sliceOfText(text, selection.$from, markdown) : given);
        if (slice.size === 0) return false;
        insertPastedSlice(view, slice);
        return true;
      },
    },
  });
});

function textIn(data: DataTransfer): string {
  return data.getData('text/plain').replace(/\r\n?/g, '\n');
}

const LARGE_CHARS = 100_000;

/** Null also for a large text that has a form of its own, such as code. */
function largeTextIn(data: DataTransfer): string | null {
  const text = textIn(data);
  if (text.length <= LARGE_CHARS || languageOf(data)) return null;
  const html = data.getData('text/html');
  return html === '' || isMarkdownInPlainHtml(text, html) ? text : null;
}

function codeBlockIn(data: DataTransfer, schema: Schema): Slice | null {
  const [text, language] = [textIn(data), languageOf(data)];
  if (!text || !language) return null;
  return new Slice(Fragment.from(noteTypes({ schema }).code_block.create({ language }, schema.text(text))), 0, 0);
}

/** The language of code, which code editors tell. Markdown from there is a text like any other. */
function languageOf(data: DataTransfer): string {
  const language = nonEmptyTextOr(parseRecord(data.getData('vscode-editor-data'))?.['mode'], '');
  return language === 'markdown' ? '' : language;
}

function isMarkdownInPlainHtml(text: string, html: string): boolean {
  return html !== '' && !isFromNote(html) && looksLikeMarkdown(text) && isPlainPastedHtml(html);
}

/** Its text beside it may look like Markdown, but was none there. */
function isFromNote(html: string): boolean {
  return html.includes('data-pm-slice');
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
