/**
 * A toggle: its first paragraph always shows, the blocks below it can be folded away. Each tag is stored as a block of
 * its own, so that the text between them stays ordinary Markdown.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { $nodeSchema } from '@milkdown/kit/utils';
import { attributesOf, isNode, type NoteNode } from '@/text/note-schema/note-types';

export const toggleBlockSchema = $nodeSchema('toggle_block', () => ({
  content: 'paragraph block*',
  group: 'block',
  defining: true,
  attrs: { collapsed: { default: false, validate: 'boolean' } },
  parseDOM: [
    {
      tag: 'details.qv-toggle',
      getAttrs: ({ dataset }) => ({ collapsed: dataset['collapsed'] === 'true' }),
    },
  ],
  toDOM: ({ attrs }) => [
    'details',
    { class: 'qv-toggle', 'data-quenvarlis-block': 'toggle', 'data-collapsed': String(attrs['collapsed']) },
    0,
  ],
  parseMarkdown: {
    match: ({ type }) => type === 'qvToggleBlock',
    runner: (state, { attrs, children }, type) => {
      state
        .openNode(type, attrs as { readonly collapsed: boolean })
        .next(children)
        .closeNode();
    },
  },
  toMarkdown: {
    match: isToggle,
    runner: (state, node) => {
      const collapsed = String(attributesOf(node, 'toggle_block').collapsed);
      const opening = `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="${collapsed}">`;
      state.addNode('html', undefined, opening);
      state.next(node.content);
      state.addNode('html', undefined, '</details>');
    },
  },
}));

export function isToggle(node: Node): node is NoteNode<'toggle_block'> {
  return isNode(node, 'toggle_block');
}

export function isFoldedToggle(node: Node): boolean {
  return isToggle(node) && node.attrs.collapsed === true;
}
