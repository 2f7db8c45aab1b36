/**
 * A block that shows work under way at the place where its result will stand. No text of a note holds one: it is neither read
 * from Markdown nor written to it.
 */
import type { Attrs } from '@milkdown/kit/prose/model';
import type { NodeSchema } from '@milkdown/kit/transformer';
import { $nodeSchema } from '@milkdown/kit/utils';
import { isNode, type NodeName } from '@/text/note-schema/note-types';
import type { StoredBlock } from './stored-block';

interface LiveElement {
  readonly className: string;
  /** The HTML attribute and the usual value of each attribute. */
  readonly attributes: Readonly<Record<string, readonly [htmlName: string, usual: string]>>;
}

export function liveBlock(name: NodeName, { className, attributes }: LiveElement): StoredBlock {
  const entries = Object.entries(attributes);
  const schema = $nodeSchema(name, (): NodeSchema => ({
    group: 'block',
    atom: true,
    selectable: false,
    draggable: false,
    attrs: Object.fromEntries(entries.map(([attribute, [, usual]]) => [attribute, { default: usual }])),
    toDOM: ({ attrs }) => ['section', { class: className, ...htmlAttributes(attrs) }],
    parseMarkdown: { match: () => false, runner: () => {} },
    toMarkdown: { match: (node) => isNode(node, name), runner: () => {} },
  }));
  const htmlAttributes = (attrs: Attrs) =>
    Object.fromEntries(entries.map(([attribute, [htmlName]]) => [htmlName, String(attrs[attribute])]));
  return { schema };
}
