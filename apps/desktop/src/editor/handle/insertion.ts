/** What comes into the note beside the text that is there. */
import {
  DOMParser as NoteParser,
  Fragment,
  type Node,
  type ResolvedPos,
  type Schema,
  Slice,
} from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import { readClipboardSliceId } from '@/text/clipboard/slice-store';
import { isNode } from '@/text/note-schema/note-types';
import { parseHtml } from '@/text/note-text/parse-html';
import { apply, applyAtCaret } from '../document/changes';
import { isInCode } from '../document/selected-blocks';
import { isTypingArea } from '../markdown/empty-lines';
import { noteMarkdown } from '../markdown/note-markdown';
import { withVisibleCaret } from '../plugins/clipboard/insert-pasted';
import { takeKeptBlocks } from '../plugins/clipboard/kept-blocks';
import { asCellText } from '../schema/tables';
import { type HandlePorts, requireView } from './ports';

/** A position outside the note throws. */
export interface Insertion {
  /** In place of the selection. Words go into the line; all else arrives as whole blocks. */
  insertMarkdown(markdown: string): void;
  /** As whole blocks. */
  insertMarkdownAt(position: number, markdown: string): void;
  insertMarkdownAtStart(markdown: string): void;
  insertMarkdownAtEnd(markdown: string): void;
  /** What was copied in a note comes back whole. */
  insertHtmlAtCursor(html: string): void;
  insertHtmlAt(position: number, html: string): void;
}

export function insertion(ports: HandlePorts): Insertion {
  const parse = (markdown: string) => noteMarkdown(ports.ctx).read(markdown, 'insertion');
  const insertMarkdownAt = (position: number, markdown: string) => {
    apply(requireView(ports), (state) => insertBlocks(state, position, parse(markdown)));
  };
  return {
    insertMarkdown: (markdown) => {
      applyAtCaret(requireView(ports), (state) =>
        isInCode(state.selection)
          ? insertText(state, markdown)
          : insertSlice(state, sliceOfMarkdown(parse(markdown), markdown)),
      );
    },
    insertMarkdownAt,
    insertMarkdownAtStart: (markdown) => insertMarkdownAt(0, markdown),
    insertMarkdownAtEnd: (markdown) => insertMarkdownAt(requireView(ports).state.doc.content.size, markdown),
    insertHtmlAtCursor: (html) => {
      applyAtCaret(requireView(ports), (state) => {
        if (isInCode(state.selection)) return insertText(state, textOf(sliceOfHtml(html, state.schema)));
        const kept = takeKeptBlocks(readClipboardSliceId(html), state, noteMarkdown(ports.ctx));
        return insertSlice(state, kept ?? sliceOfHtml(html, state.schema));
      });
    },
    insertHtmlAt: (position, html) => {
      apply(requireView(ports), ({ schema, tr }) => tr.replaceRange(position, position, sliceOfHtml(html, schema)));
    },
  };
}

/**
 * The content to insert. A single paragraph is inserted as text, with the blanks at its ends, which the parser takes
 * away.
 */
function sliceOfMarkdown({ content, firstChild, childCount, type: { schema } }: Node, markdown: string): Slice {
  const isLine = childCount === 1 && isNode(firstChild, 'paragraph') && firstChild.hasMarkup(firstChild.type);
  if (!isLine) return new Slice(content, 0, 0);
  const blanks = (pattern: RegExp) => (pattern.exec(markdown) ?? []).map((text) => schema.text(text));
  const line = [...blanks(/^[ \t]+/), ...firstChild.children, ...blanks(/(?<=\S)[ \t]+$/)];
  return new Slice(Fragment.from(line), 0, 0);
}

/** A table stays one: the text behind the caret doesn't end up in its last cell. */
function sliceOfHtml(html: string, schema: Schema): Slice {
  return Slice.maxOpen(NoteParser.fromSchema(schema).parseSlice(parseHtml(html)).content, false);
}

function textOf({ content }: Slice): string {
  return content.textBetween(0, content.size, '\n');
}

function insertText({ tr }: EditorState, text: string): Transaction | null {
  return text === '' ? null : tr.insertText(text).scrollIntoView();
}

function insertSlice({ schema, selection, tr }: EditorState, slice: Slice): Transaction | null {
  if (slice.size === 0) return null;
  const isRefused = selection.$from.parent.isTextblock && !mayFollow(selection.$from, slice.content);
  const inserted = tr.replaceSelection(isRefused ? asCellText(slice.content, schema) : slice);
  return withVisibleCaret(inserted).scrollIntoView();
}

/** A table cell holds paragraphs alone: of other blocks only the texts come in, or some would get lost. */
function mayFollow($position: ResolvedPos, content: Fragment): boolean {
  const index = $position.indexAfter(-1);
  return content.firstChild?.isInline === true || $position.node(-1).canReplace(index, index, content);
}

/** The empty line at the note's end makes room for what is inserted there. */
function insertBlocks({ doc, tr }: EditorState, position: number, parsed: Node): Transaction | null {
  if (parsed.children.every(isTypingArea)) return null;
  const end = doc.content.size;
  const isAtTypingArea = isTypingArea(doc.lastChild) && doc.resolve(position).index(0) >= doc.childCount - 1;
  return isAtTypingArea ? tr.replaceWith(end - 2, end, parsed.content) : tr.insert(position, parsed.content);
}
