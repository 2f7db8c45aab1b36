/**
 * The id of a note in a vault: a line of its front matter, so that links still find the note after it was renamed or moved. The
 * files are the person's own, so nothing else in them ever changes.
 */
import { splitFrontmatter } from './document-text';

const KEY = 'quenvarlis-id';

/** A note whose front matter never ends. Nothing was changed. */
export class UnterminatedFrontmatterError extends Error {
  override readonly name = 'UnterminatedFrontmatterError';

  constructor() {
    super('vault-identity: frontmatter opening fence has no closing fence; refusing to modify the file');
  }
}

export function newVaultNoteId(): string {
  if (!globalThis.crypto?.getRandomValues) {
    throw new Error('vault-identity: no secure RNG available to generate a note id');
  }
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  return `qn_${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

/** Null for a note without one. Lines that aren't plain keys and values are passed over. */
export function readVaultNoteId(text: string): string | null {
  const lines = splitFrontmatter(text).frontmatter.split(/\r\n|\n|\r/);
  return lines.map(idInLine).find((id) => id !== null) ?? null;
}

/** Gives the note an id unless it has one. */
export function ensureVaultNoteIdentity(
  text: string,
  id = newVaultNoteId(),
): { content: string; id: string; changed: boolean } {
  const known = readVaultNoteId(text);
  return known === null
    ? { content: withIdLine(text, id), id, changed: true }
    : { content: text, id: known, changed: false };
}

/** Keeps the way in which the line is written, and a comment behind the id. */
export function setVaultNoteId(text: string, id: string): string {
  const known = readVaultNoteId(text);
  if (known === id) return text;
  if (known === null) return withIdLine(text, id);
  const { bom, frontmatter, body } = splitFrontmatter(text);
  return bom + frontmatter.replace(ID_LINE, (_, beforeValue: string) => beforeValue + id) + body;
}

const ID_LINE = new RegExp(
  String.raw`((?:^|[\r\n])(?:${KEY}|"${KEY}"|'${KEY}')[ \t]*:[ \t]*)` +
    String.raw`(?:"[^"\r\n]*"|'[^'\r\n]*'|[^#\s]+)(?=[ \t]*(?:#[^\r\n]*)?(?:[\r\n]|$))`,
);

/** Adds the last key of the front matter, which is made when there is none. */
function withIdLine(text: string, id: string): string {
  const { bom, frontmatter, body, state } = splitFrontmatter(text);
  if (state === 'unterminated') throw new UnterminatedFrontmatterError();
  if (state === 'none') {
    const lineBreak = /\r\n/.exec(text)?.[0] ?? /\r/.exec(text)?.[0] ?? '\n';
    return [`${bom}---`, `${KEY}: ${id}`, '---', body].join(lineBreak);
  }
  const closingFence = frontmatter.search(/---[ \t]*(?:\r\n|\n|\r)?$/);
  const [lineBreak = '\n'] = /(?:\r\n|\n|\r)$/.exec(frontmatter.slice(0, closingFence)) ?? [];
  return [
    bom,
    frontmatter.slice(0, closingFence),
    `${KEY}: ${id}`,
    lineBreak,
    frontmatter.slice(closingFence),
    body,
  ].join('');
}

/** Keys below other keys are indented, and none of theirs is the note's. */
function idInLine(line: string): string | null {
  const [, doubleQuoted, singleQuoted, bare, value = ''] =
    /^(?:"([^"]*)"|'([^']*)'|([^\s"'#:][^#:]*))[ \t]*:(.*)$/.exec(line) ?? [];
  if ((doubleQuoted ?? singleQuoted ?? bare)?.trim() !== KEY) return null;
  const written = withoutComment(value).trim();
  if (!/^["']/.test(written)) return written || null;
  return /^(["'])(.+)\1$/.exec(written)?.[2] ?? null;
}

/** A "#" between quotes begins none. */
function withoutComment(value: string): string {
  return /^(?:"(?:\\.|[^"\\])*(?:"|$)|'[^']*(?:'|$)|[^"'#])*/.exec(value)?.[0] ?? '';
}
