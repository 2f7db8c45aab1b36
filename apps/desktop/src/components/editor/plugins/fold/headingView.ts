/** Draws a heading, and keeps its element while it folds: a new one would break off the word that is written in it. */
import { DOMSerializer, type Node } from '@milkdown/kit/prose/model';
import type { NodeViewConstructor } from '@milkdown/kit/prose/view';
import { foldAttributes } from '../../schema/collapsibleHeading';

export const headingView: NodeViewConstructor = (heading) => {
  let shown = heading;
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, heading.type.spec.toDOM?.(heading) ?? ['h2', 0]);
  const element = dom as HTMLElement;
  return {
    dom,
    contentDOM,
    update: (next) => {
      if (!differsInFoldOnly(shown, next)) return false;
      for (const name of Object.keys(foldAttributes(shown))) element.removeAttribute(name);
      for (const [name, value] of Object.entries(foldAttributes(next))) element.setAttribute(name, value);
      shown = next;
      return true;
    },
  };
};

function differsInFoldOnly(shown: Node, next: Node): boolean {
  const { collapsed, foldSize } = shown.attrs;
  return shown.hasMarkup(next.type, { ...next.attrs, collapsed, foldSize }, next.marks);
}
