/**
 * Keeps links to notes in the form that their place wants. One that is written out becomes a chip as soon as it is whole, and a
 * chip that gets into code is there as its text.
 */
import { Mark, type Node } from '@milkdown/kit/prose/model';
import { type EditorState, PluginKey, type Transaction } from '@milkdown/kit/prose/state';
import { AddMarkStep, RemoveMarkStep, type Step } from '@milkdown/kit/prose/transform';
import { $prose } from '@milkdown/kit/utils';
import { isMark, isNode, noteTypes } from '@/text/note-schema/note-types';
import { findWikiLinks, parseWikiLinkSource } from '@/text/note-text/wiki-links';
import { widenToTextblocks } from '../../document/changed-ranges';
import { withoutConventionMarks } from '../../schema/markdown-convention';
import { isPersonsEdit } from '../../document/edit-origin';
import { type UpkeepChange, upkeepPlugin } from '../upkeep-plugin';

export const wikiLinkFormsPlugin = $prose(() => upkeepPlugin(new PluginKey('qv-wikilink'), normalizeWikiLinks));

/** Rewrites the links of the text that a change touched. */
function normalizeWikiLinks({ ranges, transactions, state }: UpkeepChange): Transaction | null {
  // Whoever only opens a note changes nothing in it. And the history doesn't follow what is added to an undo: the next one
  // would take away other letters than were typed.
  if (!transactions.some(isPersonsEdit)) return null;
  const { doc, selection, tr } = state;
  // A format moves nothing and is in no changed range, but it is given to what is selected.
  const isCodeToggled = transactions.some(({ steps }) => steps.some(togglesCode));
  const formatted = isCodeToggled ? selection.ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos })) : [];
  for (const { from, to } of widenToTextblocks(doc, [...ranges, ...formatted])) {
    doc.nodesBetween(from, to, (block, position) => {
      if (!block.isTextblock) return true;
      for (const { start, end, node } of wrongForms(block, position + 1, state)) {
        tr.replaceWith(tr.mapping.map(start), tr.mapping.map(end), node);
      }
      return false;
    });
  }
  return tr.setStoredMarks(state.storedMarks);
}

function togglesCode(step: Step): boolean {
  return (step instanceof AddMarkStep || step instanceof RemoveMarkStep) && isMark(step.mark, 'inlineCode');
}

interface Replacement {
  readonly start: number;
  readonly end: number;
  readonly node: Node;
}

/**
 * The links to rewrite in a block, in order: chips in code become text, and written links chips. `start` is where its
 * content begins.
 */
function wrongForms(block: Node, start: number, state: EditorState): Replacement[] {
  const { wiki_link: type } = noteTypes(state);
  if (!block.type.contentMatch.matchType(type)) return [];
  const chips: Replacement[] = [];
  block.forEach((node, offset) => {
    if (!isNode(node, 'wiki_link') || !isCode(node.marks)) return;
    const text = state.schema.text(String(node.attrs.source), withoutConventionMarks(node.marks));
    chips.push({ start: start + offset, end: start + offset + node.nodeSize, node: text });
  });

  const text = block.textBetween(0, block.content.size, '', '\n');
  const { empty, head } = state.selection;
  const written = findWikiLinks(text).flatMap(({ from, to }): Replacement[] => {
    const marks = text[from - 1] === '!' ? null : sharedFormats(block, from, to);
    const link = marks && parseWikiLinkSource(text.slice(from, to));
    // Its brackets may have been typed before what stands between them.
    const isBeingWritten = empty && head > start + from && head < start + to;
    if (!link || isBeingWritten) return [];
    return [{ start: start + from, end: start + to, node: type.create({ ...link }, null, marks) }];
  });
  return [...chips, ...written].sort((a, b) => a.start - b.start);
}

/** Null where the formats change in between, and for text that stands for itself. */
function sharedFormats(block: Node, from: number, to: number): readonly Mark[] | null {
  const formats: (readonly Mark[])[] = [];
  block.nodesBetween(from, to, ({ marks }) => void formats.push(marks));
  const [first = []] = formats.map(withoutConventionMarks);
  const isPlain = formats.every((marks) => {
    return !isLiteral(marks) && Mark.sameSet(withoutConventionMarks(marks), first);
  });
  return isPlain ? first : null;
}

/** Whether brackets are only text here: in code, and where they were escaped. */
export function isLiteral(marks: readonly Mark[]): boolean {
  return (
    isCode(marks) || marks.some((mark) => isMark(mark, 'escapedMarkdownConvention') && mark.attrs.literal !== false)
  );
}

function isCode(marks: readonly Mark[]): boolean {
  return marks.some((mark) => isMark(mark, 'inlineCode'));
}
