/**
 * The technical side of a failure: its one line for logs, what is cleaned off before people read any of it, and the
 * secrets and folders that must not travel. Nothing here throws, whatever was thrown.
 */
import { ApiError } from '@quenvarlis/api-client';
import { causeChain, parseRecord } from '@/domain/unknown-value';

/** One line that says what failed; an answer of the server begins with its status. */
export function describeError(failure: unknown): string {
  const refused = apiErrorOf(failure);
  if (refused) return `${refused.status}: ${apiDetail(refused) || refused.code || 'request failed'}`;
  return plainText(failure).trim() || typeName(failure) || 'Unknown error';
}

/** The text of a thrown value; empty when it says nothing. */
export function plainText(failure: unknown): string {
  if (failure instanceof Error) return failure.message;
  switch (typeof failure) {
    case 'undefined':
      return '';
    case 'object':
      return (failure && jsonText(failure)) ?? '';
    case 'function':
      return failure.name || 'Function';
    default:
      return String(failure);
  }
}

/** The longer form for the error log, with the stack where there is one. */
export function logText(value: unknown): string {
  if (value instanceof Error) {
    const headline = [value.name, value.message].filter(Boolean).join(': ');
    return value.stack ? `${headline}\n${value.stack}` : headline;
  }
  if (typeof value === 'object' && value !== null) {
    return jsonText(value, 2) ?? `[unserializable ${value.constructor?.name || 'object'}]`;
  }
  return typeof value === 'function' ? '[function]' : plainText(value) || 'Unknown error';
}

export function apiErrorOf(failure: unknown): ApiError | undefined {
  return causeChain(failure).find((link) => link instanceof ApiError);
}

/** The server's own words, without the "API error 503: " in front of them. */
export function apiDetail(failure: ApiError): string {
  return failure.message.replace(/^API error \d+: /, '').trim();
}

/** The words of a failure without the wrappers, tags and JSON that the way here put around them. */
export function cleanText(technical: string): string {
  const text = stripTags(unwrap(technical));
  return stripTags(messageInJson(text) ?? text);
}

/** Takes off what a host call and nested errors put in front, a few layers at most. */
function unwrap(text: string): string {
  let bare = text.trim();
  for (let pass = 0; pass < 4; pass++) {
    const before = bare;
    bare = bare
      .replace(/^Error invoking remote method '[^']*': /i, '')
      .replace(/^Error: /, '')
      .replace(/^Internal error:\s*/i, '')
      .trim();
    bare = messageInJson(bare) ?? bare;
    if (bare === before) break;
  }
  return bare;
}

function stripTags(text: string): string {
  return text
    .replace(/<\/?[a-z][^<>]*>/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim();
}

function messageInJson(text: string): string | undefined {
  const record = parseRecord(text);
  if (!record) return undefined;
  const words = [record['error'], record['detail'], record['message'], record['reason']];
  return words.map((word) => (typeof word === 'string' ? word.trim() : '')).find(Boolean);
}

/** Hides the person's own keys, tokens, passwords and the parts of a signed address that grant access. */
export function redactSecrets(text: string): string {
  // A key can be the beginning of another one.
  const keys = [...ownKeys].sort((one, other) => other.length - one.length);
  return keys
    .reduce((rest, key) => rest.replaceAll(key, '[hidden]'), text)
    .replace(/\b(Bearer\s+|Authorization["']?\s*:\s*["']?Basic\s+)[\w.~+/=-]+/gi, '$1[hidden]')
    .replace(SIGNED_TOKENS, '$1[hidden]')
    .replace(/(:\/\/)[^\s/?#]+(?=@)/g, '$1[hidden]')
    .replace(ACCESS_PARAMETERS, '$1[hidden]')
    .replace(ACCESS_FIELDS, '$1[hidden]');
}

/** Three parts with dots between them, which are looked for first: a text without them is read only once. */
const SIGNED_TOKENS = /(?<![\w-])(?=[\w-]+\.[\w-]+\.[\w-])([\w-]*?)eyJ[\w-]+\.[\w-]+\.[\w-]+/g;

/** Short names mean something else outside an address; "api_key" and "X-Amz-Signature" never do. */
const ACCESS_PARAMETERS =
  /((?:[?&#](?:sig|signature|token|key|exp)|(?<![\w-])[\w-]+[_-](?:signature|token|key))=)[^&\s]*/gi;

/** In JSON, which may itself stand in a text of JSON, with a backslash before each quote. */
const ACCESS_FIELDS =
  /((?<!\\)(\\*["'])[\w-]*(?:token|secret|password|signature|[_-]key|(?:api|access|private|secret)key)\2\s*:\s*\2)(?:(?!\2)(?:\\[^]|[^\\]))+/gi;

const ownKeys = new Set<string>();

/**
 * Hides these texts in all that is reported from now on. They stay hidden when they are no longer in use, for a request
 * that was made with them can still fail. Anything under eight characters could be a word.
 */
export function hideOwnKeys(keys: readonly string[]): void {
  for (const key of keys) if (key.length >= 8) ownKeys.add(key);
}

/** For text that people read and pass on: no secrets, and of a file's path its name alone. */
export function redactTechnical(text: string): string {
  return redactSecrets(text.replace(WINDOWS_PATH, '$1').replace(UNIX_PATH, '$1'));
}

const WINDOWS_PATH = /\b[a-z]:[\\/](?:[^\\/"'<>|:\r\n]+[\\/])*([^\\/"'<>|:\s]+)/gi;
const UNIX_PATH =
  /(?<![\w.:])\/(?:home|Users|root|tmp|var|private|mnt|media|run|opt)\/(?:[^\\/"'<>|:\r\n]*[^\\/"'<>|:\s]\/)*([^\\/"'<>|:\s]+)/g;

/** An object as JSON; undefined when that is empty or fails. */
function jsonText(value: object, indent?: number): string | undefined {
  try {
    const text: string | undefined = JSON.stringify(value, null, indent);
    return text === '{}' ? undefined : text;
  } catch {
    return undefined;
  }
}

function typeName(failure: unknown): string {
  if (failure instanceof Error) return failure.name || 'Error';
  if (typeof failure !== 'object' || failure === null) return '';
  const name = failure.constructor?.name ?? '';
  return name === 'Object' ? '' : name;
}
