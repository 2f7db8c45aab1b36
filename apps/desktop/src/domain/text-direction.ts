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

/** Marks that nobody sees, each by itself, and before them what has a use for one: emojis, and scripts whose letters join. */
const INVISIBLE =
  /\p{Extended_Pictographic}\p{Emoji_Modifier}?\ufe0f?(?:\u200d(?=\p{Extended_Pictographic}))?|[\d#*]\ufe0f\u20e3|(?!\p{Default_Ignorable_Code_Point})\p{Lo}[\u0900-\u0dff]?(?:\u200c|\u200d)(?=\p{Lo})|(\p{Default_Ignorable_Code_Point})/gu;

/** Puts in the place of marks that nobody sees how they are written in code, where nothing of a text may be hidden. */
export function withShownMarks(text: string): string {
  return text.replace(INVISIBLE, (found: string, mark?: string) => (mark === undefined ? found : asCode(mark)));
}

/** The same for a text that has to stay on one line. */
export function onOneLine(text: string): string {
  return withShownMarks(text).replace(/[\p{Cc}\u2028\u2029]/gu, asCode);
}

function asCode(mark: string): string {
  const units = Array.from({ length: mark.length }, (_, at) => mark.charCodeAt(at));
  return units.map((unit) => `\\u${unit.toString(16).padStart(4, '0')}`).join('');
}
