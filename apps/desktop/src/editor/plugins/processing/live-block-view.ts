/**
 * Draws a block of work under way as the card that shows that work. The phone never has one, so its page starts without the cards:
 * each comes with the first block that needs it.
 */
import { DOMSerializer, type Node } from '@milkdown/kit/prose/model';
import type { EditorView, NodeViewConstructor } from '@milkdown/kit/prose/view';
import { reportError } from '@/foundation/failures/report-error';
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';

/** Gives the function that takes the card away. */
type MountCard = (element: HTMLElement, node: Node, view: EditorView) => () => void;

export function liveBlockView(load: () => Promise<MountCard>): NodeViewConstructor {
  return (node, view) => {
    const dom = elementOf(node);
    dom.contentEditable = 'false';
    let isGone = false;
    let unmount = () => {};
    const mount = async () => {
      const mountCard = await load();
      if (!isGone) unmount = mountCard(dom, node, view);
    };
    mount().catch((failure: unknown) => reportError('editor.liveBlock', failure));
    return {
      dom,
      update: (next) => next.hasMarkup(node.type, node.attrs),
      stopEvent: (event) => !isShortcut(event),
      ignoreMutation: () => true,
      destroy: () => {
        isGone = true;
        if (dom.contains(document.activeElement)) setTimeout(takeLostFocus, 0, view);
        unmount();
      },
    };
  };
}

/** For the note, when a text took the place of the button that had the focus. */
function takeLostFocus(view: EditorView): void {
  if (document.activeElement === document.body && !view.isDestroyed) view.focus();
}

function elementOf(node: Node): HTMLElement {
  const spec = node.type.spec.toDOM?.(node);
  const { dom } = spec ? DOMSerializer.renderSpec(document, spec) : {};
  return dom instanceof HTMLElement ? dom : document.createElement('section');
}

/** Whether a key is a shortcut of the note, which works from a button of the card, too. A field has its own. */
function isShortcut(event: Event): boolean {
  if (!(event instanceof KeyboardEvent) || event.target instanceof HTMLInputElement) return false;
  return hasCommandModifier(event) && event.key.length === 1;
}
