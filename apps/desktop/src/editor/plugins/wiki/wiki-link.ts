/**
 * Pressing a link to a note, and writing beside it. A press opens it where the screen around the editor can do that; near its
 * edges the press is for the caret. A selected link stays when somebody writes: the arrow keys select it on their way, and so
 * does each tap, and by itself the next letter would take its place. The same holds for the number of a footnote and for a tag.
 */
import { type EditorState, NodeSelection, Plugin, PluginKey, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import { COMPOSING_KEY } from '../upkeep-plugin';
import { wikiLinkFormsPlugin } from './wiki-link-forms';
import { useWikiServices } from './wiki-services';

const pressPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-wikilink-press'),
      props: {
        handleClickOn: (view, _place, node, position, event) => {
          return isNode(node, 'wiki_link') && event.button === 0 && press(view, node, position, event);
        },
        handleDOMEvents: {
          keydown: (view, event) => {
            if (event.key === 'Enter' && !event.isComposing && openFocused(view, event)) return true;
            if (writes(event)) leaveChip(view, 'to');
            return false;
          },
          // Without a key before it Chromium has already counted where the word begins: at the link's start.
          compositionstart: (view) => leaveChip(view, 'from'),
          // Phone keyboards write some words without a key or a composition.
          beforeinput: (view, { inputType }) => inputType === 'insertText' && leaveChip(view, 'to'),
        },
      },
    }),
);

export const wikiLinkPlugin = [wikiLinkFormsPlugin, pressPlugin];

// Opening

function press(view: EditorView, node: NoteNode<'wiki_link'>, position: number, event: MouseEvent): boolean {
  const { doc, tr } = view.state;
  const side = view.editable && !event.ctrlKey && !event.metaKey && pressedSide(view.nodeDOM(position), event.clientX);
  const selection = side
    ? TextSelection.create(doc, side === 'before' ? position : position + node.nodeSize)
    : NodeSelection.create(doc, position);
  view.dispatch(tr.setSelection(selection));
  view.focus();
  if (!side) open(node.attrs.target, event);
  return true;
}

/** Null in the middle. The edges of a short link are narrower, so that something is left of it. */
function pressedSide(chip: unknown, x: number): 'before' | 'after' | null {
  if (!(chip instanceof HTMLElement)) return null;
  const { left, right, width } = chip.getBoundingClientRect();
  const isRightToLeft = getComputedStyle(chip).direction === 'rtl';
  const [toStart, toEnd] = isRightToLeft ? [right - x, x - left] : [x - left, right - x];
  const edge = (share: number, most: number) => Math.min(most, Math.max(3, share * width), 0.3 * width);
  if (toStart <= edge(0.22, 26)) return 'before';
  return toEnd <= edge(0.18, 14) ? 'after' : null;
}

/** The selected link, or the one that Tab has reached in a note that is only read. */
function openFocused({ state }: EditorView, event: KeyboardEvent): boolean {
  const chip = event.target instanceof Element ? event.target.closest<HTMLElement>('.qv-wikilink') : null;
  const isOpened = open(chip?.dataset['wikilink'] ?? selectedLink(state)?.node.attrs['target'], event);
  if (isOpened) event.preventDefault();
  return isOpened;
}

function open(target: unknown, event: Event): boolean {
  const { wikiOpenHandler } = useWikiServices.getState();
  if (!wikiOpenHandler || typeof target !== 'string' || target === '') return false;
  wikiOpenHandler(target, event);
  return true;
}

// Writing

function writes({ key, keyCode, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return keyCode === COMPOSING_KEY || key === 'Enter' || (key.length === 1 && !ctrlKey && !metaKey);
}

/** Puts the caret beside what is selected in the line. What is written then goes there by itself. */
function leaveChip({ state, editable, dispatch }: EditorView, side: 'from' | 'to'): false {
  const { doc, selection } = state;
  const isChip = selection instanceof NodeSelection && selection.node.isInline && !isNode(selection.node, 'image');
  if (editable && isChip) dispatch(state.tr.setSelection(TextSelection.create(doc, selection[side])));
  return false;
}

function selectedLink({ selection }: EditorState): NodeSelection | null {
  return selection instanceof NodeSelection && isNode(selection.node, 'wiki_link') ? selection : null;
}
