/**
 * The two marks over text that stands for an inline syntax of another Markdown tool. They are invisible; they only say
 * how the text under them is written. Text that is moved or rebuilt must not take them along: see `withoutConventionMarks`.
 */
import type { Mark } from '@milkdown/kit/prose/model';
import { $mark } from '@milkdown/kit/utils';
import type { MarkSchema, ParserState } from '@milkdown/kit/transformer';
import { isMark, noteTypes } from '@/text/note-schema/note-types';
import { textOf } from '../markdown/syntax/syntax-tree';

const CONVENTION = 'markdownConvention';
const ESCAPED_CONVENTION = 'escapedMarkdownConvention';

/** After inline code, so that the marked text stands innermost when it is written. */
const PRIORITY = 110;

export const markdownConventionMark = $mark(CONVENTION, (): MarkSchema => ({
  priority: PRIORITY,
  inclusive: false,
  parseDOM: [{ tag: 'span[data-qv-markdown-convention]' }],
  toDOM: () => ['span', { 'data-qv-markdown-convention': 'true' }, 0],
  parseMarkdown: {
    match: ({ type }) => type === 'qvMarkdownConvention',
    runner: (state, node, type) => {
      state.openMark(type);
      addLines(state, textOf(node));
      state.closeMark(type);
    },
  },
  toMarkdown: {
    match: (mark) => isMark(mark, CONVENTION),
    runner: (state, mark, node) => {
      if (!node.isText) return false;
      state.withMark(mark, 'qvMarkdownConvention', node.text);
      return true;
    },
  },
}));

export const escapedMarkdownConventionMark = $mark(ESCAPED_CONVENTION, (): MarkSchema => ({
  priority: PRIORITY,
  inclusive: false,
  attrs: {
    raw: { default: '', validate: 'string' },
    visible: { default: '', validate: 'string' },
    literal: { default: true, validate: 'boolean' },
  },
  parseDOM: [{ tag: 'span[data-qv-escaped-markdown]' }],
  toDOM: () => ['span', { 'data-qv-escaped-markdown': 'true' }, 0],
  parseMarkdown: {
    match: ({ type }) => type === 'qvEscapedMarkdownConvention',
    runner: (state, node, type) => {
      const { raw, literal } = node;
      const attrs = { raw, visible: textOf(node), literal: literal !== false };
      state.openMark(type, attrs);
      addLines(state, textOf(node));
      state.closeMark(type);
    },
  },
  toMarkdown: {
    match: (mark) => isMark(mark, ESCAPED_CONVENTION),
    runner: (state, mark, node) => {
      if (!node.isText) return false;
      const { raw, visible, literal } = mark.attrs;
      state.withMark(mark, 'qvEscapedMarkdownConvention', node.text, { raw, visible, literal });
      return true;
    },
  },
}));

export function withoutConventionMarks(marks: readonly Mark[]): Mark[] {
  return marks.filter((mark) => !isMark(mark, CONVENTION) && !isMark(mark, ESCAPED_CONVENTION));
}

/** A formula's line breaks are nodes: Chromium makes a blank of one in a text as soon as somebody types beside it. */
function addLines(state: ParserState, text: string): void {
  const { hardbreak } = noteTypes(state);
  text.split('\n').forEach((line, index) => {
    if (index > 0) state.addNode(hardbreak, { isInline: true });
    if (line) state.addText(line);
  });
}
