/**
 * How conventions are written, and which of them a note's author escaped. Most of them hold ordinary Markdown text, so
 * what a person typed inside one may need escapes of its own: `==2 <b> 3==` would lose its `<b>`.
 */
import type { Literal, Nodes, Parents } from 'mdast';
import type { Handle, Info, State } from 'mdast-util-to-markdown';
import { decodeString } from 'micromark-util-decode-string';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { isEscapedAt } from '@/text/note-text/wiki-links';
import { findConventionMatches, formulaEnd } from './convention-scan';
import { TEXT_BLOCKS } from './syntax-tree';
import { wholeSyntax } from '@/text/note-syntax/whole-syntax';

/** A convention as it is written. The parser would read a formula from one of its dollars to another behind it. */
export interface WrittenConvention extends Literal {
  readonly opensFormula?: boolean;
}

export interface EscapedConvention {
  /** How the source writes it. */
  readonly raw: string;
  /** What it reads as. */
  readonly visible: string;
  /** True when the escapes take the convention's meaning away, false when they only stand inside it. */
  readonly literal: boolean;
}

/** `visible` is what the parser made of `raw`; `at` is the convention's place in it. */
export function findEscapedConventions(
  raw: string,
  visible: string,
  inTableCell: boolean,
): (EscapedConvention & { readonly at: number })[] {
  const written = unescapeMarkdownText(raw);
  const places = placesInSource(visible, written.value);
  const isEscaped = (at: number): boolean =>
    written.escaped[places[at] ?? -1] === true && !(inTableCell && visible[at] === '|');

  return findConventionMatches(visible).flatMap(({ index, text }) => {
    const source = places.slice(index, index + text.length);
    if (!source.some((_, offset) => isEscaped(index + offset))) return [];
    const literal = conventionSyntaxPositions(text).some((offset) => isEscaped(index + offset));
    const characters = source.map((place) => raw.slice(written.rawStart[place], written.rawEnd[place]));
    return [{ raw: characters.join(''), visible: text, at: index, literal }];
  });
}

/** Where in its source each character of a text begins, and where the last one ends. */
export function sourcePlaces(raw: string, visible: string): number[] {
  const { value, rawStart } = unescapeMarkdownText(raw);
  return [...placesInSource(visible, value).map((place) => rawStart[place] ?? raw.length), raw.length];
}

interface UnescapedText {
  readonly value: string;
  /** For each character of `value`, where its source begins and ends in the raw text. */
  readonly rawStart: readonly number[];
  readonly rawEnd: readonly number[];
  readonly escaped: readonly boolean[];
}

/** Takes backslashes and character references away, and remembers where they stood. */
function unescapeMarkdownText(raw: string): UnescapedText {
  let value = '';
  const rawStart: number[] = [];
  const rawEnd: number[] = [];
  const escaped: boolean[] = [];
  const add = (text: string, start: number, length: number, isEscape: boolean): void => {
    value += text;
    for (let at = 0; at < text.length; at += 1) {
      // The second half of an escaped character has no source of its own.
      const from = isEscape && at > 0 ? start + length : start + at;
      rawStart.push(from);
      rawEnd.push(isEscape ? start + length : from + 1);
      escaped.push(isEscape);
    }
  };

  let end = 0;
  for (const { index, 0: escape } of raw.matchAll(ESCAPE)) {
    const meaning = decodeString(escape);
    if (meaning === escape) continue;
    add(raw.slice(end, index), end, index - end, false);
    add(meaning, index, escape.length, true);
    end = index + escape.length;
  }
  add(raw.slice(end), end, raw.length - end, false);
  return { value, rawStart, rawEnd, escaped };
}

const ESCAPE = /\\[!-/:-@[-`{-~]|&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][\da-z]{0,30});/gi;

/** The source also holds the marks of quotes, and blanks, around the lines of a text: they are stepped over. */
function placesInSource(visible: string, written: string): number[] {
  const places: number[] = [];
  let next = 0;
  for (let at = 0; at < visible.length; at += 1) {
    while (written[next] !== visible[at] && /[ \t>]/.test(written.charAt(next))) next += 1;
    places.push(next);
    next += 1;
  }
  return places;
}

/** Where in a convention the characters stand that make it one. */
function conventionSyntaxPositions(text: string): number[] {
  const last = text.length - 1;
  if (text.startsWith('![[')) return [1, 2, last - 1, last];
  if (text.startsWith('[!')) return [0, 1, text.lastIndexOf(']')];
  if (/^(?:\[\[|==|\$\$)/.test(text)) return [0, 1, last - 1, last];
  if (text.startsWith('$')) return [0, last];
  if (text.startsWith('#') || CHECKBOX.test(text)) return [0];
  const colons = text.indexOf('::');
  return text.startsWith('[') && colons > 0 ? [0, colons, colons + 1, last] : [];
}

const CHECKBOX = /^\[[ xX]\]$/;

function escapeConventionText(text: string): string {
  if (text.startsWith('![[')) return `!\\[\\[${text.slice(3)}`;
  if (text.startsWith('[[')) return `\\[\\[${text.slice(2)}`;
  const opens = /^(?:\[!|==|[$#])/.test(text) || (text.startsWith('[') && text.includes('::')) || CHECKBOX.test(text);
  return opens ? `\\${text}` : text;
}

export const serializeConventionText: Handle = Object.assign(
  (node: WrittenConvention, parent: Parents | undefined, state: State, info: Info) =>
    forTable(writeConventions(node, parent, state, info), state),
  { peek: (node: Literal) => node.value.charAt(0) },
);

export const serializeEscapedConvention: Handle = (
  node: WrittenConvention & EscapedConvention,
  parent,
  state,
  info,
) => {
  const { value, raw, visible, literal, opensFormula } = node;
  const write = (): string => {
    if (raw && !opensFormula && value === (visible || unescapeMarkdownText(raw).value)) return raw;
    if (literal || !conventionsOf(value))
      return escapeConventionText(state.safe(value, info).replace(/(?!^)\$/g, '\\$'));
    if (!raw.startsWith('\\!') || !value.startsWith('![[')) return writeConventions(node, parent, state, info);
    return `\\!${writeConventions({ ...node, value: value.slice(1) }, parent, state, info)}`;
  };
  return forTable(write(), state);
};

/** Writes conventions as they stand, unless they would be read as something else. */
function writeConventions(node: WrittenConvention, parent: Parents | undefined, state: State, info: Info): string {
  const { value, opensFormula = false } = node;
  const opensDefinition = /^\[(?!\[)/.test(value) && info.after.startsWith(':') && /(?:^|\n)$/.test(info.before);
  const start = opensDefinition ? '\\' : '';
  if (!opensFormula && !/[\\`*_~<&]|\]\(/.test(value)) return start + value;

  const isLone = !parent || standsAlone(node, parent);
  const write = (text: string) =>
    !opensFormula && readsAsWritten(text, isLone) ? text : escapeInside(text, state, info);
  return start + (conventionsOf(value)?.map(write).join('') ?? value);
}

/** The conventions that a marked text is made of, or null for one line of a longer formula. */
function conventionsOf(text: string): string[] | null {
  // With a character behind it a checkbox at the end counts too.
  const found = findConventionMatches(`${text}*`).map((match) => match.text);
  return found.join('') === text ? found : null;
}

/** Formulas inside a highlight keep every character; the rest gets what escapes it needs, lone dollars too. */
function escapeInside(text: string, state: State, info: Info): string {
  const escape = (words: string, after: string): string =>
    state
      .safe(words, { ...info, after })
      .replace(/\\([^])/g, (pair, character) => ('[]!=#'.includes(character) ? character : pair))
      .replaceAll('$', '\\$');

  let written = '';
  let done = 0;
  for (let at = text.indexOf('$'); at >= 0; at = text.indexOf('$', Math.max(at + 1, done))) {
    const end = formulaEnd(text, at);
    if (end === null) continue;
    written += escape(text.slice(done, at), '$') + text.slice(at, end);
    done = end;
  }
  return written + escape(text.slice(done), info.after);
}

const reader = unified()
  .use(remarkParse)
  .use(remarkGfm)
  .data({ micromarkExtensions: [wholeSyntax.read], fromMarkdownExtensions: [wholeSyntax.build] });

/** `isLone` says that no delimiter around the text could pair with one in it. */
function readsAsWritten(text: string, isLone: boolean): boolean {
  const [block] = reader.parse(text).children;
  const inlines: readonly Nodes[] = block?.type === 'paragraph' ? block.children : [];
  const values = inlines.map((node) => {
    if (node.type === 'text') return mayStand(node.value, isLone) ? node.value : null;
    return node.type === 'qvMarkdownConvention' || node.type === 'qvWikiLink' ? node.value : null;
  });
  return !values.includes(null) && values.join('') === text;
}

/** Whether the text may stay unescaped: the start of a link or tag could find its end behind the convention. */
function mayStand(text: string, isLone: boolean): boolean {
  return !/\]\(|<[a-z/!?]/i.test(text) && (isLone || !DELIMITER.test(text));
}

/** Whether the star of `[[A* search]]` is the paragraph's only delimiter. */
function standsAlone(node: Literal, parent: Parents): boolean {
  // An escape takes the meaning from every delimiter but the backtick that ends a piece of code.
  const isPlain = (sibling: Nodes): boolean =>
    (sibling.type === 'text' && !sibling.value.includes('`')) ||
    sibling === node ||
    ('value' in sibling && !DELIMITER.test(sibling.value));
  return TEXT_BLOCKS.has(parent.type) && parent.children.every(isPlain);
}

const DELIMITER = /[`*~]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/u;

/** A bare pipe would end the cell. */
function forTable(text: string, state: State): string {
  if (!state.stack.includes('tableCell')) return text;
  return text.replace(/\|/g, (pipe, at: number) => (isEscapedAt(text, at) ? pipe : '\\|'));
}
