/** Writes plain text so that Markdown reads it as just that. */
import { type Options, toMarkdown } from 'mdast-util-to-markdown';
import remarkGfm from 'remark-gfm';
import { unified } from 'unified';

/** The text as one paragraph of Markdown: "- yes" doesn't become a list, nor "# 5" a heading. */
export function markdownTextLine(text: string): string {
  const paragraph = { type: 'paragraph' as const, children: [{ type: 'text' as const, value: text }] };
  return toMarkdown(paragraph, /\$[^$]*\$/.test(text) ? withDollars : options).replace(/\n$/, '');
}

const options: Options = { extensions: unified().use(remarkGfm).freeze().data().toMarkdownExtensions ?? [] };

/** Between two dollars the editor reads a formula, with its backslashes. */
const withDollars: Options = { ...options, unsafe: [{ character: '$', inConstruct: 'phrasing' }] };
