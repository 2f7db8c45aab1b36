/**
 * The stars and tildes around a format only count between the right neighbours, and those are known last. While a text is
 * put together, characters stand in for them that no text holds.
 */
export type Delimiters = readonly [opening: string, closing: string];

export const STRONG: Delimiters = ['\ufdd0', '\ufdd1'];
export const EMPHASIS: Delimiters = ['\ufdd2', '\ufdd3'];
export const STRIKE: Delimiters = ['\ufdd4', '\ufdd5'];

export function writeDelimiters(text: string): string {
  return joinFormats(text)
    .replace(LETTER_BEFORE, encode)
    .replace(LETTER_BEHIND, encode)
    .replace(/[\ufdd0\ufdd1]/g, '**')
    .replace(/[\ufdd2\ufdd3]/g, '*')
    .replace(/[\ufdd4\ufdd5]/g, '~~');
}

/** A format that ends where the same begins anew goes on instead: four stars in a row mean nothing. */
function joinFormats(text: string): string {
  const joined = text.replace(/\ufdd1\ufdd0|\ufdd3\ufdd2|\ufdd5\ufdd4/g, '');
  return joined === text ? text : joinFormats(joined);
}

/** Between a letter and a punctuation mark, as in "**Name:**Ann", delimiters only count when the letter is encoded. */
const LETTER_BEFORE =
  /[^\s\p{P}\p{S}\ufdd0-\ufdd5](?=[\ufdd1\ufdd3\ufdd5]*[\ufdd0\ufdd2\ufdd4][\ufdd0-\ufdd5]*[\p{P}\p{S}])/gu;
const LETTER_BEHIND =
  /[^\s\p{P}\p{S}\ufdd0-\ufdd5](?<=[\p{P}\p{S}][\ufdd0-\ufdd5]*[\ufdd1\ufdd3\ufdd5][\ufdd0\ufdd2\ufdd4]*[^\ufdd0-\ufdd5])/gu;

function encode(letter: string): string {
  return `&#${letter.codePointAt(0)};`;
}
