/**
 * The front matter of a note as text that is edited in place. The file is the person's own, and other programs read it, too:
 * a change touches the lines of one key, and one that would touch another is refused.
 */
import { splitFrontmatter } from '@host-shared/document-text';
import {
  Document,
  isCollection,
  isMap,
  isNode,
  isScalar,
  isSeq,
  type Node,
  parseDocument,
  Scalar,
  stringify,
  YAMLParseError,
  YAMLSeq,
} from 'yaml';

/** Nothing was changed: the front matter holds what a change here could damage. */
export class UnsafeFrontmatterMutationError extends Error {
  override readonly name = 'UnsafeFrontmatterMutationError';

  constructor(message = 'The YAML frontmatter cannot be edited safely') {
    super(message);
  }
}

export interface FrontmatterEditState {
  readonly split: ReturnType<typeof splitFrontmatter>;
  /** The note's own line break. */
  readonly eol: string;
  /** What stands between the fences. */
  readonly yaml: string;
  /** The whole note with another text between them. */
  readonly rebuild: (yaml: string) => string;
}

export function frontmatterEditState(text: string): FrontmatterEditState {
  const split = splitFrontmatter(text);
  const { bom, frontmatter, body } = split;
  const eol = /\r\n|\n|\r/.exec(text)?.[0] ?? '\n';
  if (split.state !== 'complete') {
    const rebuild = (yaml: string) => `${bom}---${eol}${yaml}${eol}---${eol}${body}`;
    return { split, eol, yaml: '', rebuild };
  }
  const [opening = ''] = /^---(?:\r\n|\n|\r)/.exec(frontmatter) ?? [];
  const rest = frontmatter.slice(opening.length);
  const closing = /(?:\r\n|\n|\r|^)---[ \t]*(?:\r\n|\n|\r)?$/.exec(rest)?.[0] ?? '';
  const isEmpty = closing.startsWith('-');
  return {
    split,
    eol,
    yaml: rest.slice(0, rest.length - closing.length),
    rebuild: (yaml) => bom + opening + yaml + (isEmpty && yaml !== '' ? eol : '') + closing + body,
  };
}

export function parseYaml(yaml: string): Document {
  if (isNestedTooDeep(yaml)) return unreadable('YAML frontmatter is nested too deep');
  // The parser takes a lone carriage return for a letter. With another sign in its place all positions stay.
  const lines = yaml.replace(/\r(?!\n)/g, '\n');
  // A text can have thousands of errors, and a place in words for each would take seconds.
  return parseDocument(lines, { uniqueKeys: false, keepSourceTokens: true, prettyErrors: false });
}

/** The parser calls itself for each level, and a browser that runs out of stack in there closes the page. */
const DEEPEST_YAML = 100;
/** Each level of a list in lines stands at least a column further right. */
const DEEP_LINE = new RegExp(`^(?:[ \\t]|[-?:](?=[ \\t])){${2 * DEEPEST_YAML}}`, 'm');

function isNestedTooDeep(yaml: string): boolean {
  let depth = 0;
  for (const [sign] of yaml.matchAll(/[[\]{}]/g)) {
    depth = Math.max(0, depth + (sign === '[' || sign === '{' ? 1 : -1));
    if (depth > DEEPEST_YAML) return true;
  }
  return DEEP_LINE.test(yaml);
}

function unreadable(reason: string): Document {
  const document = new Document();
  document.errors.push(new YAMLParseError([0, 0], 'IMPOSSIBLE', reason));
  return document;
}

// Pairs

/** A key of the front matter and its value, with their places in the text. */
export interface YamlPair {
  /** Its place among the keys. */
  readonly index: number;
  readonly name: string;
  /** A key may also be a number or a boolean. */
  readonly key: Scalar;
  readonly value: Node | null;
  readonly keyStart: number;
  readonly keyEnd: number;
  readonly valueStart: number;
  /** Without a comment behind it, and without the line break. */
  readonly valueEnd: number;
  /** Behind the line break. */
  readonly end: number;
}

/** The keys of a mapping; null where one of them is itself a list or a mapping. */
export function pairsOf(document: Document, yaml: string): YamlPair[] | null {
  if (!isMap(document.contents)) return [];
  const pairs = document.contents.items.map(({ key, value }, index): YamlPair | null => {
    const name = isScalar(key) && key.range ? keyName(key.value) : null;
    if (name === null || !isScalar(key) || !key.range) return null;
    const [keyStart, keyEnd] = key.range;
    const node = isNode(value) && value.range ? value : null;
    const [valueStart, rangeEnd] = node?.range ?? [keyEnd, keyEnd];
    // A list ends behind its last line break, where the next key begins.
    const valueEnd = isCollection(node) ? valueStart + yaml.slice(valueStart, rangeEnd).trimEnd().length : rangeEnd;
    return {
      index,
      name,
      key,
      value: node,
      keyStart,
      keyEnd,
      valueStart,
      valueEnd,
      end: endOfLine(yaml, valueEnd),
    };
  });
  return pairs.includes(null) ? null : (pairs as YamlPair[]);
}

function keyName(value: unknown): string | null {
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : null;
}

/** Comments in the lines below are no part of the value, whatever their indentation. */
function endOfLine(yaml: string, valueEnd: number): number {
  if (/[\r\n]/.test(yaml[valueEnd - 1] ?? '')) return valueEnd;
  const [rest = ''] = /^[^\r\n]*(?:\r\n|\n|\r)?/.exec(yaml.slice(valueEnd)) ?? [];
  return valueEnd + rest.length;
}

/** Whether something hangs on a value that a new one would lose: an anchor, a tag or a comment. */
export function hasProtectedSyntax(node: Node): boolean {
  if (isMarked(node) || node.comment || node.commentBefore) return true;
  return isSeq(node) && node.items.some((item) => !isScalar(item) || hasProtectedSyntax(item));
}

/** Whether a value is named or typed in YAML's own way, or written in lines of its own. Its comment can stay. */
export function isGuarded(scalar: Scalar): boolean {
  return isMarked(scalar) || scalar.type === Scalar.BLOCK_FOLDED || scalar.type === Scalar.BLOCK_LITERAL;
}

function isMarked(node: Node): boolean {
  return ('anchor' in node && Boolean(node.anchor)) || Boolean(node.tag);
}

// Writing

/** A part of the front matter that gets another text. */
export interface YamlChange {
  readonly from: number;
  readonly to: number;
  readonly text: string;
  /** The keys that the change is for. Every other one must read as before. */
  readonly names: readonly string[];
}

export function changeYaml({ yaml, rebuild }: FrontmatterEditState, { from, to, text, names }: YamlChange): string {
  const changed = yaml.slice(0, from) + text + yaml.slice(to);
  const others = otherValues(changed, names);
  if (others === null || others !== otherValues(yaml, names)) throw new UnsafeFrontmatterMutationError();
  return rebuild(changed);
}

/** The values of all other keys, to compare them; null when the text can't be read. */
function otherValues(yaml: string, names: readonly string[]): string | null {
  const document = parseYaml(yaml);
  const pairs = document.errors.length === 0 ? pairsOf(document, yaml) : null;
  if (!pairs || (document.contents && !isMap(document.contents))) return null;
  const others = pairs.filter(({ name }) => !names.includes(name));
  try {
    return JSON.stringify(others.map(({ name, value }) => [name, value?.toJS(document) ?? null]));
  } catch {
    // It names an anchor that is gone.
    return null;
  }
}

/** Adds a key behind all others. */
export function appendPair(state: FrontmatterEditState, name: string, value: unknown): string {
  const { yaml, eol } = state;
  const lineBreak = yaml === '' || /[\r\n]$/.test(yaml) ? '' : eol;
  return changeYaml(state, {
    from: yaml.length,
    to: yaml.length,
    text: lineBreak + pairText(name, value, eol),
    names: [name],
  });
}

export function removePair(state: FrontmatterEditState, { keyStart, end, name }: YamlPair): string {
  return changeYaml(state, { from: keyStart, to: end, text: '', names: [name] });
}

/** Writes a key and its value anew, under another name if there is one. */
export function replacePair(state: FrontmatterEditState, pair: YamlPair, value: unknown, name = pair.name): string {
  const { keyStart, end } = pair;
  const [lineBreak = ''] = /(?:\r\n|\n|\r)$/.exec(state.yaml.slice(keyStart, end)) ?? [];
  const text = pairText(name, value, state.eol) + lineBreak;
  return changeYaml(state, { from: keyStart, to: end, text, names: [pair.name, name] });
}

/** Gives a key another value, in the way in which the old one was written. */
export function replaceValue(state: FrontmatterEditState, pair: YamlPair, value: unknown): string {
  const { yaml, eol } = state;
  const { valueStart, valueEnd, name } = pair;
  const text = Array.isArray(value) ? listText(pair, value, yaml, eol) : scalarText(value, pair.value);
  const before = valueStart === valueEnd && yaml[valueStart - 1] === ':' ? ' ' : '';
  const after = valueStart === valueEnd && yaml[valueStart] === '#' ? ' ' : '';
  return changeYaml(state, { from: valueStart, to: valueEnd, text: before + text + after, names: [name] });
}

const ON_ONE_LINE = { lineWidth: 0, blockQuote: false } as const;

function pairText(name: string, value: unknown, eol: string): string {
  const written = stringify({ [name]: value }, ON_ONE_LINE);
  return written.trimEnd().replaceAll('\n', eol);
}

export function keyText(name: string): string {
  return stringify({ [name]: 0 }, ON_ONE_LINE).replace(/: 0\n$/, '');
}

function scalarText(value: unknown, old: Node | null): string {
  const scalar = new Scalar(value);
  const isQuoted = isScalar(old) && (old.type === Scalar.QUOTE_SINGLE || old.type === Scalar.QUOTE_DOUBLE);
  if (typeof value === 'string' && isQuoted) scalar.type = old.type;
  return stringify(scalar, ON_ONE_LINE).trimEnd();
}

function listText({ value: old, valueStart }: YamlPair, items: readonly unknown[], yaml: string, eol: string): string {
  if (!isSeq(old) || items.length === 0) return '[]';
  if (old.flow) {
    const list = new YAMLSeq();
    list.flow = true;
    list.items = [...items];
    return stringify(list, { ...ON_ONE_LINE, flowCollectionPadding: false }).trimEnd();
  }
  const indentation = /(?<![^\r\n])[^\r\n]*$/.exec(yaml.slice(0, valueStart))?.[0] ?? '';
  return items.map((item) => `- ${scalarText(item, null)}`).join(eol + indentation);
}
