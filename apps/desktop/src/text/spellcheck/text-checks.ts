/** What has to be known about a text before somebody else rewrites it: what must stay as it is, and whether it is private. */

/** Links, addresses and numbers: a correction must keep each of them letter by letter, as often as it is there. */
export function protectedTokens(text: string): string[] {
  const links = text.match(LINK_OR_ITS_START)?.filter((link) => link.endsWith(']]')) ?? [];
  return [...links, ...[WEB_ADDRESS, EMAIL, NUMBER].flatMap((kind) => text.match(kind) ?? [])];
}

/** Whether a text holds what people don't like to send anywhere: addresses, numbers of phones and cards, secrets, health. */
export function looksSensitive(text: string): boolean {
  const composed = text.normalize();
  return [EMAIL, LONG_NUMBER, PRIVATE_WORD].some((kind) => composed.search(kind) >= 0);
}

/** A link to a note. Its end isn't asked for, or a text of many brackets would be searched from each of them. */
const LINK_OR_ITS_START = /\[\[[^\]\n]+(?:\]\])?/g;
const WEB_ADDRESS = /https?:\/\/[^\s<>()]+/gi;
// No name before the "@" is longer. Without the limit, a long text of dots and letters takes long.
const EMAIL = wholeWords(String.raw`[\p{L}\p{M}\p{N}_][\p{L}\p{M}\p{N}_.+-]{0,63}@[\p{L}\p{M}\p{N}_.-]+\.[A-Za-z]{2,}`);
const NUMBER = wholeWords(String.raw`\d+(?:[.,:/-]\d+)*%?`);
/** Of a phone or a card. */
const LONG_NUMBER = wholeWords(String.raw`\+?\d[\d\s().-]{7,}\d`);
const PRIVATE_WORD = wholeWords('password|contrase[ñn]a|token|secret|api[_ -]?key|diagn[óo]stico|expediente|paciente');

/** A pattern for whole words. `\b` would end a word before "ñ". */
function wholeWords(pattern: string): RegExp {
  return new RegExp(String.raw`(?<![\p{L}\p{M}\p{N}_])(?:${pattern})(?![\p{L}\p{M}\p{N}_])`, 'giu');
}
