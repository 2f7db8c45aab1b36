/**
 * Cuts a long text into the parts in which it travels. Joined, they are the text again. The backend looks for links part by
 * part, so none is ever cut.
 */
import { INTERNAL_REFERENCE_PREFIX } from './internal-reference-prefix';

/** In UTF-8. */
const PART_BYTES = 256_000;

const REFERENCE = new RegExp(
  String.raw`${INTERNAL_REFERENCE_PREFIX}(?:note|folder|task-project|flow)/[^/?#)\s]+|https?://[^\s"'<>)]+`,
  'g',
);

export function splitBody(text: string): string[] {
  const parts: string[] = [];
  const beforeReference = referenceGuard(text);
  let start = 0;
  let bytes = 0;
  let at = 0;
  while (at < text.length) {
    const size = codePointBytes(text, at);
    while (bytes + size > PART_BYTES) {
      const cut = cutOf(text, start, at, beforeReference(at));
      parts.push(text.slice(start, cut));
      start = cut;
      bytes = utf8Bytes(text.slice(start, at));
    }
    bytes += size;
    at += size === 4 ? 2 : 1;
  }
  return [...parts, text.slice(start)];
}

export function utf8Bytes(text: string): number {
  return new TextEncoder().encode(text).length;
}

/** The place to cut a text: after a blank, unless that leaves less than half of what fits. */
function cutOf(text: string, start: number, end: number, latest: number): number {
  if (latest <= start) throw new Error('A document reference exceeds the supported part size');
  const blank = start + text.slice(start, latest).search(/\s\S*$/);
  return blank >= (start + end) / 2 ? blank + 1 : latest;
}

/** Moves a place back to the start of the reference around it. Each place asked for is no earlier than the one before. */
function referenceGuard(text: string): (place: number) => number {
  const references = text.matchAll(REFERENCE);
  let next = references.next().value;
  return (place) => {
    while (next && next.index + next[0].length <= place) next = references.next().value;
    return next ? Math.min(next.index, place) : place;
  };
}

function codePointBytes(text: string, at: number): number {
  const code = text.codePointAt(at) ?? 0;
  if (code < 0x80) return 1;
  if (code < 0x800) return 2;
  return code < 0x1_0000 ? 3 : 4;
}
