/**
 * Enter and the arrow down where toggles meet lists, and where a toggle is folded: by themselves they would lead into
 * what is hidden, or split a list item in the wrong place.
 */
import { splitBlock } from '@milkdown/kit/prose/commands';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import type { Node, ResolvedPos } from '@milkdown/kit/prose/model';
import { type Command, Plugin, PluginKey, Selection, TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { attributesOf, isNode, type NoteAttributes, noteTypes, setAttributes } from '@/text/note-schema/note-types';
import { isTypingArea } from '../../markdown/empty-lines';
import { isListItem } from '../../schema/lists';
import { isFoldedToggle, isToggle } from '../../schema/toggle-block';

/**
 * Each command answers false where it has nothing to do, which hands the key on to the next
 * handler. Both are constants declared further down, which works because this function runs only
 * when the plugin is made.
 */
export const toggleListKeymapPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-toggle-list-keymap'),
      props: { handleKeyDown: keydownHandler({ ArrowDown: leaveToggleItem, Enter: continueToggle }) },
    }),
);

/** From the last visible line of an item that is a toggle, on to the next item. */
const leaveToggleItem: Command = ({ doc, selection, tr }, dispatch, view) => {
  const { $from: $caret, empty } = selection;
  if (!(selection instanceof TextSelection) || !empty || $caret.depth < 3) return false;
  const toggle = $caret.node(-1);
  const item = $caret.node(-2);
  // A folded toggle shows its first child alone, so that one counts as the last line; an open
  // toggle ends with its last child.
  const isLastLine = $caret.index(-1) === (isFoldedToggle(toggle) ? 0 : toggle.childCount - 1);
  if (!isToggle(toggle) || !isListItem(item) || item.childCount > 1 || !isLastLine) return false;
  const isLastItem = $caret.index(-3) === $caret.node(-3).childCount - 1;
  // The search starts behind the whole item, so it passes over a hidden body. The last item has no
  // next one, and the key is left to others.
  const place = isLastItem ? null : Selection.findFrom(doc.resolve($caret.after(-2)), 1, true);
  // A wrapped line may have more rows below the caret, and there the arrow must still move within
  // it. Without a view the check is passed over.
  if (!place || view?.endOfTextblock('down') === false) return false;
  dispatch?.(tr.setSelection(place).scrollIntoView());
  return true;
};

const continueToggle: Command = (state, dispatch) => {
  const { selection, tr } = state;
  const { $from, $to, empty } = selection;
  if (!(selection instanceof TextSelection) || $from.depth < 2 || !isNode($from.parent, 'paragraph')) return false;

  const container = $from.node(-1);
  const index = $from.index(-1);
  const isAtEnd = $from.parentOffset === $from.parent.content.size;
  const isFoldedSummary = isFoldedToggle(container) && index === 0;
  // The split-off half would land in the hidden body, so the toggle opens with it: Enter in
  // `Ti|tle` leaves `Ti` as the first line and `tle` visible below.
  if (isFoldedSummary && $from.sameParent($to) && !(empty && isAtEnd)) {
    // The toggle starts before the split, so its old position still holds in the changed document.
    const opened = (split: Transaction) =>
      dispatch?.(setAttributes(split, $from.before(-1), 'toggle_block', { collapsed: false }));
    return splitBlock(state, dispatch && opened);
  }
  if (!empty) return false;

  // Index 0 is the toggle's or the item's first line, which is never given up as an empty last
  // one.
  const isEmptyLastLine = isTypingArea($from.parent) && index > 0 && index === container.childCount - 1;
  const isInToggleItem = isToggle(container) && isListItem($from.node(-2)) && $from.node(-2).childCount === 1;
  const isBelowToggle = isListItem(container) && index > 0 && isToggle(container.child(index - 1));
  if (isEmptyLastLine && (isInToggleItem || isBelowToggle)) {
    // The empty line goes first, and `addItem` maps its position through this deletion. From
    // inside a toggle the item is two levels up, from below a toggle one.
    tr.delete($from.before(), $from.after());
    dispatch?.(addItem(tr, $from, isInToggleItem ? -2 : -1));
    return true;
  }
  if (isListItem(container)) {
    // Splitting here would carry the toggle below into the new item. So an empty item is added
    // behind the whole item instead, but only from the end of a first line that has text.
    if (index > 0 || !isAtEnd || isTypingArea($from.parent) || !container.children.some(isToggle)) return false;
    dispatch?.(addItem(tr, $from, -1));
    return true;
  }
  if (!isFoldedSummary) return false;
  // With more blocks behind the toggle in its item, a new item would skip them, so a paragraph
  // directly behind the toggle is added instead.
  const isLastOfItem = isListItem($from.node(-2)) && $from.indexAfter(-2) === $from.node(-2).childCount;
  dispatch?.(isLastOfItem ? addItem(tr, $from, -2) : addParagraph(tr, $from.after(-1)));
  return true;
};

/** Adds a list item like the one at this depth behind it, with the caret in it. */
function addItem(tr: Transaction, $from: ResolvedPos, depth: number): Transaction {
  const item = $from.node(depth);
  // A task, done or not, is followed by an open one; a plain item, whose `checked` is no boolean,
  // gets null and stays plain.
  const { label, listType, checked } = attributesOf(item, 'list_item');
  const attributes: NoteAttributes<'list_item'> = {
    label,
    listType,
    spread: attributesOf($from.node(depth - 1), 'bullet_list').spread === true,
    checked: typeof checked === 'boolean' ? false : null,
  };
  const next = item.type.createAndFill(attributes);
  // `$from` belongs to the document before any deletion: with an empty paragraph of size 2
  // removed, an item end at 30 becomes 28. The offset of 2 steps into the item and then into its
  // paragraph.
  return next ? insertWithCaret(tr, tr.mapping.map($from.after(depth)), next, 2) : tr;
}

function addParagraph(tr: Transaction, position: number): Transaction {
  const { paragraph } = noteTypes(tr.doc.type);
  return insertWithCaret(tr, position, paragraph.create(), 1);
}

function insertWithCaret(tr: Transaction, position: number, node: Node, offset: number): Transaction {
  tr.insert(position, node);
  return tr.setSelection(TextSelection.create(tr.doc, position + offset)).scrollIntoView();
}
