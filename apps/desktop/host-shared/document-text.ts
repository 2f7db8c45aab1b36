/**
 * A note is stored as one text: an optional byte-order mark, optional front matter, an optional comment line with the
 * reading preferences, then the Markdown body. Only the body is edited, and positions in a note are positions in its
 * body. Every module that takes a note's text apart or puts it together does it here. A file of plain text has none of this
 * but the mark: whatever it begins with is a line like others.
 */

export interface DocumentTextEnvelope {
  /** U+FEFF or empty. */
  readonly bom: string;
  /** From the opening fence through the closing one with its line break; empty unless it is complete. */
  readonly frontmatter: string;
  readonly state: FrontmatterState;
  /** The whole text, when its front matter never ends: nothing in such a note can be changed safely. */
  readonly unterminatedSource?: string;
}

type FrontmatterState = 'none' | 'unterminated' | 'complete' | 'plain-text';

export interface DocTextPrefs {
  readonly font: 'sans' | 'serif' | 'mono';
  readonly size: 'small' | 'normal' | 'large';
  readonly spacing: 'compact' | 'normal' | 'relaxed';
}

export const DEFAULT_DOC_TEXT_PREFS: DocTextPrefs = { font: 'sans', size: 'normal', spacing: 'normal' };

export interface DocumentText {
  readonly envelope: DocumentTextEnvelope;
  readonly prefs: DocTextPrefs;
  readonly body: string;
}

export function splitDocumentText(text: string): DocumentText {
  const { body: afterHead, ...head } = splitFrontmatter(text);
  const { prefs, body } = parseDocTextPrefs(afterHead);
  if (head.state === 'complete') return { envelope: head, prefs, body };

  // The preferences may also stand before the front matter, where older texts have them.
  if (body !== afterHead) {
    const { body: afterSecondHead, ...secondHead } = splitFrontmatter(head.bom + body);
    if (secondHead.state !== 'none') return { envelope: keepSource(secondHead, text), prefs, body: afterSecondHead };
  }
  return { envelope: keepSource(head, text), prefs, body };
}

export function splitPlainText(text: string): DocumentText {
  const bom = text.startsWith('\uFEFF') ? '\uFEFF' : '';
  const envelope: DocumentTextEnvelope = { bom, frontmatter: '', state: 'plain-text' };
  return { envelope, prefs: DEFAULT_DOC_TEXT_PREFS, body: text.slice(bom.length) };
}

function keepSource(envelope: DocumentTextEnvelope, text: string): DocumentTextEnvelope {
  return envelope.state === 'unterminated' ? { ...envelope, unterminatedSource: text } : envelope;
}

/** A note whose front matter never ends comes back as it was, whatever body is given: check that the change arrived. */
export function joinDocumentText(envelope: DocumentTextEnvelope, prefs: DocTextPrefs, body: string): string {
  const { bom, frontmatter, state, unterminatedSource } = envelope;
  if (state === 'unterminated' && unterminatedSource !== undefined) return unterminatedSource;
  if (state === 'plain-text') return bom + body;
  if (!frontmatter) return bom + prependDocTextPrefs(prefs, state === 'none' ? withoutFenceAtStart(body, prefs) : body);

  const rest = prependDocTextPrefs(prefs, body);
  const lineBreak = rest && !/[\r\n]$/.test(frontmatter) ? '\n' : '';
  return bom + frontmatter + lineBreak + rest;
}

/**
 * A dividing line that comes to stand first, because what stood before it was deleted, would be read as front matter and
 * take the text below it out of the note. A blank after the dashes prevents that and changes nothing else. Line breaks
 * before it protect it only where no preferences line swallows them.
 */
function withoutFenceAtStart(body: string, prefs: DocTextPrefs): string {
  const fence = isDefaultDocTextPrefs(prefs) ? /^---(?=[\r\n])/ : /^\n*---(?=[\r\n])/;
  return body.replace(fence, '$& ');
}

export function documentBodyText(text: string): string {
  return splitDocumentText(text).body;
}

/** The text with another body; see `joinDocumentText` for the note that can't be changed. */
export function replaceDocumentBody(text: string, body: string): string {
  const { envelope, prefs } = splitDocumentText(text);
  return joinDocumentText(envelope, prefs, body);
}

// Front matter

export function splitFrontmatter(text: string): DocumentTextEnvelope & { readonly body: string } {
  const bom = text.startsWith('\uFEFF') ? '\uFEFF' : '';
  const rest = text.slice(bom.length);
  const [opening] = /^---(?:\r\n|\n|\r)/.exec(rest) ?? [];
  if (!opening) return { bom, frontmatter: '', state: 'none', body: rest };

  const closing = /(?:^|[\r\n])---[ \t]*(?:\r\n|\n|\r|$)/.exec(rest.slice(opening.length));
  if (!closing) return { bom, frontmatter: '', state: 'unterminated', body: rest };

  const end = opening.length + closing.index + closing[0].length;
  return { bom, frontmatter: rest.slice(0, end), state: 'complete', body: rest.slice(end) };
}

// Reading preferences

export function docTextPrefsEqual(a: DocTextPrefs, b: DocTextPrefs): boolean {
  return a.font === b.font && a.size === b.size && a.spacing === b.spacing;
}

function isDefaultDocTextPrefs(prefs: DocTextPrefs): boolean {
  return docTextPrefsEqual(prefs, DEFAULT_DOC_TEXT_PREFS);
}

/** Default preferences are not written. */
function prependDocTextPrefs(prefs: DocTextPrefs, body: string): string {
  if (isDefaultDocTextPrefs(prefs)) return body;
  const line = `<!--qv-text font=${prefs.font} size=${prefs.size} spacing=${prefs.spacing}-->`;
  if (!body) return line;
  // Reading takes one line break of a CR LF text with the line, and leaves the empty line after it in the body.
  return line + (body.startsWith('\r\n') ? '\r\n' : '\n\n') + body;
}

const PREFS_LINE = /^\uFEFF?\s*<!--\s*qv-text\b([^>]*?)-->[ \t]*\r?\n*/;

/** Takes a preferences line off the start of a text; without one the text stays as it is. */
function parseDocTextPrefs(body: string): { prefs: DocTextPrefs; body: string } {
  const [line, attributes = ''] = PREFS_LINE.exec(body) ?? [];
  if (line === undefined) return { prefs: DEFAULT_DOC_TEXT_PREFS, body };
  return {
    prefs: {
      font: wordAfter(/\bfont\s*=\s*([a-z]+)/i, attributes, ['sans', 'serif', 'mono'], 'sans'),
      size: wordAfter(/\bsize\s*=\s*([a-z]+)/i, attributes, ['small', 'normal', 'large'], 'normal'),
      spacing: wordAfter(/\bspacing\s*=\s*([a-z]+)/i, attributes, ['compact', 'normal', 'relaxed'], 'normal'),
    },
    body: body.slice(line.length),
  };
}

function wordAfter<const Word extends string>(
  name: RegExp,
  attributes: string,
  words: readonly Word[],
  fallback: Word,
): Word {
  const written = name.exec(attributes)?.[1]?.toLowerCase();
  return words.find((word) => word === written) ?? fallback;
}
