/**
 * Keeps a selection in sight and in its place. Chromium stops painting it when the editor loses the focus, and it paints
 * neither the other stretches of a selection nor images inside one.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet, type EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { TextRange } from '@/domain/text-ranges';
import { isNode } from '@/text/note-schema/note-types';
import { getMultiSelectionRanges } from './multi-selection';

const KEY = new PluginKey<DecorationSet>('qv-kept-selection');

/** A click that brings the focus moves the caret only after it. */
const CLICK_MS = 20;

export const keptSelectionPlugin = $prose(
  () =>
    new Plugin<DecorationSet>({
      key: KEY,
      state: {
        init: () => DecorationSet.empty,
        apply: (transaction, kept) => {
          const { doc, mapping, selection } = transaction;
          const wanted: 'keep' | 'clear' | undefined = transaction.getMeta(KEY);
          if (wanted === 'clear' || (wanted === 'keep' && selection.empty)) return DecorationSet.empty;
          if (wanted === 'keep') return DecorationSet.create(doc, [markText(selection)]);
          return transaction.docChanged ? kept.map(mapping, doc) : kept;
        },
      },
      props: {
        decorations: drawSelection,
        handleDOMEvents: {
          blur: (view) => {
            if (!view.state.selection.empty) requestAnimationFrame(() => keepUnlessBack(view));
            return false;
          },
          focus: (view) => {
            if (isKept(view.state)) tell(view, 'clear');
            placeCaretAgain(view);
            return false;
          },
        },
      },
    }),
);

/**
 * Keeps the selection visible if the focus is still gone: after a click on the editor's own controls it is back by
 * then.
 */
function keepUnlessBack(view: EditorView): void {
  if (!view.isDestroyed && !view.hasFocus() && !view.state.selection.empty) tell(view, 'keep');
}

/**
 * Puts the browser's caret where the note has it, unless a click has just moved it. In a text that was drawn anew without the
 * focus it stands elsewhere, and prosemirror-view 1.44 takes that for the right place.
 */
function placeCaretAgain(view: EditorView): void {
  const { focusNode: node, focusOffset: offset = 0 } = document.getSelection() ?? {};
  setTimeout(() => {
    const caret = document.getSelection();
    const isUntouched = caret?.focusNode === node && caret?.focusOffset === offset;
    if (!isUntouched || !node || view.isDestroyed || !view.hasFocus() || !view.dom.contains(node)) return;
    if (view.posAtDOM(node, offset) !== view.state.selection.head) view.focus();
  }, CLICK_MS);
}

function tell(view: EditorView, wanted: 'keep' | 'clear'): void {
  view.dispatch(view.state.tr.setMeta(KEY, wanted).setMeta('addToHistory', false));
}

function isKept(state: EditorState): boolean {
  return KEY.getState(state) !== DecorationSet.empty;
}

function drawSelection(state: EditorState): DecorationSet | undefined {
  const { doc, selection } = state;
  const others = getMultiSelectionRanges(state);
  const marks = others.flatMap((range) => [markText(range), ...markImages(doc, range)]);
  if (!selection.empty) marks.push(...markImages(doc, selection));
  const kept = KEY.getState(state);
  return marks.length > 0 ? kept?.add(doc, marks) : kept;
}

function markText({ from, to }: TextRange): Decoration {
  return Decoration.inline(from, to, { class: 'qv-kept-selection' });
}

function markImages(doc: Node, { from, to }: TextRange): Decoration[] {
  const marks: Decoration[] = [];
  doc.nodesBetween(from, to, (node, position) => {
    if (!isNode(node, 'image')) return;
    marks.push(
      Decoration.node(position, position + node.nodeSize, { class: 'qv-kept-selection-block' }, { keptImage: true }),
    );
  });
  return marks;
}
