/**
 * Enter, Backspace and Delete where a turn or a section ends. What a speaker said never runs into the text around the
 * section. A translated turn keeps its two texts, and each goes on with its own in a turn that it is joined with.
 */
import { chainCommands } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import { type Command, Plugin, PluginKey, type Selection, TextSelection } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../../markdown/empty-lines';

/** Towards the text before the caret, or behind it. */
type Direction = -1 | 1;

export const turnKeysPlugin = $prose(() => {
  const handleKeys = keydownHandler({
    Enter: breakTranslatedLine,
    Backspace: chainCommands(joinTranslatedTurns(-1), stayOnThisSide(-1)),
    Delete: chainCommands(joinTranslatedTurns(1), stayOnThisSide(1)),
  });
  return new Plugin({
    key: new PluginKey('qv-turn-keys'),
    props: { handleKeyDown: (view, event) => view.editable && !view.composing && handleKeys(view, event) },
  });
});

/** Place of a caret at this end of its text. Null elsewhere, where the keys delete letters. */
function textEdge(selection: Selection, direction: Direction): ResolvedPos | null {
  const { $from, empty } = selection;
  const edge = direction < 0 ? 0 : $from.parent.content.size;
  return selection instanceof TextSelection && empty && $from.parentOffset === edge ? $from : null;
}

// The border of a section

/** Takes the key where it would join texts over a section's border. Empty lines are left to the keys of the whole note. */
function stayOnThisSide(direction: Direction): Command {
  return ({ selection }) => {
    const $text = textEdge(selection, direction);
    return $text !== null && !isTypingArea($text.parent) && isAtSectionBorder($text, direction);
  };
}

/** Whether the next text in this direction is in another section, or in none. */
function isAtSectionBorder($text: ResolvedPos, direction: Direction): boolean {
  let isInSection = false;
  for (let depth = $text.depth; depth > 0; depth -= 1) {
    isInSection ||= isNode($text.node(depth), 'transcription_block');
    const around = $text.node(depth - 1);
    let beside = $text.index(depth - 1) + direction;
    while (isNode(around.maybeChild(beside), 'html_comment')) beside += direction;
    const next = around.maybeChild(beside);
    if (next) return !isTypingArea(next) && (isInSection || isNode(next, 'transcription_block'));
  }
  return false;
}

// Turns with a translation and, below it, what was said

function isTranslated(turn: Node | null): turn is Node {
  const hasTwoTexts = turn?.childCount === 2 && turn.children.every((text) => isNode(text, 'paragraph'));
  return hasTwoTexts && isNode(turn, 'transcript_turn') && turn.attrs.bilingual === true;
}

/** Breaks the line: a third paragraph would leave nobody knowing which one is the translation. */
const breakTranslatedLine: Command = ({ schema, selection, tr }, dispatch) => {
  const { $from, $to } = selection;
  if ($from.depth < 2 || !$from.sameParent($to) || !isTranslated($from.node(-1))) return false;
  dispatch?.(tr.replaceSelectionWith(noteTypes({ schema }).hardbreak.create()).scrollIntoView());
  return true;
};

/** Joins two translated turns, and takes the key between the two texts of one. */
function joinTranslatedTurns(direction: Direction): Command {
  return ({ doc, selection, tr }, dispatch) => {
    const $text = textEdge(selection, direction);
    if (!$text || $text.depth < 2 || !isTranslated($text.node(-1))) return false;
    const isAtTurnEdge = $text.index(-1) === (direction < 0 ? 0 : 1);
    if (!isAtTurnEdge) return true;
    const border = direction < 0 ? $text.before(-1) : $text.after(-1);
    const { nodeBefore: first, nodeAfter: second } = doc.resolve(border);
    if (!isTranslated(first) || !isTranslated(second)) return false;

    const originalEnd = border - 2;
    const translationEnd = originalEnd - first.child(1).nodeSize;
    const [translation, original] = second.children.map(({ content }) => content);
    if (!translation || !original) return false;
    tr.delete(border, border + second.nodeSize)
      .insert(originalEnd, original)
      .insert(translationEnd, translation);
    const caret = direction < 0 ? translationEnd : originalEnd + translation.size;
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, caret)).scrollIntoView());
    return true;
  };
}
