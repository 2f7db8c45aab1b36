/**
 * Settings of the Markdown serializer that hold for one serialization: the note's own style, and fewer escapes. The
 * library escapes every "&" before a letter; a person who writes "R&D" wants to find "R&D".
 */
import type { Parents } from 'mdast';
import { type AttentionInfo, defaultHandlers, type Handle, type State, type Unsafe } from 'mdast-util-to-markdown';
import type {} from 'mdast-util-gfm-strikethrough';
import type { NoteMarkdownStyle } from './note-style';
import { type SyntaxNode, textOf } from './syntax/syntax-tree';

let activeStyle: NoteMarkdownStyle = {};

/** While `work` runs, what is serialized looks as the note does. */
export function withNoteStyle<T>(style: NoteMarkdownStyle, work: () => T): T {
  const outer = activeStyle;
  activeStyle = style;
  try {
    return work();
  } finally {
    activeStyle = outer;
  }
}

/** The same for the same style. */
export function noteStyleKey(): string {
  return JSON.stringify(activeStyle);
}

/** Whether this note's author writes `<https://example.org>`. */
export function keepsAddressBrackets(): boolean {
  return activeStyle.address === '<';
}

/** Whether this note's author writes the one format around the other. */
export function standsOutside(outer: string, inner: string): boolean {
  return activeStyle.nesting?.includes(`${outer} ${inner}`) ?? false;
}

/** Takes the escapes away from words in brackets where this note's author writes none. `after` is what follows the text. */
export function writeBracketsBare(escaped: string, after: string): string {
  if (activeStyle.brackets !== 'bare') return escaped;
  return escaped.replace(ESCAPED_BRACKETS, (written, words: string, at: number) => {
    const next = escaped.charAt(at + written.length) || after;
    const isTask = at === 0 && /^[ xX]$/.test(words);
    return isTask || /^[[(:\\]/.test(next) ? written : `[${words}]`;
  });
}

const ESCAPED_BRACKETS = /\\\[([\p{L}\p{N} .,:;+-]+)\\?\]/gu;

/** Called at the start of every serialization, by the handler of the tree's root. */
export function applyNoteSerializerOptions(state: State): void {
  state.unsafe = [
    ...state.unsafe.filter((rule) => !isBroadAmpersandRule(rule) && !isAddressRule(rule)),
    ...AMPERSAND_RULES,
    ...ADDRESS_RULES,
    // At a heading's end signs of the same kind are decoration, also before blanks.
    { character: '#', inConstruct: 'headingAtx', after: '[\\t ]+(?:[\\r\\n]|$)' },
  ];
  Object.assign(state.handlers, FORMATS, { break: writeLineBreak });
  const { bullet, bulletOrdered } = activeStyle;
  if (bullet) {
    state.options.bullet = bullet;
    if (state.options.bulletOther === bullet) delete state.options.bulletOther;
  }
  if (bulletOrdered) state.options.bulletOrdered = bulletOrdered;
}

/**
 * Blanks only mean a line break between two words; at the edge of a format, or on an empty line, they would be taken away.
 * Right behind an address they are always written, because a backslash there would belong to it. A table cell has one line.
 */
const writeLineBreak: Handle = (node, parent: Parents | undefined, state, info) => {
  if (state.stack.includes('tableCell')) return '<br>';
  const written = defaultHandlers.break(node, parent, state, info);
  const index = state.indexStack.at(-1) ?? 0;
  const [before, after] = [parent?.children[index - 1], parent?.children[index + 1]];
  if (!before || !after || info.before === '\n' || written !== '\\\n') return written;
  return activeStyle.lineBreak === '  ' || endsInBareAddress(before as SyntaxNode) ? '  \n' : written;
};

function endsInBareAddress(node: SyntaxNode): boolean {
  if (node.type === 'link') return false;
  const last = node.children?.at(-1);
  if (last) return endsInBareAddress(last);
  const isBare = node.type === 'text' || node.type === 'qvEscapedMarkdownConvention';
  return isBare && /https?:\/\/|www\./i.test(textOf(node).split(/\s/).at(-1) ?? '');
}

const AMPERSAND_RULES: Unsafe[] = [
  {
    character: '&',
    after: '(?:#\\d{1,7}|#[Xx][\\dA-Fa-f]{1,6}|[A-Za-z][\\dA-Za-z]{0,31});',
    inConstruct: [
      'phrasing',
      'titleApostrophe',
      'titleQuote',
      'codeFencedLangGraveAccent',
      'codeFencedLangTilde',
      'codeFencedMetaGraveAccent',
      'codeFencedMetaTilde',
      'destinationLiteral',
      'destinationRaw',
    ],
  },
];

function isBroadAmpersandRule(rule: Unsafe): boolean {
  return rule.character === '&' && rule.after === '[#A-Za-z]';
}

/**
 * Beside punctuation, stars and tildes may mean nothing. The library then takes others or encodes a letter, but only for
 * formats that are announced to it as such; the framework's own writers aren't.
 */
const FORMATS = {
  strong: formatWriter('strong', (node) => ({ markers: markersOf(node), sizes: [2] })),
  emphasis: formatWriter('emphasis', (node) => ({ markers: markersOf(node), sizes: [1] })),
  delete: formatWriter('strikethrough', () => ({
    markers: ['~'],
    sizes: activeStyle.strike === '~' ? [1, 2] : [2, 1],
  })),
};

function formatWriter(
  construct: 'strong' | 'emphasis' | 'strikethrough',
  delimiters: (node: Format) => Pick<AttentionInfo, 'markers' | 'sizes'>,
): Handle {
  const write: Handle = (node, _parent, state, info) =>
    state.containerPhrasing({ type: 'paragraph', children: [node] }, info);
  return Object.assign(write, {
    attention: (node: Format) => ({ construct, ...delimiters(node) }),
  });
}

interface Format {
  readonly marker?: string;
  readonly keepsMarker?: boolean;
}

/** The preferred one first. */
function markersOf({ marker, keepsMarker }: Format): string[] {
  const markers = marker === '_' ? ['_', '*'] : ['*', '_'];
  return keepsMarker ? markers.slice(0, 1) : markers;
}

/**
 * From a bare address the backslashes before a sign are taken out when it is read, as other programs write them there. Where
 * a person typed them, the address is escaped itself: then it is unescaped with the text around it, and no more.
 */
const ADDRESS_RULES: Unsafe[] = [
  [':', '[PSps]', '//'],
  ['.', '[Ww]{3}', ''],
].map(([character = '', before = '', slashes = '']) => ({
  character,
  before,
  // As far as an address may reach: without a limit, a text of nothing but openings would be read again from each of them.
  after: `${slashes}\\S{0,2000}\\\\[!-/:-@[-\`{-~]`,
  inConstruct: 'phrasing',
  notInConstruct: 'link',
}));

/** Whether a rule escapes bare addresses. They are links with or without it, so it would only spoil what was typed. */
function isAddressRule({ character, before, after }: Unsafe): boolean {
  return (
    (character === ':' && after === '\\/') ||
    (character === '.' && before === '[Ww]{3}') ||
    (character === '@' && before === '[+\\-.\\w]')
  );
}
