/**
 * Finds the inline syntaxes of other Markdown tools in a text: math, wiki links, callout markers, inline fields,
 * highlights, tags and checkboxes glued to a word. Each reader says where the convention that opens at a place ends.
 * Readers may only search onwards through `Lookahead`: an opening without an end would otherwise read the rest of the
 * text again and again.
 */
import { parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import { CANONICAL_LINK_START, findWikiLinks } from '@/text/note-text/wiki-links';

export interface ConventionMatch {
  readonly index: number;
  readonly text: string;
}

/** The conventions of a text, in order. They never overlap. */
export function findConventionMatches(text: string): ConventionMatch[] {
  const matches: ConventionMatch[] = [];
  const ahead = lookaheadOf(text);
  let at = ahead.opening(0);
  while (at < text.length) {
    const end = conventionEnd(text, at, ahead);
    if (end !== null) matches.push({ index: at, text: text.slice(at, end) });
    at = ahead.opening(end ?? at + 1);
  }
  return text.includes(CANONICAL_LINK_START) ? withCanonicalLinks(text, matches) : matches;
}

/** A canonical link's label may hold brackets and whatever looks like a convention: the link wins over all of it. */
function withCanonicalLinks(text: string, matches: readonly ConventionMatch[]): ConventionMatch[] {
  const links = findWikiLinks(text).filter(
    ({ from, target }) => text[from - 1] !== '!' && parseEntityWikiTarget(target) !== null,
  );
  let next = 0;
  const free = matches.filter((match) => {
    while ((links[next]?.to ?? Infinity) <= match.index) next += 1;
    return (links[next]?.from ?? Infinity) >= match.index + match.text.length;
  });
  const found = links.map(({ from, to }) => ({ index: from, text: text.slice(from, to) }));
  return [...free, ...found].sort((a, b) => a.index - b.index);
}

interface Lookahead {
  /** The next letter with which a convention can begin. Most texts have none, and each key reads its text again. */
  readonly opening: (from: number) => number;
  /** The next `]` or line break. */
  readonly bracketEnd: (from: number) => number;
  readonly colons: (from: number) => number;
  /** The next `==` that can close a highlight, or the line break before it. */
  readonly highlightEnd: (from: number) => number;
}

function lookaheadOf(text: string): Lookahead {
  return {
    opening: nextPlace(text, /[$![=#]/g),
    bracketEnd: nextPlace(text, /[\]\r\n]/g),
    colons: nextPlace(text, /::/g),
    highlightEnd: nextPlace(text, /(?<=[^\s=])==|[\r\n]/g),
  };
}

/** Says where a pattern occurs next. Asked from growing places only, it reads the text once. */
function nextPlace(text: string, pattern: RegExp): (from: number) => number {
  let place = -1;
  return (from) => {
    if (place < from) {
      pattern.lastIndex = from;
      place = pattern.exec(text)?.index ?? text.length;
    }
    return place;
  };
}

function conventionEnd(text: string, at: number, ahead: Lookahead): number | null {
  switch (text[at]) {
    case '$':
      return formulaEnd(text, at);
    case '!':
      return text.startsWith('[[', at + 1) ? wikiLinkEnd(text, at + 1, ahead) : null;
    case '[':
      return (
        (text[at + 1] === '[' ? wikiLinkEnd(text, at, ahead) : null) ??
        calloutMarkerEnd(text, at, ahead) ??
        inlineFieldEnd(text, at, ahead) ??
        gluedCheckboxEnd(text, at)
      );
    case '=':
      return highlightEnd(text, at, ahead);
    case '#':
      return endOf(TAG, text, at);
    default:
      return null;
  }
}

/** The number of `&#65;` is no tag. Cut in two, nobody would see that it needs an escape. */
const TAG = /(?<![\p{L}\p{N}_]|&(?=#(?:\d{1,7}|[xX][\dA-Fa-f]{1,6});))#[\p{L}\p{N}][\p{L}\p{N}_/-]*/uy;
const CALLOUT_NAME = /\[![\p{L}\p{N}_-]+/uy;
const GLUED_CHECKBOX = /\[[ xX]\](?=[^\s[(:])/y;

function endOf(pattern: RegExp, text: string, at: number): number | null {
  pattern.lastIndex = at;
  return pattern.test(text) ? pattern.lastIndex : null;
}

/** Must agree with the parser's construct for math: a formula that only one of them knows would gain or lose escapes. */
export function formulaEnd(text: string, at: number): number | null {
  if (text[at] !== '$' || text[at - 1] === '$' || text[at - 1] === '\\') return null;
  return text[at + 1] === '$' ? displayMathEnd(text, at + 2) : inlineMathEnd(text, at + 1);
}

function displayMathEnd(text: string, start: number): number | null {
  let end = nextDollar(text, start);
  while (end < text.length && text[end + 1] !== '$') end = nextDollar(text, end + 1);
  return end < text.length && /\S/.test(text.slice(start, end)) ? end + 2 : null;
}

function inlineMathEnd(text: string, start: number): number | null {
  const end = nextDollar(text, start, /[\r\n]/);
  const isClosed = end > start && text[end] === '$' && !/\d/.test(text.charAt(end + 1));
  return isClosed && !/\s/.test(text.charAt(start)) && !/\s/.test(text.charAt(end - 1)) ? end + 1 : null;
}

/** The next `$` without a backslash, or the first character that may not stand before it. */
function nextDollar(text: string, from: number, barrier?: RegExp): number {
  let at = from;
  while (at < text.length && text[at] !== '$' && !barrier?.test(text.charAt(at))) {
    at += text[at] === '\\' && !barrier?.test(text.charAt(at + 1)) ? 2 : 1;
  }
  return at;
}

function wikiLinkEnd(text: string, at: number, ahead: Lookahead): number | null {
  const end = ahead.bracketEnd(at);
  return end > at + 2 && text.startsWith(']]', end) ? end + 2 : null;
}

function calloutMarkerEnd(text: string, at: number, ahead: Lookahead): number | null {
  const nameEnd = endOf(CALLOUT_NAME, text, at);
  if (nameEnd === null) return null;
  const end = ahead.bracketEnd(at);
  const closes = text[end] === ']' && (end === nameEnd || (text[nameEnd] === '|' && end > nameEnd + 1));
  if (!closes) return null;
  return text[end + 1] === '+' || text[end + 1] === '-' ? end + 2 : end + 1;
}

function inlineFieldEnd(text: string, at: number, ahead: Lookahead): number | null {
  const end = ahead.bracketEnd(at);
  const hasValue = ahead.colons(at + 2) + 2 < end;
  return hasValue && text[end] === ']' ? end + 1 : null;
}

function gluedCheckboxEnd(text: string, at: number): number | null {
  return endOf(GLUED_CHECKBOX, text, at);
}

function highlightEnd(text: string, at: number, ahead: Lookahead): number | null {
  if (text[at + 1] !== '=' || !/[^\s=]/.test(text[at + 2] ?? '')) return null;
  const end = ahead.highlightEnd(at + 3);
  return text[end] === '=' ? end + 2 : null;
}
