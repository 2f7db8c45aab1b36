/** Which way a text runs, by the script of its letters. Digits, signs and blanks have no direction of their own. */

const RIGHT_TO_LEFT_SCRIPTS = [
  'Hebrew',
  'Arabic',
  'Syriac',
  'Thaana',
  'Nko',
  'Samaritan',
  'Mandaic',
  'Adlam',
  'Hanifi_Rohingya',
  'Mende_Kikakui',
  'Yezidi',
];
const SCRIPTS = RIGHT_TO_LEFT_SCRIPTS.map((name) => `\\p{Script=${name}}`).join('');
const RIGHT_TO_LEFT_LETTER = new RegExp(`(?=\\p{L})[${SCRIPTS}]`, 'u');

export type TextDirection = 'ltr' | 'rtl';

export function hasRightToLeftText(text: string): boolean {
  return RIGHT_TO_LEFT_LETTER.test(text);
}

/** The direction of the first letter; a text without letters has none. */
export function textDirectionOf(text: string): TextDirection | null {
  const letter = /\p{L}/u.exec(text)?.[0];
  if (letter === undefined) return null;
  return hasRightToLeftText(letter) ? 'rtl' : 'ltr';
}

/** Characters without a shape that turn around what stands behind them, also outside their own text. */
const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

export function withoutDirectionMarks(text: string): string {
  return text.replace(DIRECTION_MARKS, '');
}

/** Puts in their place how they are written in code, where nothing of a text may be hidden. */
export function withShownDirectionMarks(text: string): string {
  return text.replace(DIRECTION_MARKS, (mark) => `\\u${mark.charCodeAt(0).toString(16).padStart(4, '0')}`);
}
