/**
 * Pastes text. The clipboard often holds HTML beside it that says nothing more, such as the lines of a text field: then
 * Markdown counts as Markdown. Code from a code editor becomes a block in its language.
 */
import { schemaCtx } from '@milkdown/kit/core';
import { Fragment, type Schema, Slice } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { nonEmptyTextOr, parseRecord } from '@/domain/unknown-value';
import { readableForeignHtml } from '@/text/clipboard/foreign-html';
import { noteTypes } from '@/text/note-schema/note-types';
import { looksLikeMarkdown } from '@/text/note-text/looks-like-markdown';
import { isInCode } from '../../document/selected-blocks';
import { noteMarkdown } from '../../markdown/note-markdown';
import { insertPastedSlice } from './insertPasted';
import { pasteLargeText } from './largePaste';
import { sliceOfMarkdown, sliceOfText } from './pastedText';

export const markdownPastePlugin = $prose((ctx) => {
  const schema = ctx.get(schemaCtx);
  const markdown = noteMarkdown(ctx);
  return new Plugin({
    key: new PluginKey('qv-markdown-paste'),
    props: {
      transformPastedHTML: (html) => (html.includes('data-pm-slice') ? html : readableForeignHtml(html)),
      clipboardTextParser: (text) => (isLarge(text) ? Slice.empty : sliceOfText(text, schema, markdown)),
      handlePaste: (view, { clipboardData }, given) => {
        if (!clipboardData || isInCode(view.state.selection)) return false;
        const html = clipboardData.getData('text/html');
        const text = clipboardData.getData('text/plain').replace(/\r\n?/g, '\n');
        const code = codeBlockOf(text, clipboardData, schema);
        const isMarkdown = html !== '' && looksLikeMarkdown(text) && isPlainPastedHtml(html);
        if (isLarge(text) && !code && (html === '' || isMarkdown)) {
          void pasteLargeText(view, text, markdown);
          return true;
        }
        const slice = code ?? (isMarkdown ? sliceOfMarkdown(text, markdown) : given);
        if (slice.size === 0) return false;
        insertPastedSlice(view, slice);
        return true;
      },
    },
  });
});

const LARGE_CHARS = 100_000;

function isLarge(text: string): boolean {
  return text.length > LARGE_CHARS;
}

/** Code editors that know the language say so. */
function codeBlockOf(text: string, data: DataTransfer, schema: Schema): Slice | null {
  const language = nonEmptyTextOr(parseRecord(data.getData('vscode-editor-data'))?.['mode'], '');
  if (!text || !language || language === 'markdown') return null;
  const block = noteTypes({ schema }).code_block.create({ language }, schema.text(text));
  return new Slice(Fragment.from(block), 0, 0);
}

/** Elements that say more than the text beside them. */
const RICH_PASTE_SELECTORS = [
  'h1, h2, h3, h4, h5, h6, strong, b, em, i, u, s, strike, del, ins, mark, sub, sup, code, kbd, a[href], img',
  'ul, ol, li, table, thead, tbody, tr, td, th, blockquote, pre, hr, details, summary, figure, aside',
  '[data-quenvarlis-block], [data-qv-collapsed], [class*="qv-"]',
  '[style*="text-align"], [style*="font-weight"], [style*="font-style"]',
  // From a note: its text was no Markdown there.
  '[data-pm-slice]',
].join(', ');

function isPlainPastedHtml(html: string): boolean {
  return new DOMParser().parseFromString(html, 'text/html').querySelector(RICH_PASTE_SELECTORS) === null;
}
