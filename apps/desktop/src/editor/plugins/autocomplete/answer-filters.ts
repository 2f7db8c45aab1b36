/**
 * Keeps of an answer what may stand in a note. A language model asked for a few words adds quotes, preambles, thoughts of its own and,
 * worst, facts that nobody wrote. Each filter gives the answer, or nothing.
 */
import type { CursorBlock } from './cursor-block';

const MAX_ANSWER_CHARS = 280;

/** The first line, without the mark that the editor draws by itself. */
export function stripBlockMarkers(text: string, { kind }: Pick<CursorBlock, 'kind'>): string {
  if (kind === 'paragraph') return text;
  const line = text.split(/\r?\n/).find((each) => each.trim() !== '') ?? '';
  if (kind === 'heading') return line.replace(/^(\s*)#{1,6}\s+/, '$1');
  if (kind === 'table') return line.replace(/^(\s*)\|\s*/, '$1').replace(/\s*\|\s*$/, '');
  return line.replace(/^(\s*)(?:(?:[-*+•]|\d{1,3}[.)])\s+)?(?:\[[ xX]\]\s+)?/, '$1');
}

export function cleanCompletionText(text: string): string {
  const shown = text.replace(/```[\s\S]*?```/g, '').replace(/[\u200b-\u200d\u2060\ufeff]/g, '');
  const words = shown
    .trim()
    .replace(/^["“”'`]+|["“”'`]+$/g, '')
    .replace(/\s*[\r\n]+\s*/g, ' ')
    .trim();
  if (!/[\p{L}\p{N}]/u.test(words)) return '';
  const short = words.length > MAX_ANSWER_CHARS ? `${words.slice(0, MAX_ANSWER_CHARS - 1).trimEnd()}…` : words;
  return /^[ \t]/.test(shown) ? ` ${short}` : short;
}

// Facts

const MONEY = /\$\s*(\d+)(?:[.,]\d+)?/g;
const CENTS = /(?<!\d)00\s*\/\s*100(?!\d)/g;
/** Between thousands: a comma or a point, by country. */
const GROUPING = /(?<=\d)[.,](?=\d{3}(?!\d))/g;

/** Amounts of money, and every other number of two digits or more. */
export function factNumbers(text: string): ReadonlySet<string> {
  const numbers = new Set<string>();
  const blank = (match: string) => ' '.repeat(match.length);
  const whole = text.replace(CENTS, blank).replace(GROUPING, '');
  const rest = whole.replace(MONEY, (match, amount: string) => {
    const digits = amount.replace(/^0+/, '');
    if (digits) numbers.add(digits);
    return blank(match);
  });
  for (const [digits] of rest.matchAll(/\d{2,}/g)) numbers.add(digits.replace(/^0+(?=\d)/, ''));
  return numbers;
}

const VENDORS = /\b(?:groq|openai|chatgpt|deepseek|anthropic)\b/gi;
/** Words, too, unless they are written as names. */
const VENDOR_NAMES = 'Claude|Suno|Zuno|Hover|Cursor';

function vendorsIn(text: string, flags: 'g' | 'gi'): readonly string[] {
  const names = [...text.matchAll(VENDORS), ...text.matchAll(new RegExp(`\\b(?:${VENDOR_NAMES})\\b`, flags))];
  return names.map(([name]) => name.toLowerCase());
}

export function keepOnlyKnownFacts(context: string, answer: string): string {
  const known = factNumbers(context);
  const knownVendors = vendorsIn(context, 'gi');
  const isKnown =
    [...factNumbers(answer)].every((number) => known.has(number)) &&
    vendorsIn(answer, 'g').every((name) => knownVendors.includes(name));
  return isKnown ? answer : '';
}

// The assistant talking about its task

const META_OPENINGS: readonly RegExp[] = [
  /\b(?:TEXT_BEFORE|TEXT_AFTER|NO_DUPLICATE_RULE|CURSOR_ANCHOR|CURSOR_BLOCK)\b/i,
  /^\s*(?:note|notice|here is|here's)\b[^.]*\b(?:newline|cursor|insertion)\b/i,
  /^\s*(?:nota|aqu[ií] est[aá])(?![\p{L}])[^.]*(?:salto de l[ií]nea|cursor|inserci[oó]n)/iu,
  /^\s*(?:here's|here is|here are|aqu[ií] tienes|aqu[ií] est[aá]|aqu[ií] va)(?![\p{L}])[^.\n]{0,40}?(?:continuation|completion|suggestion|continuaci[oó]n|sugerencia|completado)/iu,
  /^\s*(?:continuing|continuando)(?:\s+(?:with|con))?\s+(?:the text|el texto)\b/i,
  /^\s*(?:continuation|continuaci[oó]n|suggestion|sugerencia|completion)\s*:/i,
  /^\s*(?:wait|hm+m|espera)\s*[,!.:?]/i,
  /^\s*(?:let me|d[eé]jame)\s+(?:check|think|see|look|ver|pensar|revisar)\b/i,
];
const PROMPT_TOKEN =
  /\b(?:(?:TEXT|CURSOR)_[A-Z_]+|(?:TEXT|CURSOR) (?:BEFORE|AFTER|ANCHOR|BLOCK)|[A-Z]+(?:_[A-Z]+)*_RULE)\b/;
const NARRATION =
  /^\s*(?:the|this|el|la|este|esta) (text|note|sentence|paragraph|user|texto|nota|frase|p[aá]rrafo|usuario)\s+(?:says|seems|appears|ends|mentions|talks|continues|describes|wants|asks|dice|habla|termina|parece|menciona|describe|contin[uú]a|quiere|pide)(?![\p{L}])/iu;

export function dropMetaReply(answer: string, context: string): string {
  const [token] = PROMPT_TOKEN.exec(answer) ?? [];
  const [, subject] = NARRATION.exec(answer) ?? [];
  const isMeta =
    META_OPENINGS.some((opening) => opening.test(answer)) ||
    (token !== undefined && !context.includes(token)) ||
    // Unless the note itself speaks of texts or users.
    (subject !== undefined && !context.toLowerCase().includes(subject.toLowerCase()));
  return isMeta ? '' : answer;
}

// Lines that stand in the note already

const LINES_ABOVE = 8;
const NEAR_COPY = 0.8;

export function dropRepeatedLine(before: string, answer: string, after: string): string {
  const lines = before.split('\n');
  const [rest = ''] = after.split('\n', 1);
  const current = foldListLine((lines.pop() ?? '') + answer + rest);
  const above = lines.slice(-LINES_ABOVE).map(foldListLine).filter(Boolean);
  const repeats = (line: string) => line === current || isNearCopy(line, current) || isNearCopy(current, line);
  return current !== '' && above.some(repeats) ? '' : answer;
}

export function foldListLine(line: string): string {
  return line
    .toLowerCase()
    .replace(/^\s*(?:[-*+•]|\d+[.)]|\[[ x]\])\s+/, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}

function isNearCopy(line: string, other: string): boolean {
  return line.startsWith(`${other} `) && other.length >= NEAR_COPY * line.length;
}
