/**
 * Tells where in a paragraph nothing goes on that began before: no format, link, code or tag. There it can be cut, and each
 * part reads as it does in the whole. In doubt something goes on.
 */
import { mergeRanges, type TextRange } from '@/domain/text-ranges';

/** A sign that may still find its partner. */
interface OpenSign {
  readonly kind: string;
  readonly at: number;
  readonly length: number;
  /** False for one that may belong to an address or a formula. */
  isSure: boolean;
}

const SIGNS = /\\[^]|`+|\$+|==+|\*+|_+|~+|\[|\]|<\/?[a-z][a-z\d-]*(?=[\s/>])|<[!?]?/gi;

/** Signs that nobody closes are letters, but each of them would have to be looked through. */
const MOST_OPEN = 200;
/** For each kind of end the text is read once: there is one for each name of a tag. */
const MOST_PATTERNS = 50;
const LONGEST_SIGN = 40;

/** Stretches inside of which something is open, in their order. */
export function openStretches(text: string): TextRange[] {
  const everything = [{ from: 0, to: text.length }];
  if (text.includes('\\`') || /<(?:\?|!(?!--))/.test(text)) return everything;
  const stretches: TextRange[] = [];
  const open: OpenSign[] = [];
  const patterns: Patterns = new Map();
  const nextPlace = placeFinder(text, patterns);
  let unsureUntil = 0;

  const openSign = (kind: string, at: number, length: number, isSure: boolean) => {
    open.push({ kind, at, length, isSure: isSure && at >= unsureUntil });
  };
  /** The closest sign is surely the partner if nothing else is open behind it; else it may be any. */
  const closeSign = (kind: string, at: number, length: number, to: number, isSure: boolean) => {
    const [first, last] = [open.find((sign) => sign.kind === kind), open.at(-1)];
    if (!first || !last) return;
    const isPair = last.kind === kind && last.length === length && last.isSure && isSure && at >= unsureUntil;
    stretches.push({ from: (isPair ? last : first).at, to });
    if (isPair) open.pop();
  };

  SIGNS.lastIndex = 0;
  for (let match = SIGNS.exec(text); match; match = SIGNS.exec(text)) {
    const [sign] = match;
    if (sign.length > LONGEST_SIGN || open.length > MOST_OPEN || patterns.size > MOST_PATTERNS) return everything;
    const [at, behind] = [match.index, match.index + sign.length];
    const kind = sign.charAt(0);
    if (kind === '`' || kind === '$' || kind === '=') {
      const isCode = kind === '`';
      const end = nextPlace(
        isCode ? `(?<!\`)${sign}(?!\`)` : sign === '$' || kind === '=' ? `[${kind}\\n]` : '\\$\\$',
        behind,
      );
      if (end < 0 || text[end] === '\n') continue;
      stretches.push({ from: at, to: end + sign.length });
      if (isCode && at >= unsureUntil) SIGNS.lastIndex = end + sign.length;
      else unsureUntil = Math.max(unsureUntil, end + sign.length);
    } else if (kind === '<') {
      const end = nextPlace(sign === '<!' ? '-->' : '>', behind);
      if (end < 0) continue;
      stretches.push({ from: at, to: end + 3 });
      unsureUntil = Math.max(unsureUntil, end);
      const name = sign.replace(/^<\/?/, '').toLowerCase();
      if (sign.startsWith('</')) closeSign(name, at, 1, end + 1, true);
      else if (name && nextPlace(`</${name}`, end) > 0) openSign(name, at, 1, true);
    } else if (kind === '[') {
      openSign(kind, at, 1, true);
    } else if (kind === ']') {
      const opening = open.findLastIndex((other) => other.kind === '[');
      if (opening < 0) continue;
      // A link takes the signs in it out of the game, and plain brackets don't.
      for (const other of open.slice(opening + 1)) other.isSure = false;
      const [partner] = open.splice(opening, 1);
      const to = text[behind] === '(' ? addressEnd(text, behind) : behind;
      const first = partner?.isSure ? partner : open.find((other) => other.kind === '[');
      stretches.push({ from: Math.min(at, first?.at ?? at, partner?.at ?? at), to });
      if (to > behind) unsureUntil = Math.max(unsureUntil, to);
    } else if (kind !== '\\') {
      const [canOpen, canClose] = roles(kind, text.charAt(at - 1), text.charAt(behind));
      if (canClose) closeSign(kind, at, sign.length, behind, !canOpen);
      if (canOpen) openSign(kind, at, sign.length, !canClose);
    }
  }
  // Behind a bracket that nobody closes the parser finds addresses in another way.
  const bracket = open.find((sign) => sign.kind === '[');
  if (bracket && /:\/\/|www\.|@/i.test(text.slice(bracket.at))) stretches.push({ from: bracket.at, to: text.length });
  return mergeRanges(stretches);
}

/** The end of a link's address in parentheses; an unusual one takes the rest of its line, too. */
function addressEnd(text: string, start: number): number {
  PLAIN_ADDRESS.lastIndex = start;
  if (PLAIN_ADDRESS.test(text)) return PLAIN_ADDRESS.lastIndex;
  const end = text.indexOf(')', start);
  if (end < 0) return start;
  const lineEnd = text.indexOf('\n', end);
  return lineEnd < 0 ? text.length : lineEnd;
}

const PLAIN_ADDRESS = /\([^\s()<>\\]*\)/y;

/** Whether a sign may begin a format, and whether it may end one, by the letters around it. */
function roles(sign: string, before: string, after: string): readonly [canOpen: boolean, canClose: boolean] {
  const [left, right] = [groupOf(before), groupOf(after)];
  const canOpen = right === 'letter' || (right === 'punctuation' && left !== 'letter') || FORMAT_SIGN.test(after);
  const canClose = left === 'letter' || (left === 'punctuation' && right !== 'letter') || FORMAT_SIGN.test(before);
  if (sign !== '_') return [canOpen, canClose];
  return [canOpen && (left !== 'letter' || !canClose), canClose && (right !== 'letter' || !canOpen)];
}

const FORMAT_SIGN = /[*_~]/;

function groupOf(letter: string): 'blank' | 'punctuation' | 'letter' {
  if (/^\s?$/.test(letter)) return 'blank';
  return /[\p{P}\p{S}]/u.test(letter) ? 'punctuation' : 'letter';
}

type Patterns = Map<string, { readonly pattern: RegExp; place: number }>;

/** Says where a pattern occurs next, or -1. Asked from growing places only, it reads the text once for each pattern. */
function placeFinder(text: string, known: Patterns): (pattern: string, from: number) => number {
  return (source, from) => {
    const search = known.get(source) ?? { pattern: new RegExp(source, 'gi'), place: -1 };
    known.set(source, search);
    if (search.place < from) {
      search.pattern.lastIndex = from;
      search.place = search.pattern.exec(text)?.index ?? Infinity;
    }
    return search.place === Infinity ? -1 : search.place;
  };
}
