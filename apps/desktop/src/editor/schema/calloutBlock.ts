/**
 * A highlighted box in a note. Its type is whatever the author wrote in the marker, `[!warning]`; of looks there are only
 * two. A type that doesn't fit the look any more is kept, and written again when the look fits it.
 */
import type { Attrs, Node } from '@milkdown/kit/prose/model';
import { $nodeSchema } from '@milkdown/kit/utils';
import { fieldsOf } from '@/domain/unknown-value';
import { isNode, type NoteNode } from '@/text/note-schema/note-types';
import { isTypingArea } from '../markdown/empty-lines';

export type CalloutVariant = 'tip' | 'info';

export interface CalloutAttrs {
  readonly variant: CalloutVariant;
  /** As written, in its own case. */
  readonly calloutType: string | null;
  readonly fold: CalloutFold;
  /** Whether the first paragraph stands in the line of the marker. */
  readonly titled: boolean;
  /** Whether an empty line follows that of the marker. */
  readonly gap: boolean;
}

/** `+` can be folded, `-` begins folded. */
export type CalloutFold = '+' | '-' | '';

export const calloutBlockSchema = $nodeSchema('callout_block', () => ({
  content: 'paragraph block*',
  group: 'block',
  defining: true,
  attrs: {
    variant: { default: 'tip', validate: 'string' },
    calloutType: { default: null, validate: 'string|null' },
    fold: { default: '', validate: 'string' },
    titled: { default: false, validate: 'boolean' },
    gap: { default: false, validate: 'boolean' },
  },
  parseDOM: [
    {
      tag: 'aside.qv-callout',
      getAttrs: ({ dataset }) =>
        checkedAttrs({
          variant: dataset['variant'],
          calloutType: dataset['calloutType'],
          fold: dataset['calloutFold'],
          titled: dataset['calloutTitled'] === 'true',
          gap: dataset['calloutGap'] === 'true',
        }),
    },
  ],
  toDOM: (node) => {
    const { variant, calloutType, fold, titled, gap } = calloutAttrsOf(node);
    return [
      'aside',
      {
        class: 'qv-callout',
        'data-quenvarlis-block': 'callout',
        'data-variant': variant,
        ...(calloutType && { 'data-callout-type': calloutType }),
        ...(fold && { 'data-callout-fold': fold }),
        ...(titled && { 'data-callout-titled': 'true' }),
        ...(gap && { 'data-callout-gap': 'true' }),
      },
      0,
    ];
  },
  parseMarkdown: {
    match: ({ type }) => type === 'qvCalloutBlock',
    runner: (state, { attrs, children }, type) => {
      state
        .openNode(type, checkedAttrs(fieldsOf(attrs)))
        .next(children)
        .closeNode();
    },
  },
  toMarkdown: {
    match: isCallout,
    runner: (state, node) => {
      state.openNode('qvCalloutBlock', undefined, { attrs: { ...node.attrs } });
      if (!node.children.every(isTypingArea)) state.next(node.content);
      state.closeNode();
    },
  },
}));

export function isCallout(node: Node): node is NoteNode<'callout_block'> {
  return isNode(node, 'callout_block');
}

export function calloutAttrsOf({ attrs }: Node): CalloutAttrs {
  return attrs as CalloutAttrs;
}

function checkedAttrs(source: { readonly [name: string]: unknown }): Attrs & CalloutAttrs {
  const { variant, calloutType } = source;
  return {
    variant: variant === 'info' ? 'info' : 'tip',
    calloutType: typeof calloutType === 'string' && calloutKindFromMarker(calloutType) ? calloutType : null,
    fold: calloutFoldFlag(source['fold']),
    titled: source['titled'] === true,
    gap: source['gap'] === true,
  };
}

export function calloutFoldFlag(value: unknown): CalloutFold {
  return value === '+' || value === '-' ? value : '';
}

/** The look of a type, or null for what can't be the name of one. */
export function calloutKindFromMarker(type: string): CalloutVariant | null {
  if (!/^[a-z][\w-]*$/i.test(type)) return null;
  return TIP_TYPES.has(type.toLowerCase()) ? 'tip' : 'info';
}

const TIP_TYPES: ReadonlySet<string> = new Set([
  'tip',
  'hint',
  'important',
  'question',
  'help',
  'faq',
  'warning',
  'caution',
  'attention',
  'danger',
  'error',
  'bug',
  'failure',
  'fail',
  'missing',
]);

/** The type that the callout shows and is written with. */
export function shownCalloutType({ variant, calloutType }: CalloutAttrs): string {
  return calloutType && calloutKindFromMarker(calloutType) === variant ? calloutType : variant;
}
