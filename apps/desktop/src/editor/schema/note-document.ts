/**
 * The top-level node. It differs from the framework's in one thing: a changed stretch of a note is written as a document
 * of its own, and an empty paragraph that ends such a stretch is an empty line of the note, not the place to type on.
 */
import { $node } from '@milkdown/kit/utils';
import { isNode } from '@/text/note-schema/note-types';
import { endsSerializedNote, isTypingArea } from '../markdown/empty-lines';

export const noteDocumentSchema = $node('doc', () => ({
  content: 'block+',
  parseMarkdown: {
    match: ({ type }) => type === 'root',
    runner: (state, node, type) => void state.injectRoot(node, type),
  },
  toMarkdown: {
    match: (node) => isNode(node, 'doc'),
    runner: (state, node) => {
      const last = node.lastChild;
      const isLeftOut = last && isTypingArea(last) && endsSerializedNote(last);
      state.openNode('root').next(isLeftOut ? node.content.cut(0, node.content.size - last.nodeSize) : node.content);
    },
  },
}));
