/**
 * Has a word that begins between two formats of a link composed beside the link's elements. The view would draw an element
 * of its own around the first letter, and Chromium writes what follows at the end of a link behind it: "Str" became "SStr".
 */
import { type EditorState, Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { Decoration, DecorationSet } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isMark } from '@/text/note-schema/note-types';

export const composeInLinkPlugin = $prose(() => {
  let isStarting = false;
  const place = document.createElement('img');
  place.className = 'ProseMirror-separator';
  place.alt = '';
  const begin = () => {
    if (isStarting && place.isConnected) placeCaretBehind(place);
    isStarting = false;
    return false;
  };
  return new Plugin({
    key: new PluginKey('qv-compose-in-link'),
    props: {
      // Where a word begins in other formats than the letters before it, the view draws its text anew at the start.
      decorations: (state) => (isStarting ? drawBesideLink(state, place) : null),
      handleDOMEvents: {
        compositionstart: () => {
          isStarting = true;
          return false;
        },
        // By then the view has put the caret into the link.
        compositionupdate: begin,
        compositionend: begin,
      },
    },
  });
});

/** Null where the word goes into a text of the link, or into no link. */
function drawBesideLink({ doc, selection, storedMarks }: EditorState, place: Element): DecorationSet | null {
  const { $head, empty } = selection;
  if (!empty || (!storedMarks && $head.textOffset > 0)) return null;
  const marks = storedMarks ?? $head.marks();
  const others = marks.filter((mark) => !isMark(mark, 'link'));
  if (others.length === marks.length) return null;
  return DecorationSet.create(doc, [Decoration.widget($head.pos, place, { marks: others })]);
}

function placeCaretBehind(element: Element): void {
  const range = document.createRange();
  range.setStartAfter(element);
  document.getSelection()?.collapse(range.startContainer, range.startOffset);
}
