/**
 * Shows what a spoiler hides, and hides it again: by a click, or with Enter or Space on the focused spoiler. That it is
 * shown is known to the page alone, never to the note.
 */
import { DOMSerializer } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { MarkViewConstructor } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';

export const spoilerRevealPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-spoiler-reveal'),
      props: {
        markViews: { spoiler: spoilerView },
        handleDOMEvents: {
          click: (_view, event) => {
            toggleSpoiler(event.target);
            return false;
          },
          // The editor's own way for keys is closed in a note that can only be read.
          keydown: (_view, event) => {
            if ((event.key !== 'Enter' && event.key !== ' ') || !toggleSpoiler(event.target)) return false;
            event.preventDefault();
            return true;
          },
        },
      },
    }),
);

function toggleSpoiler(target: EventTarget | null): boolean {
  const spoiler = target instanceof Element ? target.closest('.qv-spoiler') : null;
  if (!spoiler) return false;
  // With a name of its own its words would stay unheard.
  spoiler.ariaLabel = spoiler.toggleAttribute('data-revealed') ? null : 'Spoiler';
  return true;
}

/** Without a view of its own the editor would take the attributes for a change of the text and draw the spoiler anew. */
const spoilerView: MarkViewConstructor = (mark, _view, inline) => {
  const drawn = mark.type.spec.toDOM?.(mark, inline) ?? ['span'];
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, drawn);
  return {
    dom: dom as HTMLElement,
    contentDOM,
    ignoreMutation: ({ type, target }) => type === 'attributes' && target === dom,
  };
};
