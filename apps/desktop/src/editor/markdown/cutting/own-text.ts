/**
 * A stretch of a note may need lines around it to read as it does in its place: definitions that stand elsewhere, or the
 * tags of the transcript that it is a part of. The parser takes these lines off again.
 */

/** No note holds it, because every page has its own. */
const KEY = `qv-own-text-${Math.random().toString(36).slice(2)}`;
/** Definitions show nowhere, wherever they stand. */
const FRONT_END = `[${KEY}]: #`;
const CONTINUED = `<section class="qv-transcription-block" id="${KEY}">`;
const REST = `[${KEY}-rest]: #`;
const TO_BE_CONTINUED = `\n\n</section>\n\n[${KEY}-end]: #`;

/** Puts lines in front of a text, each of them a block of its own. */
export function withFront(lines: readonly string[], text: string): string {
  return [...lines, FRONT_END, text].join('\n\n');
}

/** Makes a stretch read as a part of the transcript that was open before it, or goes on behind it. */
export function insideTranscript(text: string, isOpenBefore: boolean, isOpenBehind: boolean): string {
  const opened = isOpenBefore ? withLastInFront(CONTINUED, text) : text;
  return isOpenBehind ? opened + TO_BE_CONTINUED : opened;
}

/** A text that goes on in a block reads so behind this letter, which who joins the two takes away. */
export const STAND_IN = 'x';

/**
 * Makes a stretch read as the rest of the block that was open before it. That is `levels` deep, the outermost block among
 * them; `opening` begins it again: the signs of a quote and a letter, or the header of a table.
 */
export function asRest(text: string, levels: number, opening = ''): string {
  const own = ownTextStart(text);
  return withLastInFront(`${REST}${levels}-${opening.length}`, text.slice(0, own) + opening + text.slice(own));
}

function withLastInFront(line: string, text: string): string {
  const end = frontEnd(text);
  const front = end > 0 ? [text.slice(0, text.indexOf(FRONT_END)).trimEnd()] : [];
  return withFront([...front, line], text.slice(end));
}

/** How deep the first block of a piece goes on in the last one before it: 0 when it is a block of its own. */
export function restLevels(text: string): number {
  const front = text.slice(0, frontEnd(text));
  return front.includes(CONTINUED) ? 1 : Number(REST_MARK.exec(front)?.[1] ?? 0);
}

/** The text without all that was put around it. */
export function ownTextOf(text: string): string {
  return text.slice(ownTextStart(text), text.endsWith(TO_BE_CONTINUED) ? -TO_BE_CONTINUED.length : undefined);
}

export function ownTextStart(text: string): number {
  const end = frontEnd(text);
  return end + Number(REST_MARK.exec(text.slice(0, end))?.[2] ?? 0);
}

const REST_MARK = new RegExp(`\\[${KEY}-rest\\]: #(\\d+)-(\\d+)`);

function frontEnd(text: string): number {
  const end = text.startsWith('[') || text.startsWith(CONTINUED) ? text.indexOf(FRONT_END) : -1;
  return end < 0 ? 0 : end + FRONT_END.length + 2;
}

/**
 * The parser leaves a byte-order mark out and counts from behind it, and it knows one only at the very beginning. An empty
 * line in its place keeps all places true.
 */
export function withoutByteOrderMark(text: string): string {
  return text.replace(/^\uFEFF/, '\n');
}

/** Whether a definition is one of those that mark where the text begins and ends. */
export function isOwnMark(definition: string): boolean {
  return definition.startsWith(`[${KEY}`);
}
