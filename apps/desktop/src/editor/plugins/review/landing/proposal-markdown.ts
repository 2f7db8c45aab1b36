/** Reads the texts of a proposal with the editor's own parser, so that they can stand in the note. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorState } from '@milkdown/kit/prose/state';
import { isNode } from '@/text/note-schema/note-types';
import { paragraphBreaksFromLines } from '@/text/spellcheck/paragraph-breaks';
import { withoutConventionMarks } from '../../../schema/markdown-convention';
import { REVIEW_KEY, type ReviewProposal } from '../review-model';

/** Throws for a text that the editor can't take. */
export type ParseMarkdown = (markdown: string) => Node;

/** How the note on screen reads a text, and writes a document. */
export interface ReviewMarkdown {
  readonly parseMarkdown: ParseMarkdown;
  readonly writeMarkdown: (document: Node) => string;
  /** As the note is saved: what nobody touched is written as it came. */
  readonly writeNote: (document: Node) => string;
}

/** The reader and writer of Markdown with which the review was set up. */
export function reviewMarkdownOf(state: EditorState): ReviewMarkdown | undefined {
  return REVIEW_KEY.get(state)?.spec['markdown'] as ReviewMarkdown | undefined;
}

export function parserOf(state: EditorState): ParseMarkdown | undefined {
  return reviewMarkdownOf(state)?.parseMarkdown;
}

/** Null for a text that can't be read, or holds nothing: it then has no other form than its letters. */
export function readMarkdown(parse: ParseMarkdown | undefined, text: string): Node | null {
  if (!parse || text.trim() === '') return null;
  try {
    return parse(text);
  } catch {
    return null;
  }
}

/** The same where each line is a paragraph. */
export function readLines(parse: ParseMarkdown | undefined, text: string): Node | null {
  return readMarkdown(parse, paragraphBreaksFromLines(text));
}

interface ReadProposal {
  readonly parse: ParseMarkdown;
  readonly document: Node | null;
}

const proposals = new WeakMap<ReviewProposal, ReadProposal>();

/** The whole note as it is proposed. Null for a plain text beside a note with formats: it says nothing about them. */
export function proposedDocument(editor: EditorState, review: ReviewProposal | null): Node | null {
  const parse = parserOf(editor);
  if (!parse || !review || (review.proposedMarkdown === undefined && isRich(editor.doc))) return null;
  const known = proposals.get(review);
  if (known?.parse === parse) return known.document;
  const document = readNoteText(parse, review.proposedMarkdown, review.proposedText);
  proposals.set(review, { parse, document });
  return document;
}

/** Reads a note's text as a document. In a plain text each line is a paragraph. */
export function readNoteText(parse: ParseMarkdown, markdown: string | undefined, text: string): Node | null {
  const source = (markdown ?? text).replace(/\r\n?/g, '\n');
  const document = readMarkdown(parse, source);
  return markdown === undefined && document && holdsOnlyParagraphs(document) ? readLines(parse, source) : document;
}

export function holdsOnlyParagraphs(document: Node): boolean {
  return document.children.every((block) => isNode(block, 'paragraph'));
}

/** Whether there is more to it than the letters: a format, a picture, any block but a plain paragraph. */
export function isRich(document: Node): boolean {
  return document.children.some((block) => !isPlainParagraph(block) || !block.children.every(isPlainInline));
}

export function isPlainParagraph(block: Node): boolean {
  return isNode(block, 'paragraph') && block.hasMarkup(block.type);
}

export function isPlainInline(node: Node): boolean {
  return (node.isText || isNode(node, 'hardbreak')) && withoutConventionMarks(node.marks).length === 0;
}
