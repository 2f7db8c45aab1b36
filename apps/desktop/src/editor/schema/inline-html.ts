/**
 * The character formats that Markdown has no syntax for: underline, spoiler, subscript, superscript, reveal, colours and
 * fonts. Each is a mark in the editor and a pair of HTML tags in the note.
 */
import type { Nodes, Parents, Text } from 'mdast';
import type { Handle, State } from 'mdast-util-to-markdown';
import { remarkStringifyOptionsCtx } from '@milkdown/kit/core';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { htmlAttr } from '@milkdown/kit/preset/commonmark';
import type { Mark, MarkSpec } from '@milkdown/kit/prose/model';
import type { ParserState } from '@milkdown/kit/transformer';
import { $markSchema } from '@milkdown/kit/utils';
import { attributesOf, isMark, type MarkName } from '@/text/note-schema/note-types';
import { withoutLoneSigns } from '../markdown/syntax/lone-signs';
import { writeBracketsBare } from '../markdown/serializer-options';
import { type SyntaxNode, syntaxExtension } from '../markdown/syntax/syntax-tree';
import { isBareInlineTag, type MarkAttrs, SPECS } from './inline-html-reader';

declare module 'mdast' {
  interface RootContentMap {
    qvInlineHtml: Parent & {
      type: 'qvInlineHtml';
      markName: string;
      attrs?: MarkAttrs;
      children: PhrasingContent[];
    };
  }
}

export const underlineSchema = inlineHtmlMark('underline', {
  parseDOM: [{ tag: 'u' }, { tag: 'ins' }, { style: 'text-decoration=underline' }],
  toDOM: () => ['u', 0],
});

export const subscriptSchema = inlineHtmlMark('subscript', {
  excludes: 'subscript superscript',
  parseDOM: [{ tag: 'sub' }],
  toDOM: () => ['sub', 0],
});

export const superscriptSchema = inlineHtmlMark('superscript', {
  excludes: 'subscript superscript',
  parseDOM: [{ tag: 'sup' }],
  toDOM: () => ['sup', 0],
});

export const spoilerSchema = inlineHtmlMark('spoiler', {
  parseDOM: [{ tag: 'span.tg-spoiler' }, { tag: 'span.qv-spoiler' }, { tag: 'tg-spoiler' }],
  toDOM: () => [
    'span',
    {
      class: 'qv-spoiler tg-spoiler',
      'data-spoiler': '',
      tabindex: '0',
      role: 'button',
      'aria-label': 'Spoiler',
    },
    0,
  ],
});

/** The sheet draws a colour lighter or darker than it is stored where it would fade into the page, and reads it there. */
export const textColorSchema = styledMark('textColor', 'color', 'color', '--qv-ink');

export const highlightSchema = inlineHtmlMark('highlight', {
  attrs: { color: { default: null } },
  parseDOM: [{ tag: 'mark', getAttrs: (element) => ({ color: element.style.backgroundColor || null }) }],
  toDOM: ({ attrs }) => ['mark', attrs['color'] ? { style: `background-color: ${attrs['color']}` } : {}, 0],
});

export const fontFamilySchema = styledMark('fontFamily', 'font-family', 'value');
export const fontSizeSchema = styledMark('fontSize', 'font-size', 'value');

export const revealSchema = inlineHtmlMark('reveal', {
  inclusive: false,
  parseDOM: [{ tag: 'span.qv-reveal' }],
  toDOM: () => ['span', { class: 'qv-reveal qv-reveal-shown' }, 0],
});

function styledMark<Name extends MarkName>(name: Name, property: string, attribute: string, ...variables: string[]) {
  const properties = [property, ...variables];
  return inlineHtmlMark(name, {
    attrs: { [attribute]: { default: null } },
    parseDOM: [{ style: property, getAttrs: (value) => (value ? { [attribute]: value } : false) }],
    toDOM: ({ attrs }) => ['span', { style: properties.map((each) => `${each}: ${attrs[attribute]}`).join('; ') }, 0],
  });
}

function inlineHtmlMark<Name extends MarkName>(name: Name, form: MarkSpec) {
  return $markSchema(name, () => ({
    ...form,
    parseMarkdown: {
      match: ({ type, markName }) => type === 'qvInlineHtml' && markName === name,
      runner: (state, node, type) => readInside(state, type.create(node['attrs'] as MarkAttrs), node.children),
    },
    toMarkdown: {
      match: (mark) => isMark(mark, name),
      runner: (state, mark) => {
        state.withMark(mark, 'qvInlineHtml', undefined, { markName: name, attrs: mark.attrs });
      },
    },
  }));
}

const openMarks = new WeakMap<ParserState, readonly Mark[]>();

/** A colour inside a colour, or an index inside an exponent, replaces what is around it: behind it that goes on. */
function readInside(state: ParserState, mark: Mark, children: SyntaxNode[] | undefined): void {
  const around = openMarks.get(state) ?? [];
  openMarks.set(state, [...around, mark]);
  state.openMark(mark.type, mark.attrs).next(children).closeMark(mark.type);
  openMarks.set(state, around);
  for (const { type, attrs } of around) {
    if (type.excludes(mark.type)) state.openMark(type, attrs);
  }
}

/** How the marks' nodes are written. */
export const inlineHtmlWriter = syntaxExtension('qvInlineHtmlWriter', {
  write: { handlers: { qvInlineHtml: Object.assign(writeInlineHtmlNode, { peek: () => '<' }) } },
});

function writeInlineHtmlNode(...[node, , state, info]: Parameters<Handle>): string {
  const format = SPECS.find(({ markName }) => markName === node.markName);
  if (!format) {
    console.warn(`No HTML tag is known for the format "${node.markName}".`);
    return state.containerPhrasing(node, info);
  }
  const tracker = state.createTracker(info);
  let text = tracker.move(typeof format.open === 'string' ? format.open : format.open(node.attrs ?? {}));
  text += tracker.move(state.containerPhrasing(node, { ...tracker.current(), before: '>', after: '<' }));
  return text + tracker.move(`</${format.tag}>`);
}

/** Tags without a partner stay in the text, but a person doesn't see those that show nothing. */
export const hideBareInlineTags: MilkdownPlugin = (ctx) => {
  ctx.set(htmlAttr.key, (node) =>
    isBareInlineTag(String(attributesOf(node, 'html').value)) ? { hidden: 'true' } : {},
  );
  return () => {};
};

/** Between blanks, and not at the start of a line, a star or an underscore means nothing: "5 * 3". */
const LONE_DELIMITER = /(?<=[^\s] )\\([*_])(?= )/g;
/** Within a word it is a letter, unless the word stands in underscores. */
const INNER_UNDERSCORE = /(?<=[\p{L}\p{N}])\\_(?=[\p{L}\p{N}])/gu;
/**
 * Escapes whatever would read as markup. The framework leaves a text that ends in a blank as it is, and a typed "<b> "
 * or "[a](b) " would come back as something else; only the blanks themselves need no escape.
 */
export const escapeTextWithAngle: MilkdownPlugin = (ctx) => {
  const text: Handle = (node: Text, parent, state, info) => {
    const opensLine = /[\r\n]$/.test(info.before) || (parent?.type === 'heading' && parent.children[0] === node);
    // One blank there is left over from Enter in the middle of a text; more are meant, and four would make code of it.
    const value = opensLine ? node.value.replace(/^ (?! )/, '') : node.value;
    const words = value.trimEnd();
    const isOneLine = state.stack.includes('headingAtx') || state.stack.includes('tableCell');
    const end = value.slice(words.length);
    const blanks = isOneLine ? end.replace(/[\r\n]+/g, ' ') : end;
    // An empty line would end the paragraph.
    if (value === '\n' && info.before === '\n' && !isOneLine && isBetweenWords(parent, state)) return '\\\n';
    const isIndent = opensLine && words === '' && !/^[\r\n]/.test(info.after);
    if (isIndent) return blanks.replace(/^ /, '&#x20;');
    const after = blanks || info.after;
    const safe = writeBracketsBare(state.safe(words, { ...info, after, encode: [] }), after);
    const isInUnderscores = info.before.endsWith('_') || info.after.startsWith('_');
    const sparse = withoutLoneSigns(safe, parent as SyntaxNode | undefined).replace(LONE_DELIMITER, '$1');
    return (isInUnderscores ? sparse : sparse.replace(INNER_UNDERSCORE, '_')) + blanks;
  };
  ctx.update(remarkStringifyOptionsCtx, (options) => ({ ...options, handlers: { ...options.handlers, text } }));
  return () => {};
};

/** Whether something stands on both sides of the node that is written now. Line breaks at the end don't count. */
function isBetweenWords(parent: Parents | undefined, { indexStack }: State): boolean {
  const index = indexStack.at(-1) ?? 0;
  const isWord = (node: Nodes) => node.type !== 'break' && !(node.type === 'text' && node.value.trim() === '');
  return index > 0 && parent !== undefined && parent.children.slice(index + 1).some(isWord);
}
