/**
 * A transcript in a note: a section that holds speaker turns and whatever else the person writes there. Each tag is
 * stored as a block of its own, so that the text between them stays ordinary Markdown.
 */
import type { Attrs, Node } from '@milkdown/kit/prose/model';
import { $nodeSchema } from '@milkdown/kit/utils';
import { isNode, type NodeName } from '@/text/note-schema/note-types';
import { escapeBlockAttribute } from '@/text/note-text/html-code';
import {
  attributeSpecs,
  readStoredAttributes,
  SECTION_ATTRIBUTES,
  type StoredAttributes,
  TURN_ATTRIBUTES,
  writeStoredAttributes,
} from './transcriptAttributes';

export const transcriptionBlockSchema = transcriptNode('transcription_block', {
  content: 'block+',
  tag: 'section',
  fixed: { class: 'qv-transcription-block', 'data-quenvarlis-block': 'transcription' },
  attributes: SECTION_ATTRIBUTES,
  record: 'qvTranscriptionBlock',
});

export const transcriptTurnSchema = transcriptNode('transcript_turn', {
  content: 'paragraph block*',
  tag: 'div',
  fixed: { class: 'qv-turn', 'data-quenvarlis-block': 'turn' },
  attributes: TURN_ATTRIBUTES,
  record: 'qvTurnBlock',
});

/** Older transcripts wrapped their turns once more. The wrapper is known from pasted HTML alone and never stored. */
export const transcriptionBodySchema = $nodeSchema('transcription_body', () => ({
  content: 'block+',
  group: 'block',
  defining: true,
  parseDOM: [{ tag: 'div.qv-transcription-body' }],
  toDOM: () => ['div', { class: 'qv-transcription-body' }, 0],
  parseMarkdown: { match: () => false, runner: () => {} },
  toMarkdown: {
    match: (node) => isNode(node, 'transcription_body'),
    runner: (state, node) => void state.next(node.content),
  },
}));

interface TranscriptNode {
  readonly content: string;
  readonly tag: string;
  /** By these its tag is recognised. */
  readonly fixed: { readonly class: string; readonly 'data-quenvarlis-block': string };
  readonly attributes: StoredAttributes;
  /** The type of the syntax node that it is read from. */
  readonly record: string;
}

function transcriptNode<Name extends NodeName>(
  name: Name,
  { content, tag, fixed, attributes, record }: TranscriptNode,
) {
  const htmlAttributes = (node: Node) => ({ ...fixed, ...writeStoredAttributes(attributes, node.attrs) });
  return $nodeSchema(name, () => ({
    content,
    group: 'block',
    defining: true,
    attrs: attributeSpecs(attributes),
    parseDOM: [
      {
        tag: `${tag}.${fixed.class}`,
        getAttrs: (element) => readStoredAttributes(attributes, (stored) => element.getAttribute(stored)),
      },
    ],
    toDOM: (node) => [tag, htmlAttributes(node), 0],
    parseMarkdown: {
      match: ({ type }) => type === record,
      runner: (state, { attrs, children }, type) => {
        state
          .openNode(type, attrs as Attrs)
          .next(children)
          .closeNode();
      },
    },
    toMarkdown: {
      match: (node) => isNode(node, name),
      runner: (state, node) => {
        const written = Object.entries(htmlAttributes(node)).map(([stored, value]) => {
          return ` ${stored}="${escapeBlockAttribute(value)}"`;
        });
        state.addNode('html', undefined, `<${tag}${written.join('')}>`);
        state.next(node.content);
        state.addNode('html', undefined, `</${tag}>`);
      },
    },
  }));
}
