/**
 * The text of a note. It differs from the framework's in one thing: when formatted text is written, the blanks at its edges
 * stay in it. The framework puts them outside at once, and then nobody knows any more that `[**two** words](a)` is one link.
 */
import { $node } from '@milkdown/kit/utils';
import { textOf } from '../markdown/syntax-tree';

export const formattedTextSchema = $node('text', () => ({
  group: 'inline',
  parseMarkdown: {
    match: ({ type }) => type === 'text',
    runner: (state, node) => void state.addText(textOf(node)),
  },
  toMarkdown: {
    match: (node) => node.isText,
    runner: (state, node) =>
      void state.addNode(node.marks.length > 0 ? 'qvFormattedText' : 'text', undefined, node.text),
  },
}));
