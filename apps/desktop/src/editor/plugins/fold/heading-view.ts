/**
 * Draws a heading with its fold button. The text has an element of its own: right behind a button in the same one, phone
 * keyboards lose letters. Folding keeps the heading's element, for a new one would break off the word that is written in it.
 */
import { DOMSerializer, type Node } from '@milkdown/kit/prose/model';
import type { NodeViewConstructor } from '@milkdown/kit/prose/view';
import { isCollapsedHeading } from '@/text/heading-fold/ranges';
import { attributesOf } from '@/text/note-schema/note-types';
import { foldAttributes } from '../../schema/collapsible-heading';
import { createFoldButton, showFoldState, toggleFold } from './fold-button';

let headings = 0;

export const headingView: NodeViewConstructor = (heading, view, getPos) => {
  let shown = heading;
  const drawn = DOMSerializer.renderSpec(document, heading.type.spec.toDOM?.(heading) ?? ['h2', 0]);
  const dom = drawn.dom as HTMLElement;
  const contentDOM = document.createElement('div');
  const button = createFoldButton(() => {
    const pos = getPos();
    const transaction = pos === undefined ? null : toggleFold(view.state, pos);
    // A note that can only be read folds for its reader alone.
    if (transaction) view.dispatch(view.editable ? transaction : transaction.setMeta('addToHistory', false));
  });
  showFoldState(button, isCollapsedHeading(heading));
  dom.append(button, contentDOM);
  // Else its name would begin with that of the button.
  contentDOM.id = `qv-heading-${++headings}`;
  dom.setAttribute('aria-labelledby', contentDOM.id);
  return {
    dom,
    contentDOM,
    update: (next) => {
      if (!differsInFoldOnly(shown, next)) return false;
      if (next.attrs === shown.attrs) return true;
      for (const name of Object.keys(foldAttributes(shown))) dom.removeAttribute(name);
      for (const [name, value] of Object.entries(foldAttributes(next))) dom.setAttribute(name, value);
      showFoldState(button, isCollapsedHeading(next));
      shown = next;
      return true;
    },
    stopEvent: ({ target }) => target === button,
    ignoreMutation: ({ target }) => target === button,
  };
};

function differsInFoldOnly(shown: Node, next: Node): boolean {
  const { collapsed, foldSize } = attributesOf(shown, 'heading');
  return shown.hasMarkup(next.type, { ...next.attrs, collapsed, foldSize }, next.marks);
}
