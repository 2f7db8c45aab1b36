/** Finds a misspelled word again where a person clicked, and corrects it in a text field. */

interface Stretch {
  readonly start: number;
  readonly end: number;
}

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** Where a word stands at or beside an offset. The same letters within a longer word don't count. */
export function wordRangeAt(text: string, word: string, offset: number): Stretch | null {
  if (word === '') return null;
  let start = text.indexOf(word, Math.max(0, offset - word.length));
  while (start >= 0 && start <= offset) {
    const end = start + word.length;
    if (!matchesAt(BEHIND_WORD, text, start) && !matchesAt(BEFORE_WORD, text, end)) return { start, end };
    start = text.indexOf(word, start + 1);
  }
  return null;
}

/** `start` and `end` are the selection of the field. */
export function misspelledRangeInField(value: string, start: number, end: number, word: string): Stretch | null {
  return word !== '' && value.slice(start, end) === word ? { start, end } : wordRangeAt(value, word, start);
}

/** Answers false where the word no longer stands there, or the field can't be changed. */
export function replaceMisspellingInField(
  field: TextField,
  start: number,
  end: number,
  word: string,
  replacement: string,
): boolean {
  // Fields for numbers, mail addresses and the like don't let their text be selected.
  if (!field.isConnected || field.readOnly || field.disabled || field.selectionStart === null) return false;
  const range = replacement === '' ? null : misspelledRangeInField(field.value, start, end, word);
  if (!range) return false;
  field.focus();
  field.setSelectionRange(range.start, range.end);
  // The only way that the field's own undo knows about.
  if (document.execCommand('insertText', false, replacement)) return true;
  field.setRangeText(replacement, range.start, range.end, 'end');
  field.dispatchEvent(new Event('input', { bubbles: true }));
  return true;
}

// Not "ends in a letter": with `$`, Chromium 156 overlooks letters that take two places.
const BEHIND_WORD = /(?<=[\p{L}\p{M}\p{N}_])/uy;
const BEFORE_WORD = /(?=[\p{L}\p{M}\p{N}_])/uy;

function matchesAt(sticky: RegExp, text: string, index: number): boolean {
  sticky.lastIndex = index;
  return sticky.test(text);
}
