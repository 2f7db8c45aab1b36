/**
 * Finds wiki links in a text: `[[Title#Heading|Label]]`, and the canonical form that names its target by id, whose label
 * may hold brackets. Each character is read a bounded number of times, however hostile the text.
 */
import { parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';

export interface WikiLink {
  /** The whole link as it is written, from `[[` to `]]`. */
  readonly source: string;
  readonly target: string;
  readonly label: string;
}

/** A link in a text. `to` lies behind its `]]`, `labelTo` before it. */
export interface FoundWikiLink {
  readonly from: number;
  readonly to: number;
  readonly inner: string;
  readonly target: string;
  readonly label: string;
  readonly labelFrom: number;
  readonly labelTo: number;
}

export const CANONICAL_LINK_START = '[[quenvarlis:';

export function findWikiLinks(text: string): FoundWikiLink[] {
  const links: FoundWikiLink[] = [];
  let from = text.indexOf('[[');
  while (from >= 0) {
    const link = isEscapedAt(text, from) ? null : wikiLinkAt(text, from);
    if (link) links.push(link);
    from = text.indexOf('[[', link?.to ?? from + 1);
  }
  return links;
}

/** Reads a text that is one wiki link and nothing else. */
export function parseWikiLinkSource(source: string): WikiLink | null {
  const link = source.startsWith('[[') ? wikiLinkAt(source, 0) : null;
  return link?.to === source.length ? { source, target: link.target, label: link.label } : null;
}

/** True when the backslashes right before the index take its character's meaning away. */
export function isEscapedAt(text: string, index: number): boolean {
  let start = index;
  while (text[start - 1] === '\\') start -= 1;
  return (index - start) % 2 === 1;
}

interface WikiLinkClose {
  /** Where the closing `]]` begins, or -1. */
  readonly close: number;
  /** False when more text could still change the answer. */
  readonly settled: boolean;
}

/**
 * Where the link that opens at `start` closes. A canonical link's label may hold escaped brackets and pairs of single
 * ones; when such a pair stays open, the first `]]` seen meanwhile closes the link.
 */
export function findWikiLinkClose(text: string, start: number): WikiLinkClose {
  const canonical = text.startsWith(CANONICAL_LINK_START, start);
  let inLabel = false;
  let depth = 0;
  let candidate = -1;
  for (let at = start + 2; at + 1 < text.length; at += 1) {
    const char = text[at];
    const next = text[at + 1];
    if (char === '\r' || char === '\n') return { close: candidate, settled: true };
    if (!inLabel) {
      if (char === '[') return { close: -1, settled: true };
      if (char === ']') return { close: next === ']' && !isEscapedAt(text, at) ? at : -1, settled: true };
      inLabel = canonical && char === '|';
    } else if (char === '\\' && (next === '\\' || next === '[' || next === ']')) {
      at += 1;
    } else if (char === '[') {
      if (next === '[') return { close: candidate, settled: true };
      depth += 1;
    } else if (char === ']') {
      if (next === ']' && depth === 0) return { close: at, settled: true };
      if (next === ']' && candidate < 0) candidate = at;
      if (depth > 0) depth -= 1;
    }
  }
  return { close: candidate, settled: false };
}

/** The link that opens at `from`, where `[[` stands. */
export function wikiLinkAt(text: string, from: number): FoundWikiLink | null {
  const { close } = findWikiLinkClose(text, from);
  if (close < 0) return null;

  const inner = text.slice(from + 2, close);
  const pipe = inner.indexOf('|');
  // In a table the pipe between target and label is written with a backslash.
  const targetEnd = pipe > 0 && isEscapedAt(inner, pipe) ? pipe - 1 : pipe;
  const [target = ''] = (pipe < 0 ? inner : inner.slice(0, targetEnd)).split('#', 1).map((part) => part.trim());
  if (!target) return null;

  const written = pipe < 0 ? '' : inner.slice(pipe + 1);
  const label = parseEntityWikiTarget(target) ? written.replace(/\\([\\[\]])/g, '$1') : written;
  return {
    from,
    to: close + 2,
    inner,
    target,
    label: label.trim() || inner,
    labelFrom: written ? from + 2 + pipe + 1 : from + 2,
    labelTo: close,
  };
}
