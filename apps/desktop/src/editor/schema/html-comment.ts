/** An HTML comment that stands by itself. It shows nowhere and is written back as it was. */
import type { NodeSchema } from '@milkdown/kit/transformer';
import { $node } from '@milkdown/kit/utils';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import { textOf } from '../markdown/syntax/syntax-tree';
import type { StoredBlock } from './stored-block';

const schema = $node('html_comment', (): NodeSchema => ({
  group: 'block',
  atom: true,
  selectable: false,
  draggable: false,
  attrs: { value: { default: '', validate: 'string' } },
  parseDOM: [
    {
      tag: 'div.qv-html-comment',
      getAttrs: (element) => ({ value: element.dataset['value'] ?? '' }),
    },
  ],
  toDOM: ({ attrs }) => [
    'div',
    { class: 'qv-html-comment', 'data-quenvarlis-block': 'html-comment', 'data-value': attrs['value'], hidden: '' },
  ],
  parseMarkdown: {
    match: ({ type }) => type === 'qvHtmlComment',
    runner: (state, node, type) => void state.addNode(type, { value: textOf(node).trim() }),
  },
  toMarkdown: {
    match: (node) => isNode(node, 'html_comment'),
    runner: (state, node) =>
      void state.addNode('html', undefined, String(attributesOf(node, 'html_comment').value).trim()),
  },
}));

export const htmlComment: StoredBlock = {
  schema: [schema],
  // One comment and nothing else: text between two comments must stay in sight.
  readWhole: (html) => {
    const isComment = html.startsWith('<!--') && html.indexOf('-->') === html.length - 3;
    return isComment ? { type: 'qvHtmlComment', value: html } : null;
  },
};
