/**
 * Reads the arguments of a call as models write them: in a code fence, encoded twice, as tags, or the same object once more behind
 * itself. Whatever could be meant otherwise is not read.
 */
import { isRecord, type UnknownRecord } from '@/domain/unknown-value';

/** Deeper nesting means nothing, and would end other code that goes through it. */
const DEEPEST = 100;

export function parseLooseToolJson(text: string): UnknownRecord | undefined {
  const written = withoutFence(text.trim());
  if (written === '' || written === 'null') return {};
  const value = parseJson(written);
  if (typeof value === 'string') return parseLooseToolJson(value);
  if (value !== undefined) return isRecord(value) ? value : undefined;
  // Tags further inside stand in somebody's text.
  return written.startsWith('<') ? readXmlToolParameters(written) : findLoneJsonObject(written);
}

function withoutFence(text: string): string {
  return /^```(?:json\b)?([^]*)```$/i.exec(text)?.[1]?.trim() ?? text;
}

/** Undefined for what is no JSON. */
export function parseJson(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    return isDeeperThan(DEEPEST, value) ? undefined : value;
  } catch {
    return undefined;
  }
}

function isDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((item) => isDeeperThan(levels - 1, item));
}

// Tags

const PARAMETER = /<parameter(?:=|\s+name=)["']?([\w.-]+)["']?>/g;
const ARGUMENT = /<arg_key>([^<]*)<\/arg_key>\s*<arg_value>/g;

/** Reads parameters written as XML. Every value is a text; the schema tells later what it stands for. */
export function readXmlToolParameters(text: string): UnknownRecord | undefined {
  const found = [...namedElements(text, PARAMETER, '</parameter>'), ...namedElements(text, ARGUMENT, '</arg_value>')];
  return found.length === 0 ? undefined : Object.fromEntries(found);
}

function namedElements(text: string, opening: RegExp, closing: string): [name: string, content: string][] {
  const found: [string, string][] = [];
  let end = 0;
  for (const { 0: tag, 1: name = '', index } of text.matchAll(opening)) {
    if (index < end) continue;
    const from = index + tag.length;
    const to = text.indexOf(closing, from);
    if (to < 0) break;
    found.push([name.trim(), text.slice(from, to).trim()]);
    end = to + closing.length;
  }
  return found;
}

// An object that was repeated

/** The object that makes up the whole text, alone or several times over. */
export function findLoneJsonObject(text: string): UnknownRecord | undefined {
  const written = text.trim();
  const end = written.startsWith('{') ? objectEnd(written) : undefined;
  if (end === undefined) return undefined;
  const object = written.slice(0, end);
  for (let at = end; at < written.length; at += object.length) {
    while (/\s/.test(written.charAt(at))) at += 1;
    if (!written.startsWith(object, at)) return undefined;
  }
  const value = parseJson(object);
  return isRecord(value) ? value : undefined;
}

/** The place behind the brace that closes the first one. */
function objectEnd(text: string): number | undefined {
  let depth = 0;
  let isQuoted = false;
  for (let at = 0; at < text.length; at += 1) {
    const sign = text[at];
    if (sign === '"') isQuoted = !isQuoted;
    else if (isQuoted) at += sign === '\\' ? 1 : 0;
    else if (sign === '{') depth += 1;
    else if (sign === '}') depth -= 1;
    if (depth === 0) return at + 1;
  }
  return undefined;
}
