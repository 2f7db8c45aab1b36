/**
 * A link to a note, a task or a lead, shown as its label. The node keeps the link's source and writes it back as it is:
 * whoever makes such a node must give it a source that reads as one whole wiki link.
 */
import { escapeWikiAlias, parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import type { NodeSchema } from '@milkdown/kit/transformer';
import { $node } from '@milkdown/kit/utils';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import { parseWikiLinkSource, type WikiLink } from '@/text/note-text/wiki-links';
import { textOf } from '../markdown/syntax/syntax-tree';

export const wikiLinkNode = $node('wiki_link', (): NodeSchema => ({
  inline: true,
  group: 'inline',
  atom: true,
  selectable: true,
  draggable: false,
  attrs: {
    source: { default: '', validate: 'string' },
    target: { default: '', validate: 'string' },
    label: { default: '', validate: 'string' },
  },
  leafText: (node) => String(attributesOf(node, 'wiki_link').label),
  parseDOM: [{ tag: 'span.qv-wikilink[data-wikilink]', getAttrs: linkOfElement }],
  toDOM: ({ attrs: { source, target, label } }) => [
    'span',
    {
      class: 'qv-wikilink',
      'data-wikilink': target,
      'data-wikilink-source': source,
      role: 'link',
      tabindex: '0',
      'aria-label': label,
      contenteditable: 'false',
    },
    label,
  ],
  parseMarkdown: {
    match: ({ type }) => type === 'qvWikiLink',
    runner: (state, node, type) => {
      const link = parseWikiLinkSource(textOf(node));
      if (link) state.addNode(type, { ...link });
      else state.addText(textOf(node));
    },
  },
  toMarkdown: {
    match: (node) => isNode(node, 'wiki_link'),
    runner: (state, node) =>
      void state.addNode('qvWikiLink', undefined, String(attributesOf(node, 'wiki_link').source)),
  },
}));

/** False leaves a pasted link its label as plain text: without a source that reads as a link, the note would lose it. */
function linkOfElement(element: HTMLElement): { [attribute in keyof WikiLink]: string } | false {
  const { wikilink: target = '', wikilinkSource = '' } = element.dataset;
  const label = element.textContent.trim();
  const written = parseEntityWikiTarget(target) ? escapeWikiAlias(label) : label;
  return parseWikiLinkSource(wikilinkSource) ?? parseWikiLinkSource(`[[${target}|${written}]]`) ?? false;
}
